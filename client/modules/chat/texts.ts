/** The texts of the chat page. */
import { chatCodes } from '../../../contract/codes.ts';
import { isSchool } from '../../frame/session.ts';
import { textTable } from '../../kit/messages.ts';

const table = textTable(chatCodes, {
  tooManyFiles: 'Maximum of 15 files are allowed',
  nothingToSend: 'Nothing to send',
  tooLong: 'Maximum allowed length is 500',
  homeworkTooLong: 'Maximum allowed length is 5000',
  noSubject: 'Please select subject',
  noGroup: 'Active group does not exists',
  notRegistered: 'User not registered',
  noSession: 'Valid session does not exists',
});
/** Shown when a teacher wants to enter homework, marks, ratings or a batch's attendance, which all need a subject. */
export const noSubjects = (group: string) =>
  `${group} has no subjects yet. The office adds them: Erp, More, ${isSchool ? 'Set up' : 'Course'}.`;
/** The chat's texts by name, and by the server's number. */
export const { texts: moduleTexts, byCode: textsByCode } = table;
