/** Homework that a teacher gives in the chat group of a class, for one of the class's subjects. */
import { store } from '../store/store.ts';
import type { Caller } from './accounts.ts';
import type { Group } from './chat.ts';
import type { Named } from './classes.ts';
import { now } from './clock.ts';

export const subjectsIn = ({ class: classId }: Group) =>
  store.all<Named>('select id, name from subject where class = ? order by lower(name)', classId);
export const addHomework = ({ account }: Caller, { id }: Group, subject: Named, text: string, files: string) =>
  store.add('homework', { chat_group: id, sender: account, subject: subject.id, text, files, time: now() });
