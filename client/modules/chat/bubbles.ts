/** The messages of a thread as they are drawn: day lines, runs of one sender, addressee, files, time and state. */
import { html } from 'lit-html';
import { guard } from 'lit-html/directives/guard.js';
import { repeat } from 'lit-html/directives/repeat.js';
import { readStoredList } from '../../../contract/attachments.ts';
import type { ChatMessage } from '../../../contract/services/chat.ts';
import type { Outgoing } from '../../../contract/tables.ts';
import { account, isStudent } from '../../frame/session.ts';
import { showAttachments } from '../../kit/attachments.ts';
import { hueOf } from '../../kit/avatar.ts';
import { clockText, dateText } from '../../kit/dates.ts';
import { icon } from '../../kit/icons.ts';
import { longest } from './beginning.ts';
import { source } from './kind.ts';
import { messageText } from './message-text.ts';
import { type Group, isMine } from './state.ts';

/** "1:05 PM", "09:05 AM" */
function hourText(time: Date) {
  const clock = clockText(time.getTime()).slice(11, 16);
  const hour = time.getHours();
  return hour > 12 ? `${hour - 12}${clock.slice(2)} PM` : `${clock} ${hour === 12 ? 'PM' : 'AM'}`;
}
const dayText = (time: Date) => dateText(clockText(time.getTime()), 'dd Mmmm');

/** Messages from before this day belong to members whom a reply would not reach. */
const firstReply = '2019-06-11';

export interface BubbleActions {
  reply(message: ChatMessage): unknown;
  sendAgain(entry: Outgoing): unknown;
  drop(entry: Outgoing): unknown;
  choose(message: ChatMessage): unknown;
}

interface Place {
  /** The message before is from the same sender. */
  goesOn: boolean;
  /** The first of its day. */
  day: string | undefined;
}

const addressee = (toId: string | null, toName: string | null) =>
  toId && toId !== 'null' ? html`<span class="to">To ${toId === account.member ? 'me' : toName}</span>` : '';
const dayLine = (day: string | undefined) => (day ? html`<h2 class="day"><span>${day}</span></h2>` : '');
function files(sent: string | null) {
  const list = readStoredList(sent);
  return list.length ? showAttachments(list, { inPlace: true }) : '';
}

/** In a class group staff stand out, in a staff group the administrator. */
const isImportant = (group: Group, { role }: ChatMessage) => (group.kind === 'staff' ? role === 'A' : role !== 'S');

interface Row extends Place {
  key: string;
  /** One of the two. */
  message?: ChatMessage;
  entry?: Outgoing;
}
function bubble(group: Group, message: ChatMessage, place: Place, chosen: boolean | undefined, actions: BubbleActions) {
  const mine = isMine(message);
  const canReply = !mine && !isStudent && !place.goesOn && message.time >= firstReply;
  return html`
    <div class="message ${mine ? 'mine' : ''} ${place.goesOn ? 'goes-on' : ''}" role="listitem">
      ${dayLine(place.day)}
      <div class="line">
        <div class="bubble ${!mine && isImportant(group, message) ? 'important' : ''}">
          ${mine || place.goesOn ? '' : html`<b class="from tone-text" style=${hueOf(message.sender)}>${message.sender}</b>`}
          ${mine || !isStudent ? addressee(message.toId, message.toName) : ''}
          ${files(message.files)}${messageText(message.text)}
          <span class="state"><time>${hourText(source.timeOf(message.time))}</time>${
            mine ? html`<span role="img" aria-label="Sent">${icon('check')}</span>` : ''
          }</span>
        </div>
        ${
          canReply
            ? html`<button class="reply" aria-label="Reply to ${message.sender}" @click=${() => actions.reply(message)}>
                ${icon('reply')}</button>`
            : ''
        }
      </div>
      ${
        chosen === undefined
          ? ''
          : html`<button class="choose" aria-pressed=${chosen} aria-label="Select message" ?disabled=${!message.key}
              @click=${() => actions.choose(message)}></button>`
      }
    </div>`;
}

const waitingBubble = (entry: Outgoing, place: Place, actions: BubbleActions) => html`
  <div class="message mine ${place.goesOn ? 'goes-on' : ''}" role="listitem">
    ${dayLine(place.day)}
    <div class="line">
      <div class="bubble ${entry.refused ? 'refused' : ''}">
        ${addressee(entry.toId, entry.toName)}
        ${files(entry.files)}${messageText(entry.text)}
        <span class="state"><time>${hourText(new Date(entry.time))}</time>${
          entry.refused ? 'Not sent' : html`<span role="img" aria-label="Sending">${icon('clock')}</span>`
        }</span>
      </div>
    </div>
    ${
      entry.refused
        ? html`<div class="again">
            <button @click=${() => actions.drop(entry)}>Remove</button>
            <button @click=${() => actions.sendAgain(entry)}>Send again</button></div>`
        : ''
    }
  </div>`;

/** Its day, read once: a long thread is looked through with every new message. */
const days = new WeakMap<object, string>();
function dayOf(of: object, time: () => Date) {
  let day = days.get(of);
  if (!day) {
    day = time().toDateString();
    days.set(of, day);
  }
  return day;
}

function rowsOf(messages: readonly ChatMessage[], outgoing: readonly Outgoing[]): Row[] {
  let day = '';
  let sender = '';
  const placeOf = (of: object, time: () => Date, by: string): Place => {
    const today = dayOf(of, time);
    const place = { goesOn: by === sender, day: today === day ? undefined : dayText(time()) };
    day = today;
    sender = by;
    return place;
  };
  return [
    ...messages.map(message => ({
      ...placeOf(message, () => source.timeOf(message.time), message.senderId),
      // A message keeps its element when the server has stored it.
      key: (isMine(message) && message.localId) || String(message.id),
      message,
    })),
    ...outgoing.map(entry => ({
      ...placeOf(entry, () => new Date(entry.time), account.member),
      key: entry.localId,
      entry,
    })),
  ];
}

/** Rows that the browser lays out and paints together, and only near the screen: a long thread costs what a short does. */
interface Part {
  key: string;
  rows: readonly Row[];
  files: boolean;
}
const partSize = 25;
/** Letters in it. */
const partText = 10_000;
const lettersOf = ({ message, entry }: Row) => Math.min((message ?? entry)!.text.length, longest);
const hasFiles = (row: Row) => !!(row.message?.files ?? row.entry?.files);

/** A part begins where it began before, so that what comes at either end changes no other part. */
function partsOf(rows: readonly Row[], before: readonly Part[]): Part[] {
  const known = new Map(before.map(part => [part.key, part]));
  const lists: Row[][] = [];
  let letters = 0;
  for (const row of rows) {
    const last = lists.at(-1);
    letters += lettersOf(row);
    if (last && last.length < partSize && letters <= partText && !known.has(row.key)) last.push(row);
    else {
      lists.push([row]);
      letters = lettersOf(row);
    }
  }
  return lists.map(list => {
    const { key } = list[0]!;
    const part = known.get(key);
    const same = part?.rows.length === list.length && list.every((row, at) => row === part.rows[at]);
    return same ? part : { key, rows: list, files: list.some(hasFiles) };
  });
}

let drawn: { messages: readonly ChatMessage[]; outgoing: readonly Outgoing[]; parts: Part[] } | undefined;

/** Typing draws the page again, but no message that is the same. Only files move and play by themselves. */
export function bubbles(
  group: Group,
  messages: readonly ChatMessage[],
  outgoing: readonly Outgoing[],
  chosen: ReadonlySet<number> | undefined,
  actions: BubbleActions,
) {
  const same =
    drawn?.messages === messages &&
    drawn.outgoing.length === outgoing.length &&
    drawn.outgoing.every((entry, at) => entry === outgoing[at]);
  if (!same) {
    const parts = drawn?.parts ?? [];
    const before = new Map(parts.flatMap(part => part.rows).map(row => [row.key, row]));
    // A row that is the same stays the same object: it is not drawn again.
    const rows = rowsOf(messages, outgoing).map(row => {
      const known = before.get(row.key);
      const same = known?.message === row.message && known?.entry === row.entry;
      return known && same && known.day === row.day && known.goesOn === row.goesOn ? known : row;
    });
    drawn = { messages, outgoing, parts: partsOf(rows, parts) };
  }
  const view = (row: Row) =>
    row.message
      ? bubble(group, row.message, row, chosen?.has(row.message.id), actions)
      : waitingBubble(row.entry!, row, actions);
  const drawRow = (row: Row) =>
    hasFiles(row) ? view(row) : guard([row, chosen?.has(row.message?.id ?? 0)], () => view(row));
  const drawPart = (part: Part) =>
    guard(
      part.files ? [{}] : [part, chosen],
      () => html`<div class="part">${repeat(part.rows, row => row.key, drawRow)}</div>`,
    );
  return repeat(drawn!.parts, part => part.key, drawPart);
}
