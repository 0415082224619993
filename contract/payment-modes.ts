/** The ways of paying, each with the letter by which it is stored and sent. */
export const payMode = {
  cash: 'B',
  cheque: 'C',
  demandDraft: 'D',
  online: 'O',
  paytm: 'P',
  transfer: 'N',
  voucher: 'V',
} as const;
export type PayMode = (typeof payMode)[keyof typeof payMode];

/** The ways of paying as people read them. */
export const payModeNames: Readonly<Record<PayMode, string>> = {
  [payMode.cash]: 'Cash',
  [payMode.cheque]: 'Cheque',
  [payMode.demandDraft]: 'Draft',
  [payMode.online]: 'Online',
  [payMode.paytm]: 'Paytm',
  [payMode.transfer]: 'NEFT / RTGS / IMPS',
  [payMode.voucher]: 'Voucher',
};
export const isPayMode = (letter: string): letter is PayMode => Object.hasOwn(payModeNames, letter);
