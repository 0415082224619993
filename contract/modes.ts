/** How money is paid, by the code that is stored and sent. */
export const payModes = {
  B: 'Cash',
  C: 'Cheque',
  D: 'Draft',
  O: 'Online',
  P: 'Paytm',
  N: 'NEFT / RTGS / IMPS',
  V: 'Voucher',
} as const;
export type PayMode = keyof typeof payModes;
export const isPayMode = (code: string): code is PayMode => Object.hasOwn(payModes, code);
