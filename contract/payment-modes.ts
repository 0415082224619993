/** How money is paid: by the letter that is stored and sent. */
export const payMode = {
  cash: 'B',
  cheque: 'C',
  draft: 'D',
  online: 'O',
  paytm: 'P',
  transfer: 'N',
  voucher: 'V',
} as const;
export type PayMode = (typeof payMode)[keyof typeof payMode];

export const payModes: Readonly<Record<PayMode, string>> = {
  [payMode.cash]: 'Cash',
  [payMode.cheque]: 'Cheque',
  [payMode.draft]: 'Draft',
  [payMode.online]: 'Online',
  [payMode.paytm]: 'Paytm',
  [payMode.transfer]: 'NEFT / RTGS / IMPS',
  [payMode.voucher]: 'Voucher',
};
export const isPayMode = (letter: string): letter is PayMode => Object.hasOwn(payModes, letter);
