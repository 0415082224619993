/** The screen on which an administrator chooses the teachers of a class, by adding staff to its chat group. */
import { html } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { type ChatCandidate, type ChatGroup, chatService } from '../../contract/services/chat.ts';
import { serviceOf } from '../frame/server.ts';
import { unwritten } from '../remote/client.ts';
import { ask } from './ask.ts';
import { avatar } from './avatar.ts';
import { store } from './draw.ts';
import { icon } from './icons.ts';
import { recordRow } from './records.ts';
import { go } from './screens.ts';

const chat = serviceOf(chatService);
const state = store({ staff: [] as ChatCandidate[] });

const isTeacher = ({ membershipId }: ChatCandidate) => membershipId !== null;
/** Teachers whom the timetable has added have no `membership`, the key by which others are removed. */
const isFixed = (person: ChatCandidate) => isTeacher(person) && !person.membership;

/** Moves a person who was added or removed to the end of the other list. */
const move = (person: ChatCandidate, membership: string | null) => {
  // The server returns only the `membership` of a person who was added. This screen just checks whether there is a
  // `membershipId`, so `membership` can stand in for it.
  const moved = { ...person, membershipId: membership, membership };
  state.staff = [...state.staff.filter(({ id }) => id !== person.id), moved];
};
async function add(person: ChatCandidate, groupKey: string) {
  const reply = await ask(chat.addMember({ person: person.key, group: groupKey }, unwritten));
  if (reply) move(person, reply.membership);
}
async function remove(person: ChatCandidate) {
  if (await ask(chat.removeMember({ membership: person.membership }))) move(person, null);
}

function view(groupKey: string) {
  const row = (person: ChatCandidate) => {
    const control = isTeacher(person)
      ? html`<button class="tool" aria-label="Remove ${person.name}" @click=${() => remove(person)}>${icon('close')}</button>`
      : html`<button class="tool" aria-label="Add ${person.name}" @click=${() => add(person, groupKey)}>${icon('plus')}</button>`;
    return recordRow({
      title: person.name,
      note: isFixed(person) ? 'Has lessons here' : undefined,
      beforeTitle: avatar(person.name),
      afterTitle: isFixed(person) ? '' : control,
    });
  };
  const list = (title: string, people: readonly ChatCandidate[], emptyText = 'No records') => html`
    <h2 class="section">${title}</h2>
    <ul class="list" aria-label=${title}>${repeat(people, ({ id }) => id, row)}</ul>
    ${people.length ? '' : html`<p class="none">${emptyText}</p>`}`;
  const teachers = state.staff.filter(isTeacher);
  const others = state.staff.filter(person => !isTeacher(person));
  // A new school may come here before it has staff.
  const nobodyText = state.staff.length ? undefined : 'Add colleagues first: Erp, Staff';
  return html`${list('Added Employee', teachers)}${list('Employee List', others, nobodyText)}`;
}

export async function chooseTeachers({ key, name, branch, type }: Pick<ChatGroup, 'key' | 'name' | 'branch' | 'type'>) {
  const reply = await ask(chat.colleagues({ branch, group: key, type }), { coversPage: true });
  if (!reply) return;
  state.staff = reply.colleagues;
  go({
    title: 'Add Participant',
    subtitle: `Whoever is added here teaches ${name}`,
    hidesMenu: true,
    view: () => view(key),
  });
}
