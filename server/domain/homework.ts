/** Homework that a teacher gives in the chat group of a class, for one of the class's subjects. */
import { homeworkIn } from '../../contract/services/chat.ts';
import { store } from '../store/store.ts';
import type { Caller } from './accounts.ts';
import type { Group } from './chat.ts';
import { audienceOf } from './chat-audience.ts';
import type { Named } from './classes.ts';
import { now } from './clock.ts';
import { addFeedItem } from './feed.ts';

export const subjectsIn = ({ class: classId }: Group) =>
  store.all<Named>('select id, name from subject where class = ? order by lower(name)', classId);
export const addHomework = ({ account }: Caller, { id }: Group, subject: Named, text: string, files: string) =>
  store.add('homework', { chat_group: id, sender: account, subject: subject.id, text, files, time: now() });

/**
 * Finds the homework about which a message tells its group. Pages first give the homework, and then send the message with
 * the same text.
 */
function homeworkOf(message: number) {
  const sent = store.one<{ group: number; sender: number; text: string; time: number }>(
    'select chat_group "group", sender, text, time from chat_message where id = ?',
    message,
  );
  const homework = sent && homeworkIn(sent.text);
  if (!homework) return undefined;
  return store.one<{ id: number; subject: string }>(
    `select h.id, coalesce(s.name, '') subject from homework h left join subject s on s.id = h.subject
     where h.chat_group = ? and h.sender = ? and h.text = ? and h.time <= ? order by h.id desc limit 1`,
    sent.group,
    sent.sender,
    homework.text,
    sent.time,
  );
}
/**
 * Takes back the homework of these messages, which are about to be deleted. Otherwise the students would still find it on
 * their home, though it may have been meant for another class.
 */
export function takeBackHomework(group: Group, messages: readonly number[]) {
  for (const message of messages) {
    const homework = homeworkOf(message);
    if (!homework) continue;
    const { id, subject } = homework;
    store.run('delete from homework where id = ?', id);
    // This replaces the homework in the feeds, because the record is the same.
    addFeedItem({
      type: group.type,
      kind: 'Homework',
      record: id,
      text: `${subject}\nThis homework was taken back.`,
      alert: false,
      mailedBy: group.branch,
      audience: audienceOf(group),
    });
  }
}
