/** The menu with which staff close, reopen or delete a question, or mark it as a duplicate of an earlier one. */
import { html } from 'lit-html';
import { isDuplicate, noQuestion, type QuestionRow } from '../../../../contract/services/questions.ts';
import { serverNow } from '../../../device/clock.ts';
import { name } from '../../../frame/session.ts';
import { ask } from '../../../kit/ask.ts';
import { serverText } from '../../../kit/dates.ts';
import { redraw, store } from '../../../kit/draw.ts';
import { closeScreen, go, type Screen, showMenu } from '../../../kit/screens.ts';
import { service } from './rows.ts';

async function setClosed(question: QuestionRow, closed: boolean) {
  const call = service.closeQuestion({ closed, question: question.key, asker: question.authorId });
  if (!(await ask(call))) return;
  Object.assign(question, { closed, closedBy: name, closedAt: serverText(serverNow()) });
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
      { label: 'Duplicate', run: () => choosePrimary(question, questions) },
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

/** Opens a screen on which staff tick the earlier question that this one repeats: its "primary" question. */
function choosePrimary(question: QuestionRow, questions: readonly QuestionRow[]) {
  const others = questions.filter(({ id }) => id !== question.id);
  const { primaryId, primaryKey, primary: primaryText } = question;
  // The earlier question may be missing from this list. Then it gets a row too: without a ticked row, saving would say
  // that the question is no duplicate.
  const isPrimaryListed = others.some(({ id }) => id === primaryId);
  if (isDuplicate(question) && !isPrimaryListed)
    others.unshift({ id: primaryId, key: primaryKey, text: primaryText } as QuestionRow);
  /** The id of the ticked question, or `noQuestion`. */
  const ticked = store({ id: primaryId });
  async function save() {
    const earlier = others.find(({ id }) => id === ticked.id);
    const call = service.markDuplicate({
      question: question.key,
      primary: earlier?.key ?? noQuestion,
      text: earlier?.text ?? '',
    });
    if (!(await ask(call))) return;
    Object.assign(question, {
      primaryId: earlier?.id ?? noQuestion,
      primaryKey: earlier?.key ?? null,
      primary: earlier?.text ?? null,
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
    hasUnsaved: () => ticked.id !== question.primaryId,
    view: () => html`
      <p class="about">Which question was asked before "${question.text}"?</p>
      ${others.length ? '' : html`<p class="nobody">There is no other question here.</p>`}
      <ul class="list">${others.map(option)}</ul>`,
  };
  go(chooser);
}
