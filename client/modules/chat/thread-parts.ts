/**
 * The rows of a thread in parts that are drawn together. Typing draws the page again, and each new message does: rows and
 * parts that are the same stay the same objects, so that only the others are drawn anew.
 */
import type { ChatMessage } from '../../../contract/services/chat.ts';
import type { Outgoing } from '../../../contract/tables.ts';
import { account } from '../../frame/session.ts';
import { clockText, dateText } from '../../kit/dates.ts';
import { longest } from './beginning.ts';
import { source } from './kind.ts';
import { isMine } from './state.ts';

/** How a row follows the one before. */
export interface Place {
  /** The message before is from the same sender. */
  goesOn: boolean;
  /** The day, where a message is the first of it. */
  day: string | undefined;
}
/** A message that the server has, or an entry that is on its way. */
export interface Row extends Place {
  key: string;
  message?: ChatMessage;
  entry?: Outgoing;
}
/** The browser lays a part out and paints it only near the screen: a long thread costs what a short one does. */
export interface Part {
  key: string;
  rows: readonly Row[];
  hasFiles: boolean;
}

/** The day of each message, read once: a long thread is looked through with every new message. */
const days = new WeakMap<ChatMessage | Outgoing, string>();
function dayOf(sent: ChatMessage | Outgoing, timeOf: () => Date) {
  let day = days.get(sent);
  if (!day) {
    day = timeOf().toDateString();
    days.set(sent, day);
  }
  return day;
}
const dayText = (time: Date) => dateText(clockText(time.getTime()), 'dd Mmmm');

function rowsOf(messages: readonly ChatMessage[], outgoing: readonly Outgoing[]): Row[] {
  let dayBefore = '';
  let senderBefore = '';
  function placeOf(sent: ChatMessage | Outgoing, timeOf: () => Date, sender: string): Place {
    const day = dayOf(sent, timeOf);
    const place = { goesOn: sender === senderBefore, day: day === dayBefore ? undefined : dayText(timeOf()) };
    dayBefore = day;
    senderBefore = sender;
    return place;
  }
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

const mostRows = 25;
const mostLetters = 10_000;
/** Of a very long message only the beginning is drawn. */
const lettersOf = ({ message, entry }: Row) => Math.min((message ?? entry)!.text.length, longest);
export const hasFiles = (row: Row) => !!(row.message?.files ?? row.entry?.files);

/** A part begins where it began before, so that what comes at either end changes no other part. */
function partsOf(rows: readonly Row[], before: readonly Part[]): Part[] {
  const known = new Map(before.map(part => [part.key, part]));
  const lists: Row[][] = [];
  let letters = 0;
  for (const row of rows) {
    const last = lists.at(-1);
    letters += lettersOf(row);
    const hasRoom = last && last.length < mostRows && letters <= mostLetters;
    if (hasRoom && !known.has(row.key)) last.push(row);
    else {
      lists.push([row]);
      letters = lettersOf(row);
    }
  }
  return lists.map(list => {
    const { key } = list[0]!;
    const part = known.get(key);
    const isSame = part?.rows.length === list.length && list.every((row, at) => row === part.rows[at]);
    return isSame ? part : { key, rows: list, hasFiles: list.some(hasFiles) };
  });
}

const isSameRow = (row: Row, other: Row) =>
  row.message === other.message && row.entry === other.entry && row.day === other.day && row.goesOn === other.goesOn;

/** What was drawn last. */
let messagesDrawn: readonly ChatMessage[] | undefined;
let outgoingDrawn: readonly Outgoing[] = [];
let partsDrawn: readonly Part[] = [];

export function threadParts(messages: readonly ChatMessage[], outgoing: readonly Outgoing[]) {
  const isSame =
    messagesDrawn === messages &&
    outgoingDrawn.length === outgoing.length &&
    outgoingDrawn.every((entry, at) => entry === outgoing[at]);
  if (isSame) return partsDrawn;
  const rowsDrawn = new Map(partsDrawn.flatMap(part => part.rows).map(row => [row.key, row]));
  const rows = rowsOf(messages, outgoing).map(row => {
    const before = rowsDrawn.get(row.key);
    return before && isSameRow(before, row) ? before : row;
  });
  messagesDrawn = messages;
  outgoingDrawn = outgoing;
  partsDrawn = partsOf(rows, partsDrawn);
  return partsDrawn;
}
