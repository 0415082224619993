/** What the screens of exams and tests have in common: the line with the time, the numbered questions, the options. */
import './answering.css';
import { html, nothing } from 'lit-html';
import { type IconName, icon } from '../../../kit/icons.ts';
import { spokenResult } from '../paper-view.ts';

interface Progress {
  time?: { label: string; text(): string } | undefined;
  /** How many of the questions have an answer: "3/10". */
  attempted: string;
  /** Says whether the answers are saved, or that the right answers come later. */
  note?: string | undefined;
}
export const progressLine = ({ time, attempted, note }: Progress) => html`<div class="progress">
  ${time ? html`<span><small>${time.label}</small><b role="timer">${time.text()}</b></span>` : ''}
  <span><small>Attempted</small><b>${attempted}</b></span>
  ${note ? html`<small role="status">${note}</small>` : ''}</div>`;

/** The number of a question, as a button that opens the question. */
export interface QuestionButton {
  label: string;
  /** Decides the colour. "review" is a question that somebody has to come back to, and "open" has no colour. */
  status: 'open' | 'answered' | 'review' | 'right' | 'wrong';
  /** The status in words, for screen readers: "marked for review". */
  statusText: string;
  current: boolean;
  open(): unknown;
}
/** The sign beside a colour, for people who can't tell colours apart. */
const signs: Partial<Record<string, IconName>> = {
  answered: 'check',
  right: 'check',
  wrong: 'close',
  review: 'alert',
};
const signOf = (status: string) => (signs[status] ? icon(signs[status]) : '');
export const questionButtons = (buttons: readonly QuestionButton[]) =>
  html`<ul class="cells">${buttons.map(
    ({ label, status, statusText, current, open }) =>
      html`<li><button class=${status} aria-label=${statusText ? `${label}, ${statusText}` : label}
        aria-current=${current} @click=${open}>${label}${signOf(status)}</button></li>`,
  )}</ul>`;
/** Explains the colours. `texts` has the words for each status. */
export const legend = (texts: Readonly<Record<string, string>>) =>
  html`<ul class="legend">${Object.entries(texts).map(
    ([status, text]) => html`<li><i class=${status}>${signOf(status)}</i>${text}</li>`,
  )}</ul>`;

export interface Choice {
  /** The letter or number before the text. */
  label: string;
  text: string;
  chosen: boolean;
  /** Undefined once the answer can't be changed any more. */
  choose?: (() => unknown) | undefined;
  /** Whether the option was right, once the answers are shown. */
  result?: 'right' | 'wrong' | undefined;
  /** "Your Answer" or "Correct", beside the option. */
  note?: string | undefined;
}
export const choiceList = (choices: readonly Choice[]) =>
  html`<div class="answers-of" role="radiogroup" aria-label="Options">${choices.map(
    ({ label, text, chosen, choose, result = '', note }) => html`<button role="radio" aria-checked=${chosen}
      aria-disabled=${choose ? nothing : 'true'} class=${result} @click=${() => !chosen && choose?.()}>
      <b>${label}.</b><span>${text}</span>${note ? html`<small>${note}</small>` : ''}${spokenResult(result, note)}</button>`,
  )}</div>`;
