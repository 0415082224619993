/** The texts of the learning page. */
import { learningCodes } from '../../../contract/codes.ts';
import { textTable } from '../../kit/messages.ts';

const table = textTable(learningCodes, {
  noCourse: 'At least one course must be selected',
  nothingToPost: 'Nothing to post',
  notAllowedHere: 'Not Allowed',
  // The page adds the day and time at which the exam ends.
  checkedAfter: 'Checking allowed after',
  submitted: 'You have submitted this test already.',
  examOver: 'Exam is Over',
  examBlocked: 'User Blocked. Contact School',
  otherDevice: 'Multiple device not allowed. Ask your teacher to clear the other device.',
  examNotYet: 'Exam Not Started Yet',
  inUse: 'Cannot be deleted as there is dependency on this data.',
  imported: 'Imported Successfully',
  synced: 'Synced Successfully',
  sent: 'Sent Successfully',
});
/** `moduleTexts` has the texts by their names, `textsByCode` by the codes that the server sends. */
export const { texts: moduleTexts, byCode: textsByCode } = table;
