/** The texts of the learning page. */
import { textTable } from '../../kit/messages.ts';

const table = textTable({
  noCourse: [25, 'At least one course must be selected'],
  nothingToPost: [26, 'Nothing to post'],
  notHere: [27, 'Not Allowed'],
  checkedAfter: [29, 'Checking allowed after'],
  submitted: [94, 'You have submitted this test already.'],
  examOver: [96, 'Exam is Over'],
  examBlocked: [97, 'User Blocked. Contact School'],
  otherDevice: [98, 'Multiple device not allowed. Ask your teacher to clear the other device.'],
  examNotYet: [99, 'Exam Not Started Yet'],
  inUse: [1004, 'Cannot be deleted as there is dependency on this data.'],
  imported: [104, 'Imported Successfully'],
  synced: [105, 'Synced Successfully'],
  sent: [106, 'Sent Successfully'],
});
/** What the page itself says, and what the server's codes mean on it. */
export const { texts: moduleTexts, codes: messages } = table;
