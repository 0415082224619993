/** How the chat of schools and that of coaching institutes differ. Everything else is one page. */
import { isSchool } from '../../frame/session.ts';
import { fromCache } from './cache.ts';
import { fromServer } from './source.ts';

export const source = isSchool ? fromServer : fromCache;
/** A new group is not open before its messages are on the device. */
export const hasCache = !isSchool;
/** A coaching institute erases a whole thread; a school chooses the messages. */
export const erasesAll = !isSchool;
/** Text of the message that tells a group about its homework. */
export const homeworkText = (subject: string, text: string) =>
  isSchool ? `${subject} Homework \n${text}` : `<b>${subject} Homework </b>\n${text}`;
/** The heading of such a message, and the homework as it was typed: that can be about markup. */
export function homeworkIn(message: string) {
  const [, bold, heading, text] = /^(<b>)?(.+ Homework )(?:<\/b>)?\n([\s\S]*)$/.exec(message) ?? [];
  return heading === undefined ? undefined : { isBold: !!bold, heading, text: text! };
}
