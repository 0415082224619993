/**
 * A paper on the screen, the same for everybody who reads it: sections, questions with their numbers, and what belongs
 * to a stem inside it. What a screen adds to a question is its own.
 */
import './paper-view.css';
import { html } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { readStoredList } from '../../../contract/attachments.ts';
import {
  isStem,
  letter,
  marksText,
  type Numbered,
  type PaperQuestion,
  type PaperSection,
  readOptions,
} from '../../../contract/paper.ts';
import { showAttachments } from '../../kit/attachments.ts';

interface Look<Question, Section> {
  /** What stands beside a section's name. */
  sectionTools?(section: Section): unknown;
  /** What stands beside a question's number. */
  tools?(one: Numbered<Question>): unknown;
  /** Drawn in the place of the plain options. */
  options?(question: Question): unknown;
  below?(one: Numbered<Question>): unknown;
  isShown?(one: Numbered<Question>): boolean;
  marksHidden?: boolean;
  /** Stands in sections without questions, which are left out without it. */
  empty?: unknown;
}

export const filesOf = (list: string) => {
  const files = readStoredList(list);
  return files.length ? showAttachments(files, { inPlace: true }) : '';
};
/** `lookOf` says how an option looks, by its place as answers have it. */
export const optionList = (options: string, lookOf: (place: string) => { look?: string; note?: string } = () => ({})) =>
  html`<ol class="options-of">${readOptions(options).map((text, index) => {
    const { look = '', note } = lookOf(String(index));
    return html`<li class=${look}><b>${letter(index)}.</b><span>${text}</span>${note ? html`<small>${note}</small>` : ''}</li>`;
  })}</ol>`;
export const wordsOf = ({ text, files }: Pick<PaperQuestion, 'text' | 'files'>) =>
  html`<p class="words">${text}</p>${filesOf(files)}`;

export function paperView<Question extends PaperQuestion, Section extends PaperSection>(
  sections: readonly Section[],
  questions: readonly Numbered<Question>[],
  {
    sectionTools,
    tools,
    options = one => optionList(one.options),
    below,
    isShown = () => true,
    marksHidden,
    empty,
  }: Look<Question, Section>,
) {
  const draw = (one: Numbered<Question>): unknown => {
    const { question, label } = one;
    const questionsBelow = questions.filter(({ stem }) => stem === question);
    if (!isShown(one) && !questionsBelow.some(isShown)) return '';
    return html`<article class="question" aria-label=${label}>
      <header><b>${label}</b>${isStem(question) || marksHidden ? '' : html`<span class="tag">${marksText(question.marks)}</span>`}
        ${tools?.(one)}</header>
      ${wordsOf(question)}${question.type === 'options' && !isStem(question) ? options(question) : ''}
      ${questionsBelow.map(draw)}${below?.(one)}</article>`;
  };
  return repeat(
    sections,
    ({ id }) => id,
    section => {
      const own = questions.filter(({ question, stem }) => question.section === section.id && !stem);
      const drawn = own.map(draw).filter(Boolean);
      if (!drawn.length && !empty) return '';
      return html`<section class="paper" aria-label=${section.name}>
        <header class="titled"><div><h2>${section.name}</h2>${section.remark ? html`<p>${section.remark}</p>` : ''}</div>
          ${sectionTools?.(section)}</header>
        ${drawn.length ? drawn : empty}</section>`;
    },
  );
}
