/** Which texts are valid mail and web addresses. Forms, the server and websites share these rules. */

/** The text without the invisible marks that people copy from chats and address books together with an address. */
export const withoutInvisibleMarks = (text: string) => text.replace(/\p{Cf}/gu, '').trim();

export const isMail = (text: string, longest = 50) =>
  text.length <= longest && /^\w[\w.%+-]*@[\w-]+(\.[\w-]+)*\.[a-z]{2,}$/i.test(text);

/**
 * The link for a typed web address, with "https://" if people left that out. Undefined when the text is no web address.
 */
export function webAddress(typed = '') {
  const text = withoutInvisibleMarks(typed);
  try {
    const address = new URL(/^[a-z][a-z\d+.-]*:/i.test(text) ? text : `https://${text}`);
    // "@greenfield" is the name of an account somewhere, and "office@hill.school" is a mail address.
    const isWeb = /^https?:$/.test(address.protocol) && address.hostname.includes('.') && !address.username;
    return isWeb ? address.href : undefined;
  } catch {
    return undefined;
  }
}
