/** Who hears of what happens in a group of the chat. */
import { roles } from '../../contract/records.ts';
import { type Group as Audience, topicOf } from '../../contract/topics.ts';
import { store } from '../store/store.ts';
import type { Caller } from './accounts.ts';
import { alertPhones } from './alerts.ts';
import { type Group, isOfClass, teachersSql } from './chat.ts';
import { membersOf } from './chat-members.ts';
import { notify } from './push.ts';
import { isStudent } from './roles.ts';

/** A class without sections is taught in other branches too, so its students are told one by one. */
export function studentAudience(group: Group): Audience[] {
  if (group.section) return [{ section: group.section }];
  return membersOf(group)
    .filter(isStudent)
    .map(({ account }) => ({ account }));
}
/** Who teaches in a class group, and the administrators; the staff group is the branch's staff. */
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

/** What students write is read by staff alone, and what is written to one member by no other student. */
function studentsWhoSee(group: Group, caller: Caller, addressee: number | null): Audience[] {
  if (addressee !== null) return [{ account: addressee }];
  return caller.student ? [] : studentAudience(group);
}
/** Tells the devices of those who may see a message that there is one, or that one is gone. */
export function notifyGroup(group: Group, caller: Caller, addressee: number | null, isNew = false) {
  const audience = [...studentsWhoSee(group, caller, addressee), ...staffAudience(group)];
  notify(
    [...audience, { account: caller.account }].map(who => topicOf(group.type, who)),
    'chat',
  );
  if (isNew) alertPhones('chat', `${group.name}: ${caller.name}`, audience, { cause: caller.account });
}

/** The account's pages learn of a group that came or went. */
export const groupsChanged = ({ type }: Pick<Group, 'type'>, account: number) =>
  notify([topicOf(type, { account })], 'chat');
