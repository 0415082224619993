/**
 * Splits the rows of a thread into parts that are drawn together. The page is drawn again with each typed letter and
 * each new message. Unchanged rows and parts stay the same objects, which lets `bubbles.ts` draw only the changed ones.
 */
import type { ChatMessage } from '../../../contract/services/chat.ts';
import type { OutgoingMessage } from '../../../contract/tables.ts';
import { account } from '../../frame/session.ts';
import { clockText, dateText, serverText } from '../../kit/dates.ts';
import { longestDrawnWhole } from './beginning.ts';
import { source } from './school-or-coaching.ts';
import { isMine } from './state.ts';

/** What the row above decides about how a row looks. */
export interface RowContext {
  /** Whether the message above is from the same sender. */
  hasSameSender: boolean;
  /** The heading above the first message of a day, such as "27 December"; undefined for the day's other messages. */
  dayHeading: string | undefined;
}
/** A row shows either a message that the server has or one that waits in the outbox. */
export interface Row extends RowContext {
  /** Names the row's element on the page. It is not the key with which calls name a message. */
  key: string;
  message?: ChatMessage;
  outgoing?: OutgoingMessage;
}
/** Some rows that share one element. The browser lays out only the parts near the screen, so long threads stay fast. */
export interface Part {
  /** The key of the first row. */
  key: string;
  rows: readonly Row[];
  hasFiles: boolean;
}

/** The time that a thread shows for a message. Coaching institutes show India's time, even on a phone abroad. */
export function timeOf({ time }: ChatMessage | OutgoingMessage) {
  // An outgoing message has its time in milliseconds. As a text of the server it shows the same hour before and after
  // the message is sent.
  const serverTimeText = typeof time === 'number' ? serverText(time) : time;
  return source.timeOf(serverTimeText);
}
/** The day of each message. Each new message makes `rowsOf` go through the whole thread, and reading times is slow. */
const cachedDays = new WeakMap<ChatMessage | OutgoingMessage, string>();
function dayOf(message: ChatMessage | OutgoingMessage) {
  let day = cachedDays.get(message);
  if (!day) {
    day = timeOf(message).toDateString();
    cachedDays.set(message, day);
  }
  return day;
}
const dayText = (time: Date) => dateText(clockText(time.getTime()), 'dd Mmmm');

/** The person's own messages keep their local ids as keys, so that their elements stay once the server has them. */
function keyOf(message: ChatMessage) {
  if (isMine(message) && message.localId) return message.localId;
  return String(message.id);
}
function rowsOf(messages: readonly ChatMessage[], outgoing: readonly OutgoingMessage[]): Row[] {
  let dayBefore = '';
  let senderBefore = '';
  /** Compares a message with the one of the previous call, so it has to be called in the order of the rows. */
  function contextOf(message: ChatMessage | OutgoingMessage, sender: string): RowContext {
    const day = dayOf(message);
    const context: RowContext = {
      hasSameSender: sender === senderBefore,
      dayHeading: day === dayBefore ? undefined : dayText(timeOf(message)),
    };
    dayBefore = day;
    senderBefore = sender;
    return context;
  }
  return [
    ...messages.map(message => ({
      ...contextOf(message, message.senderId),
      key: keyOf(message),
      message,
    })),
    ...outgoing.map(message => ({
      ...contextOf(message, account.member),
      key: message.localId,
      outgoing: message,
    })),
  ];
}

/** The most rows and letters of one part. */
const mostRows = 25;
const mostLetters = 10_000;
/** The number of letters that are drawn at first. A very long message shows only its beginning. */
const lettersOf = ({ message, outgoing }: Row) => Math.min((message ?? outgoing)!.text.length, longestDrawnWhole);
export const hasFiles = (row: Row) => !!(row.message?.files ?? row.outgoing?.files);

/**
 * Splits rows into parts. Each row that started a part in `before` starts a part again, so that new rows at either end
 * of the thread don't change the parts in the middle.
 */
function partsOf(rows: readonly Row[], before: readonly Part[]): Part[] {
  const partsBefore = new Map(before.map(part => [part.key, part]));
  const rowLists: Row[][] = [];
  /** The number of letters in the last one of `rowLists`. */
  let letters = 0;
  for (const row of rows) {
    const lastList = rowLists.at(-1);
    letters += lettersOf(row);
    const isFull = letters > mostLetters || lastList?.length === mostRows;
    if (!lastList || isFull || partsBefore.has(row.key)) {
      rowLists.push([row]);
      letters = lettersOf(row);
    } else lastList.push(row);
  }
  return rowLists.map(partRows => {
    const { key } = partRows[0]!;
    const part = partsBefore.get(key);
    const isSame = part?.rows.length === partRows.length && partRows.every((row, index) => row === part.rows[index]);
    return isSame ? part : { key, rows: partRows, hasFiles: partRows.some(hasFiles) };
  });
}

const isSameRow = (row: Row, other: Row) =>
  row.message === other.message &&
  row.outgoing === other.outgoing &&
  row.dayHeading === other.dayHeading &&
  row.hasSameSender === other.hasSameSender;

/** The arguments and the result of the last call of `threadParts`. */
let messagesDrawn: readonly ChatMessage[] | undefined;
let outgoingDrawn: readonly OutgoingMessage[] = [];
let partsDrawn: readonly Part[] = [];

export function threadParts(messages: readonly ChatMessage[], outgoing: readonly OutgoingMessage[]) {
  const isSame =
    messagesDrawn === messages &&
    outgoingDrawn.length === outgoing.length &&
    outgoingDrawn.every((message, index) => message === outgoing[index]);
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
