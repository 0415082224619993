/** Draws the messages of a thread, with a heading for each day. */
import { html, nothing } from 'lit-html';
import { guard } from 'lit-html/directives/guard.js';
import { repeat } from 'lit-html/directives/repeat.js';
import { readStoredList } from '../../../contract/attachments.ts';
import { roles } from '../../../contract/records.ts';
import type { ChatMessage } from '../../../contract/services/chat.ts';
import type { OutgoingMessage } from '../../../contract/tables.ts';
import { account, isStudent } from '../../frame/session.ts';
import { showAttachments } from '../../kit/attachments.ts';
import { hueStyle } from '../../kit/avatar.ts';
import { icon } from '../../kit/icons.ts';
import { messageText } from './message-text.ts';
import { type Group, isMine } from './state.ts';
import { hasFiles, type Part, type Row, type RowContext, threadParts, timeOf } from './thread-parts.ts';

/** The time in a bubble: "09:05 AM", "12:05 PM", "1:05 PM". Only hours before noon have a zero in front. */
function bubbleTime(time: Date) {
  const twoDigits = (number: number) => String(number).padStart(2, '0');
  const hour = time.getHours();
  const minutes = twoDigits(time.getMinutes());
  if (hour < 12) return `${twoDigits(hour)}:${minutes} AM`;
  return `${hour === 12 ? 12 : hour - 12}:${minutes} PM`;
}

/** Messages from before this day have no reply button, because a reply would not reach their senders. */
const firstDayOfReplies = '2019-06-11';

export interface BubbleActions {
  reply(message: ChatMessage): unknown;
  sendAgain(message: OutgoingMessage): unknown;
  remove(message: OutgoingMessage): unknown;
  toggleSelection(message: ChatMessage): unknown;
}

/** Messages to the whole group have no addressee, or the text "null" in place of the id. */
const addresseeLine = (toId: string | null, toName: string | null) =>
  toId && toId !== 'null' ? html`<span class="to">To ${toId === account.member ? 'me' : toName}</span>` : '';
const dayLine = (day: string | undefined) => (day ? html`<h2 class="day"><span>${day}</span></h2>` : '');
function fileList(stored: string | null) {
  const files = readStoredList(stored);
  return files.length ? showAttachments(files, { inPlace: true }) : '';
}

/** Class groups highlight the messages of the staff, and staff groups those of administrators. */
const isHighlighted = (group: Group, { role }: ChatMessage) =>
  group.kind === 'staff' ? role === roles.administrator : role !== roles.student;

/** The button that selects a message for deletion. `selected` is undefined while no messages are being selected. */
function selectButton(message: ChatMessage, selected: boolean | undefined, { toggleSelection }: BubbleActions) {
  if (selected === undefined) return '';
  // A message that was just sent has no key, and can't be deleted, until a poll brings the server's copy.
  return html`<button class="choose" aria-pressed=${selected} aria-label="Select message" ?disabled=${!message.key}
    @click=${() => toggleSelection(message)}></button>`;
}
const senderName = ({ sender }: ChatMessage, { hasSameSender }: RowContext) =>
  hasSameSender
    ? html`<b class="spoken">${sender}</b>`
    : html`<b class="from tone-text" style=${hueStyle(sender)}>${sender}</b>`;
function bubble(
  group: Group,
  message: ChatMessage,
  context: RowContext,
  selected: boolean | undefined,
  actions: BubbleActions,
) {
  const mine = isMine(message);
  // Of the messages with an addressee, students see only those to themselves, so they don't need the line "To me".
  const showsAddressee = mine || !isStudent;
  // Of several messages in a row from the same sender, only the first has the name and the reply button. Screen readers
  // say the name with each: they can't see which messages belong together, and say a new one alone.
  const canReply = !mine && !isStudent && !context.hasSameSender && message.time >= firstDayOfReplies;
  return html`
    <div class="message ${mine ? 'mine' : ''} ${context.hasSameSender ? 'goes-on' : ''}" role="listitem"
      aria-live=${mine ? 'off' : nothing}>
      ${dayLine(context.dayHeading)}
      <div class="line">
        <div class="bubble ${!mine && isHighlighted(group, message) ? 'important' : ''}">
          ${mine ? '' : senderName(message, context)}
          ${showsAddressee ? addresseeLine(message.toId, message.toName) : ''}
          ${fileList(message.files)}${messageText(message.text)}
          <span class="state"><time>${bubbleTime(timeOf(message))}</time>${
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
      ${selectButton(message, selected, actions)}
    </div>`;
}

const waitingBubble = (message: OutgoingMessage, context: RowContext, actions: BubbleActions) => html`
  <div class="message mine ${context.hasSameSender ? 'goes-on' : ''}" role="listitem" aria-live="off">
    ${dayLine(context.dayHeading)}
    <div class="line">
      <div class="bubble ${message.refused ? 'refused' : ''}">
        ${addresseeLine(message.toId, message.toName)}
        ${fileList(message.files)}${messageText(message.text)}
        <span class="state"><time>${bubbleTime(timeOf(message))}</time>${
          message.refused ? 'Not sent' : html`<span role="img" aria-label="Sending">${icon('clock')}</span>`
        }</span>
      </div>
    </div>
    ${
      message.refused
        ? html`<div class="again">
            <button @click=${() => actions.remove(message)}>Remove</button>
            <button @click=${() => actions.sendAgain(message)}>Send again</button></div>`
        : ''
    }
  </div>`;

/** Draws only what has changed. Messages with files are drawn each time: a player or a download changes by itself. */
export function bubbles(
  group: Group,
  messages: readonly ChatMessage[],
  outgoing: readonly OutgoingMessage[],
  selected: ReadonlySet<number> | undefined,
  actions: BubbleActions,
) {
  const drawRow = (row: Row) => {
    const isSelected = row.message && selected?.has(row.message.id);
    const draw = () =>
      row.message ? bubble(group, row.message, row, isSelected, actions) : waitingBubble(row.outgoing!, row, actions);
    return hasFiles(row) ? draw() : guard([row, isSelected], draw);
  };
  const drawPart = (part: Part) => {
    const draw = () => html`<div class="part">${repeat(part.rows, row => row.key, drawRow)}</div>`;
    return part.hasFiles ? draw() : guard([part, selected], draw);
  };
  return repeat(threadParts(messages, outgoing), part => part.key, drawPart);
}
