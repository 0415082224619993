/** Amounts are whole paise wherever they are kept and added; they travel as rupees. */

/** "1200" or "1200.50" rupees. */
export const rupees = (paise: number) => (paise % 100 ? (paise / 100).toFixed(2) : String(paise / 100));
/** Paise of "1200", "1200.5" or "1200.50"; nothing when the text is no amount. Sums can be longer than what is typed. */
export const paise = (text: string) =>
  /^\d{1,13}(\.\d{1,2})?$/.test(text.trim()) ? Math.round(Number(text) * 100) : undefined;
/** The same for what can lie below zero, as a balance; no amount counts nothing. */
export const signedPaise = (text: string) => (paise(text.replace('-', '')) ?? 0) * (text.startsWith('-') ? -1 : 1);
