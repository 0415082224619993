/** Texts of the codes that this page's services answer. */
export const messages: Record<number, string> = {
  26: 'Nothing to post',
  27: 'Maximum of 10 files allowed',
  28: 'Cannot be deleted. Dependency exists.',
  29: 'Invalid OTP',
  30: 'End Date must be greater than Start Date',
  31: 'Session cannot be greater than 366 days',
  32: 'Session cannot have overlapping dates',
  33: 'Admission ID already present',
  104: 'Sent Successfully',
  163: 'You have 0 SMS Left',
  183: 'Leave already added for this date',
  1004: 'Cannot be deleted as there is dependency on this data.',
  4001: 'Please use "ERP Detailed" for more details',
  6001: 'Duplicate Record Error',
};
