/** The texts of the Activity page. */
import { activityCodes } from '../../../contract/codes.ts';
import { textTable } from '../../kit/messages.ts';

const table = textTable(activityCodes, {
  noCourse: 'At least one course must be selected',
  nothingToPost: 'Nothing to post',
  tooManyFiles: 'Maximum of 10 files allowed',
  inUse: 'Cannot be deleted. Dependency exists.',
  wrongOtp: 'Invalid OTP',
  endsTooSoon: 'End Date must be greater than Start Date',
  sessionTooLong: 'Session cannot be greater than 366 days',
  sessionsOverlap: 'Session cannot have overlapping dates',
  admissionIdTaken: 'Admission ID already present',
  noGroup: 'Active group does not exists',
  notRegistered: 'User not registered',
  sent: 'Sent Successfully',
  noSmsLeft: 'You have 0 SMS Left',
  leaveTaken: 'Leave already added for this date',
  hasData: 'Cannot be deleted as there is dependency on this data.',
  detailedOnly: 'Please use "ERP Detailed" for more details',
  duplicate: 'Duplicate Record Error',
});
/** `moduleTexts` has the texts by their names, and `textsByCode` by the codes with which the server refuses a call. */
export const { texts: moduleTexts, byCode: textsByCode } = table;
