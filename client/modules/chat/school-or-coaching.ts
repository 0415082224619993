/** The differences between the chat of schools and the chat of coaching institutes. */
import { isSchool } from '../../frame/session.ts';
import { fromCache } from './cache.ts';
import { fromServer } from './source.ts';

/** Where the chat reads its groups and messages, and how it writes their times. */
export const source = isSchool ? fromServer : fromCache;
/** Coaching institutes keep threads in the device's database. A group can be opened once its whole thread is there. */
export const hasCache = !isSchool;
/** A coaching institute's administrator erases whole threads; a school's selects the messages to delete. */
export const erasesWholeThreads = !isSchool;
/** The text of the message that tells a group about its homework. `homeworkIn` reads it. */
export const homeworkText = (subject: string, text: string) =>
  isSchool ? `${subject} Homework \n${text}` : `<b>${subject} Homework </b>\n${text}`;
