/** The messages of a thread as they are drawn: day lines, runs of one sender, addressee, files, time and state. */
import { html } from 'lit-html';
import { guard } from 'lit-html/directives/guard.js';
import { repeat } from 'lit-html/directives/repeat.js';
import { readList } from '../../../contract/attachments.ts';
import type { ChatMessage } from '../../../contract/services/chat.ts';
import { account, isStudent } from '../../frame/session.ts';
import { showAttachments } from '../../kit/attachments.ts';
import { hueOf } from '../../kit/avatar.ts';
import { fullMonthName } from '../../kit/dates.ts';
import { icon } from '../../kit/icons.ts';
import { richText } from '../../kit/richtext.ts';
import { source } from './kind.ts';
import { type Group, isMine, type Outgoing } from './state.ts';

const two = (number: number) => String(number).padStart(2, '0');
/** "1:05 PM", "09:05 AM" */
export function hourText(time: Date) {
  const [hour, minute] = [time.getHours(), two(time.getMinutes())];
  return hour > 12 ? `${hour - 12}:${minute} PM` : `${two(hour)}:${minute} ${hour === 12 ? 'PM' : 'AM'}`;
}
const dayText = (time: Date) => `${two(time.getDate())} ${fullMonthName(time.getMonth() + 1)}`;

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
  toId && toId !== 'null' ? html`<span class="to">To ${toId === account.ovid ? 'me' : toName}</span>` : '';
const dayLine = (day: string | undefined) => (day ? html`<h2 class="day"><span>${day}</span></h2>` : '');
const text = (msg: string) => (msg.trim() ? richText(msg.trim()) : '');
function files(attch: string | null) {
  const list = readList(attch);
  return list.length ? showAttachments(list, { auto: true }) : '';
}

/** In a class group staff stand out, in a staff group the administrator. */
const isImportant = (group: Group, { role }: ChatMessage) => (group.appType === 'B' ? role === 'A' : role !== 'S');

interface Row extends Place {
  key: string;
  /** One of the two. */
  message?: ChatMessage;
  entry?: Outgoing;
}
function bubble(group: Group, message: ChatMessage, place: Place, chosen: boolean | undefined, actions: BubbleActions) {
  const mine = isMine(message);
  const canReply = !mine && !isStudent && !place.goesOn && message.dt >= firstReply;
  return html`
    <li class="message ${mine ? 'mine' : ''} ${place.goesOn ? 'goes-on' : ''}">
      ${dayLine(place.day)}
      <div class="line">
        <div class="bubble ${!mine && isImportant(group, message) ? 'important' : ''}">
          ${mine || place.goesOn ? '' : html`<b class="from tone-text" style=${hueOf(message.byName)}>${message.byName}</b>`}
          ${mine || !isStudent ? addressee(message.toId, message.toName) : ''}
          ${files(message.attch)}${text(message.msg)}
          <span class="state"><time>${hourText(source.timeOf(message.dt))}</time>${
            mine ? html`<span role="img" aria-label="Sent">${icon('check')}</span>` : ''
          }</span>
        </div>
        ${
          canReply
            ? html`<button class="reply" aria-label="Reply to ${message.byName}" @click=${() => actions.reply(message)}>
                ${icon('reply')}</button>`
            : ''
        }
      </div>
      ${
        chosen === undefined
          ? ''
          : html`<button class="choose" aria-pressed=${chosen} aria-label="Select message" ?disabled=${!message.xm}
              @click=${() => actions.choose(message)}></button>`
      }
    </li>`;
}

const waitingBubble = (entry: Outgoing, place: Place, actions: BubbleActions) => html`
  <li class="message mine ${place.goesOn ? 'goes-on' : ''}">
    ${dayLine(place.day)}
    <div class="line">
      <div class="bubble ${entry.refused ? 'refused' : ''}">
        ${addressee(entry.toId, entry.toName)}
        ${files(entry.attch)}${text(entry.msg)}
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
  </li>`;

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
      ...placeOf(message, () => source.timeOf(message.dt), message.byId),
      // A message keeps its element when the server has stored it.
      key: (isMine(message) && message.localId) || String(message.msgId),
      message,
    })),
    ...outgoing.map(entry => ({
      ...placeOf(entry, () => new Date(entry.time), account.ovid),
      key: entry.localId,
      entry,
    })),
  ];
}

let drawn: { messages: readonly ChatMessage[]; outgoing: readonly Outgoing[]; rows: Row[]; files: boolean } | undefined;
const hasFiles = (row: Row) => !!(row.message ?? row.entry!).attch;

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
    const before = new Map(drawn?.rows.map(row => [row.key, row]));
    // A row that is the same stays the same object: it is not drawn again.
    const rows = rowsOf(messages, outgoing).map(row => {
      const known = before.get(row.key);
      const same = known?.message === row.message && known?.entry === row.entry;
      return known && same && known.day === row.day && known.goesOn === row.goesOn ? known : row;
    });
    drawn = { messages, outgoing, rows, files: rows.some(hasFiles) };
  }
  const { rows, files } = drawn!;
  const view = (row: Row) =>
    row.message
      ? bubble(group, row.message, row, chosen?.has(row.message.msgId), actions)
      : waitingBubble(row.entry!, row, actions);
  const drawRow = (row: Row) =>
    hasFiles(row) ? view(row) : guard([row, chosen?.has(row.message?.msgId ?? 0)], () => view(row));
  return guard(files ? [{}] : [rows, chosen], () => repeat(rows, row => row.key, drawRow));
}
