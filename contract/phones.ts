/** Phone numbers are ten digits wherever they are kept, sent and compared. */
import { latinDigits } from './digits.ts';

/**
 * Reads a number as people copy it: "+91 90000 00003" and "090000 00003" both become "9000000003". Any other text only
 * loses its blanks, dots, dashes and brackets, and the invisible marks that chats and address books put around numbers.
 */
export const phoneNumber = (text: string) => {
  const plain = latinDigits(text).replace(/[\s().\p{Pd}\p{Cf}]/gu, '');
  return /^(?:(?:\+|00)?91|0)(\d{10})$/.exec(plain)?.[1] ?? plain;
};
export const isPhone = (text: string) => /^\d{10}$/.test(text);
