/**
 * Draws a question paper: sections with numbered questions. Questions that share a stem are drawn inside the stem. Each
 * screen adds its own parts, such as buttons or answers, by the functions of `ScreenParts`.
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

interface ScreenParts<Question, Section> {
  /** Drawn beside a section's name. */
  sectionTools?(section: Section): unknown;
  /** Drawn beside a question's number. */
  questionTools?(numbered: Numbered<Question>): unknown;
  /** Replaces the plain list of a question's options. */
  options?(question: Question): unknown;
  /** Drawn at the end of a question. */
  belowQuestion?(numbered: Numbered<Question>): unknown;
  /** Whether a question is drawn. A stem is also drawn when one of its questions is. */
  isShown?(numbered: Numbered<Question>): boolean;
  marksHidden?: boolean;
  /** Drawn in sections without questions. If it is undefined, these sections are left out. */
  whenEmpty?: unknown;
}

/** The pictures and files of a question, from the text in which they are stored. */
export const filesOf = (list: string) => {
  const files = readStoredList(list);
  return files.length ? showAttachments(files, { inPlace: true }) : '';
};
/** How the result of an exam marks an option: by a class such as "right" or "wrong", and a note beside its text. */
interface OptionMark {
  cssClass?: string;
  note?: string;
}
/** Says in words what only a colour shows: whether "Your Answer" was right. The note "Correct" needs no such word. */
export const spokenResult = (result: string, note = '') =>
  ['right', 'wrong'].includes(result) && note !== 'Correct' ? html`<span class="spoken">, ${result}</span>` : '';
/** The options of a question. `markOf` gets an option's index as answers store it: "0" for the first option. */
export const optionList = (options: string, markOf: (index: string) => OptionMark = () => ({})) =>
  html`<ol class="options-of">${readOptions(options).map((text, index) => {
    const { cssClass = '', note } = markOf(String(index));
    return html`<li class=${cssClass}><b>${letter(index)}.</b><span>${text}</span>${note ? html`<small>${note}</small>` : ''}${spokenResult(cssClass, note)}</li>`;
  })}</ol>`;
/** The text of a question, with its pictures and files below it. */
export const questionContent = ({ text, files }: Pick<PaperQuestion, 'text' | 'files'>) =>
  html`<p class="words">${text}</p>${filesOf(files)}`;

export function paperView<Question extends PaperQuestion, Section extends PaperSection>(
  sections: readonly Section[],
  questions: readonly Numbered<Question>[],
  {
    sectionTools,
    questionTools,
    options = question => optionList(question.options),
    belowQuestion,
    isShown = () => true,
    marksHidden,
    whenEmpty,
  }: ScreenParts<Question, Section>,
) {
  const draw = (numbered: Numbered<Question>): unknown => {
    const { question, label } = numbered;
    const subQuestions = questions.filter(({ stem }) => stem === question);
    if (!isShown(numbered) && !subQuestions.some(isShown)) return '';
    // A stem is not answered itself, so it has neither marks nor options.
    const takesAnswer = !isStem(question);
    const marks = takesAnswer && !marksHidden ? html`<span class="tag">${marksText(question.marks)}</span>` : '';
    const hasOptions = takesAnswer && question.type === 'options';
    return html`<article class="question" aria-label=${label}>
      <header><b>${label}</b>${marks}
        ${questionTools?.(numbered)}</header>
      ${questionContent(question)}${hasOptions ? options(question) : ''}
      ${subQuestions.map(draw)}${belowQuestion?.(numbered)}</article>`;
  };
  return repeat(
    sections,
    ({ id }) => id,
    section => {
      const isOnTopLevel = ({ question, stem }: Numbered<Question>) => question.section === section.id && !stem;
      const drawn = questions.filter(isOnTopLevel).map(draw).filter(Boolean);
      if (!drawn.length && !whenEmpty) return '';
      return html`<section class="paper" aria-label=${section.name}>
        <header class="titled"><div><h2>${section.name}</h2>${section.remark ? html`<p>${section.remark}</p>` : ''}</div>
          ${sectionTools?.(section)}</header>
        ${drawn.length ? drawn : whenEmpty}</section>`;
    },
  );
}
