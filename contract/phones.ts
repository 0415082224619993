/** Phone numbers are ten digits wherever they are kept, sent and compared. */

/** "+91 90000 00003" and "090000 00003", as people copy it, is 9000000003. What is no such number stays, without its blanks and hyphens. */
export const phoneNumber = (text: string) => {
  const plain = text.replace(/[\s().-]/g, '');
  return /^(?:(?:\+|00)?91|0)(\d{10})$/.exec(plain)?.[1] ?? plain;
};
export const isPhone = (text: string) => /^\d{10}$/.test(text);
