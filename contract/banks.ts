/** Banks whose cheques and drafts are taken. */
export const banks = [
  'Central Bank',
  'City Bank',
  'Cooperative Bank',
  'National Bank',
  'Postal Savings Bank',
  'State Bank',
  'Other Bank',
] as const;
