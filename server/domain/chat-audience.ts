/** Finds out who has to hear of a message in a group of the chat, and tells their devices. */
import { roles } from '../../contract/records.ts';
import { type Audience, topicOf } from '../../contract/topics.ts';
import { store } from '../store/store.ts';
import type { Caller } from './accounts.ts';
import { alertPhones } from './alerts.ts';
import { type Group, isOfClass, teachersSql } from './chat.ts';
import { membersOf } from './chat-members.ts';
import { notify } from './push.ts';
import { isStudent } from './roles.ts';

/**
 * The students of a group. A class without sections can have students in other branches, so its students are listed.
 */
export function studentAudience(group: Group): Audience[] {
  if (group.section) return [{ section: group.section }];
  return membersOf(group)
    .filter(isStudent)
    .map(({ account }) => ({ account }));
}
/** The staff of a group: the teachers of a class and the administrators, or the whole staff of the branch. */
function staffAudience(group: Group): Audience[] {
  const { id, branch, section } = group;
  if (!isOfClass(group)) return [{ branch, who: 'staff' }];
  return store.all<{ account: number }>(
    `${teachersSql(':id', ':section')}
     union select id from account where branch = :branch and role = '${roles.administrator}'`,
    { id, branch, section },
  );
}
export const audienceOf = (group: Group): Audience[] => [...studentAudience(group), ...staffAudience(group)];

/**
 * The students who see the caller's message: its addressee, or all students if a member of the staff has written it.
 */
function studentsWhoSee(group: Group, caller: Caller, addressee: number | null): Audience[] {
  if (addressee !== null) return [{ account: addressee }];
  return caller.student ? [] : studentAudience(group);
}
/**
 * Makes the devices of everybody who may see a message look for news, because it was sent or deleted. Phones whose app
 * is closed show a notification only for a new message, and one for each group.
 */
export function notifyGroup(
  group: Group,
  caller: Caller,
  addressee: number | null,
  { isNew = false }: { isNew?: boolean } = {},
) {
  const audience = [...studentsWhoSee(group, caller, addressee), ...staffAudience(group)];
  notify(
    // The sender may have other devices, which show the message too.
    [...audience, { account: caller.account }].map(who => topicOf(group.type, who)),
    'chat',
  );
  if (isNew) {
    // The sender gets no notification. Each group has one of its own, which the next message replaces.
    const options = { cause: caller.account, about: String(group.id) };
    alertPhones('chat', `${group.name}: ${caller.name}`, audience, options);
  }
}

/**
 * Makes an account's devices load its groups again, and what stands below them: the account was added to a group or
 * removed from one, or has handed in a worksheet.
 */
export const refreshGroups = ({ type }: Pick<Group, 'type'>, account: number) =>
  notify([topicOf(type, { account })], 'chat');
