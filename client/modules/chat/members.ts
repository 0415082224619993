/** Who belongs to a group, and which staff an administrator adds to it. */
import { html } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import type { ChatCandidate, ChatMember } from '../../../contract/services/chat.ts';
import { account, isSchool } from '../../frame/session.ts';
import { ask } from '../../kit/ask.ts';
import { avatar } from '../../kit/avatar.ts';
import { store } from '../../kit/draw.ts';
import { portraitAddress } from '../../kit/files/addresses.ts';
import { icon } from '../../kit/icons.ts';
import { go } from '../../kit/screens.ts';
import { unwritten } from '../../remote/client.ts';
import { openPost } from './post.ts';
import { chat, rights, thread } from './state.ts';

const state = store({ members: [] as ChatMember[], staff: [] as ChatCandidate[] });

export async function openMembers() {
  const { group } = thread;
  if (!group) return;
  const { branch, type, kind, key } = group;
  const reply = await ask(chat.members({ branch, group: key, type, kind }), {
    cover: true,
  });
  if (!reply) return;
  state.members = reply.members;
  go({ title: 'Members', look: 'members', full: true, view: () => membersView(kind === 'S') });
}

const nameOf = ({ first, last }: ChatMember) => [first, last === 'null' ? '' : last].filter(Boolean).join(' ');

function memberRow(member: ChatMember) {
  const name = nameOf(member);
  const mayCall = member.phone && (member.role !== 'S' || rights.seesContacts);
  const picture = member.photo && isSchool ? portraitAddress(member.photo) : null;
  return html`
    <li class="member">
      ${avatar(name, picture)}<b>${name}</b>
      ${
        member.account === account.member
          ? ''
          : html`<button class="tool" aria-label="Message to ${name}"
              @click=${() => openPost({ id: member.account, name, title: `Msg to ${name}` })}>${icon('chat')}</button>`
      }
      ${mayCall ? html`<a class="tool" href="tel:${member.phone}" aria-label="Call ${name}">${icon('phone')}</a>` : ''}
    </li>`;
}
function memberList(title: string, members: readonly ChatMember[]) {
  return html`
    <h2 class="section">${title}</h2>
    <ul class="list" aria-label=${title}>${repeat(members, member => member.account, memberRow)}</ul>
    ${members.length ? '' : html`<p class="none">No records found</p>`}`;
}
const membersView = (hasStudents: boolean) => html`
  ${memberList(
    'Employee List',
    state.members.filter(({ role }) => role !== 'S'),
  )}
  ${
    hasStudents
      ? memberList(
          'Student List',
          state.members.filter(({ role }) => role === 'S'),
        )
      : ''
  }`;

export async function openParticipants() {
  const { group } = thread;
  if (!group) return;
  const reply = await ask(chat.colleagues({ branch: group.branch, group: group.key, type: group.type }), {
    cover: true,
  });
  if (!reply) return;
  state.staff = reply.colleagues;
  go({ title: 'Add Participant', look: 'members', full: true, view: () => participantsView(group.key) });
}
/** A person who was added or removed goes to the end of the other list. */
const move = (person: ChatCandidate, membership: string | null) => {
  const moved = { ...person, membershipId: membership, membership };
  state.staff = [...state.staff.filter(({ id }) => id !== person.id), moved];
};
async function add(person: ChatCandidate, group: string) {
  const reply = await ask(chat.addMember({ person: person.key, group }, unwritten));
  if (reply) move(person, reply.membership);
}
async function remove(person: ChatCandidate) {
  if (await ask(chat.removeMember({ membership: person.membership }))) move(person, null);
}

function participantsView(group: string) {
  const added = state.staff.filter(({ membershipId }) => membershipId !== null);
  const others = state.staff.filter(({ membershipId }) => membershipId === null);
  const row = (person: ChatCandidate) => html`
    <li class="member">
      ${avatar(person.name)}<b>${person.name}</b>
      ${
        person.membershipId === null
          ? html`<button class="tool" aria-label="Add ${person.name}" @click=${() => add(person, group)}>${icon('plus')}</button>`
          : html`<button class="tool" aria-label="Remove ${person.name}" @click=${() => remove(person)}>${icon('close')}</button>`
      }
    </li>`;
  const list = (title: string, people: readonly ChatCandidate[]) => html`
    <h2 class="section">${title}</h2>
    <ul class="list" aria-label=${title}>${repeat(people, ({ id }) => id, row)}</ul>
    ${people.length ? '' : html`<p class="none">No records</p>`}`;
  return html`${list('Added Employee', added)}${list('Employee List', others)}`;
}
