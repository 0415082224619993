/** The menu with which staff close, reopen or delete a question, or mark it as a duplicate of an earlier one. */
import { html } from 'lit-html';
import { isDuplicate, noQuestion, type QuestionRow } from '../../../../contract/services/questions.ts';
import { serverNow } from '../../../device/clock.ts';
import { ownName } from '../../../frame/session.ts';
import { ask } from '../../../kit/ask.ts';
import { serverText } from '../../../kit/dates.ts';
import { redraw, store } from '../../../kit/draw.ts';
import { closeScreen, go, type Screen, showMenu } from '../../../kit/screens.ts';
import { service } from './rows.ts';

async function setClosed(question: QuestionRow, closed: boolean) {
  const call = service.closeQuestion({ closed, question: question.key, authorId: question.authorId });
  if (!(await ask(call))) return;
  Object.assign(question, { closed, closedBy: ownName, closedAt: serverText(serverNow()) });
  redraw();
}

/** The list from which the menu was opened. */
interface QuestionList {
  questions: readonly QuestionRow[];
  afterRemoval(question: QuestionRow): void;
}
export const showOptions = (question: QuestionRow, { questions, afterRemoval }: QuestionList) =>
  showMenu(
    [
      question.closed
        ? { label: 'Open Question', run: () => setClosed(question, false) }
        : { label: 'Close Question', run: () => setClosed(question, true) },
      { label: 'Duplicate', run: () => chooseOriginal(question, questions) },
      {
        label: 'Delete',
        danger: true,
        confirm: 'Are you sure ?',
        async run() {
          if (await ask(service.deleteQuestion({ question: question.key }))) afterRemoval(question);
        },
      },
    ],
    question.text,
  );

/** Opens a screen on which staff tick the earlier question that this one repeats: the original question. */
function chooseOriginal(question: QuestionRow, questions: readonly QuestionRow[]) {
  const others = questions.filter(({ id }) => id !== question.id);
  const { originalId, originalKey, originalText } = question;
  // The earlier question may be missing from this list. Then it gets a row too: without a ticked row, saving would say
  // that the question is no duplicate.
  const isOriginalListed = others.some(({ id }) => id === originalId);
  if (isDuplicate(question) && !isOriginalListed)
    others.unshift({ id: originalId, key: originalKey, text: originalText } as QuestionRow);
  /** The id of the ticked question, or `noQuestion`. */
  const ticked = store({ id: originalId });
  async function save() {
    const earlier = others.find(({ id }) => id === ticked.id);
    const call = service.markDuplicate({
      question: question.key,
      original: earlier?.key ?? noQuestion,
      text: earlier?.text ?? '',
    });
    if (!(await ask(call))) return;
    Object.assign(question, {
      originalId: earlier?.id ?? noQuestion,
      originalKey: earlier?.key ?? null,
      originalText: earlier?.text ?? null,
    });
    await closeScreen(chooser);
  }
  const option = ({ id, text }: QuestionRow) => html`<li><label class="row"><span class="text">${text}</span>
    <input type="checkbox" .checked=${ticked.id === id} @change=${() => {
      ticked.id = ticked.id === id ? noQuestion : id;
    }}></label></li>`;
  const chooser: Screen = {
    title: 'Duplicate',
    cssClass: 'choose-primary',
    hidesMenu: true,
    actions: () => [{ label: 'Save', run: save }],
    hasUnsaved: () => ticked.id !== question.originalId,
    view: () => html`
      <p class="about">Which question was asked before "${question.text}"?</p>
      ${others.length ? '' : html`<p class="nobody">There is no other question here.</p>`}
      <ul class="list">${others.map(option)}</ul>`,
  };
  go(chooser);
}
