/** The list of a group's members, from which a member can be called or get a message. */
import { html } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { roles } from '../../../contract/records.ts';
import type { ChatMember } from '../../../contract/services/chat.ts';
import { account, isSchool } from '../../frame/session.ts';
import { ask } from '../../kit/ask.ts';
import { avatar } from '../../kit/avatar.ts';
import { portraitAddress } from '../../kit/files/addresses.ts';
import { icon } from '../../kit/icons.ts';
import { say } from '../../kit/messages.ts';
import { go } from '../../kit/screens.ts';
import { composeMessage } from './post.ts';
import { chat, rights, thread } from './state.ts';

export async function openMembers() {
  const { group } = thread;
  if (!group) return;
  const { branch, type, kind, key } = group;
  const reply = await ask(chat.members({ branch, group: key, type, kind }), { coversPage: true });
  if (!reply) return;
  const { members } = reply;
  go({ title: 'Members', cssClass: 'members', hidesMenu: true, view: () => membersView(members, kind === 'class') });
}

const isStudentMember = ({ role }: ChatMember) => role === roles.student;
/** Members without a last name can have the text "null" in its place. */
const nameOf = ({ first, last }: ChatMember) => [first, last === 'null' ? '' : last].filter(Boolean).join(' ');

function memberRow(member: ChatMember) {
  const name = nameOf(member);
  // Without a network the message waits on the phone, so it can't be called "sent" yet.
  const sayWhoGetsIt = () => say(`${name} gets your message.`, 'good');
  const writeTo = () => composeMessage({ id: member.account, name, title: `Msg to ${name}` }, sayWhoGetsIt);
  const mayCall = member.phone && (!isStudentMember(member) || rights.callsStudents);
  const isSelf = member.account === account.member;
  // The lists of a coaching institute show no photos.
  const picture = member.photo && isSchool ? portraitAddress(member.photo) : null;
  return html`
    <li class="member">
      ${avatar(name, picture)}<b>${name}</b>
      ${
        isSelf
          ? ''
          : html`<button class="tool" aria-label="Message to ${name}" @click=${writeTo}>${icon('chat')}</button>`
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
const membersView = (members: readonly ChatMember[], hasStudents: boolean) => html`
  ${memberList(
    'Employee List',
    members.filter(member => !isStudentMember(member)),
  )}
  ${hasStudents ? memberList('Student List', members.filter(isStudentMember)) : ''}`;
