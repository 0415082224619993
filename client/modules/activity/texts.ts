/** The texts of the Activity page. */
import { textTable } from '../../kit/messages.ts';

const table = textTable({
  noCourse: [25, 'At least one course must be selected'],
  nothingToPost: [26, 'Nothing to post'],
  tooManyFiles: [27, 'Maximum of 10 files allowed'],
  inUse: [28, 'Cannot be deleted. Dependency exists.'],
  otherOtp: [29, 'Invalid OTP'],
  endsTooSoon: [30, 'End Date must be greater than Start Date'],
  sessionTooLong: [31, 'Session cannot be greater than 366 days'],
  sessionsOverlap: [32, 'Session cannot have overlapping dates'],
  admissionIdTaken: [33, 'Admission ID already present'],
  noGroup: [34, 'Active group does not exists'],
  notRegistered: [35, 'User not registered'],
  sent: [104, 'Sent Successfully'],
  noSmsLeft: [163, 'You have 0 SMS Left'],
  leaveTaken: [183, 'Leave already added for this date'],
  hasData: [1004, 'Cannot be deleted as there is dependency on this data.'],
  detailedOnly: [4001, 'Please use "ERP Detailed" for more details'],
  duplicate: [6001, 'Duplicate Record Error'],
});
/** What the page itself says, and what the server's codes mean on it. */
export const { texts: moduleTexts, codes: messages } = table;
