/** Texts of the codes that this page's services answer. */
export const messages: Record<number, string> = {
  25: 'At least one course must be selected',
  26: 'Nothing to post',
  27: 'Not Allowed',
  29: 'Checking allowed after',
  104: 'Imported Successfully',
  105: 'Synced Successfully',
  106: 'Sent Successfully',
};
