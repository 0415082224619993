/** The texts of the chat page. */
import { textTable } from '../../kit/messages.ts';

const table = textTable({
  tooManyFiles: [25, 'Maximum of 15 files are allowed'],
  nothingToSend: [26, 'Nothing to send'],
  tooLong: [27, 'Maximum allowed length is 500'],
  homeworkTooLong: [28, 'Maximum allowed length is 5000'],
  noSubject: [29, 'Please select subject'],
  noGroup: [30, 'Active group does not exists'],
  notRegistered: [31, 'User not registered'],
  noSession: [12345, 'Valid session does not exists'],
});
/** Homework, marks and ratings are given in a subject. */
export const noSubjects = (group: string) => `${group} has no subjects yet. The office adds them: Erp, More, Set up.`;
/** What the page itself says, and what the server's codes mean on it. */
export const { texts: moduleTexts, codes: messages } = table;
