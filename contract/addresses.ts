/** What is an address of mail or of the web: one rule for forms, server and what is shown of them. */

export const isMail = (text: string, longest = 50) =>
  text.length <= longest && /^\w[\w.%+-]*@[\w-]+(\.[\w-]+)*\.[a-z]{2,}$/i.test(text);

/** Only addresses of the web are live; people leave out how they begin. */
export function webAddress(typed = '') {
  const text = typed.trim();
  try {
    const address = new URL(/^[a-z][a-z\d+.-]*:/i.test(text) ? text : `https://${text}`);
    // "@greenfield" is a name, and "office@hill.school" takes mail.
    const isWeb = /^https?:$/.test(address.protocol) && address.hostname.includes('.') && !address.username;
    return isWeb ? address.href : undefined;
  } catch {
    return undefined;
  }
}
