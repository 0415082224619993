/**
 * The screen for the key of an answer sheet, on which staff choose the right option of each row. The choices are kept
 * on the device until they are saved, and leaving the screen saves them. Only changed rows are sent, because a
 * colleague may be working on other rows.
 */
import { html } from 'lit-html';
import type { AnswerKeyRow, Test } from '../../../../contract/services/tests.ts';
import { ask } from '../../../kit/ask.ts';
import { readDraft, writeDraft } from '../../../kit/drafts.ts';
import { drawn, store } from '../../../kit/draw.ts';
import { icon } from '../../../kit/icons.ts';
import { noRows } from '../../../kit/no-rows.ts';
import { askSure, go } from '../../../kit/screens.ts';
import { unwritten } from '../../../remote/client.ts';
import { copiesNote, isScheduled } from './facts.ts';
import { answerRows } from './rows.ts';
import { server } from './server.ts';

/** The state of the screen. */
interface AnswerKey {
  test: Test;
  rows: readonly AnswerKeyRow[];
  /** The chosen options that are not saved yet, by the `id` of their row. */
  unsaved: Readonly<Record<string, number>>;
}
/** In a test that is scheduled for a batch, rows can't be added or deleted, because students may have answered them. */
const canChangeRows = (test: Test) => !isScheduled(test);
const draftOf = ({ id }: Test) => `test key ${id}`;
function setUnsaved(answerKey: AnswerKey, unsaved: AnswerKey['unsaved']) {
  answerKey.unsaved = unsaved;
  writeDraft(draftOf(answerKey.test), Object.keys(unsaved).length ? JSON.stringify(unsaved) : '');
}
/** `saved` has the options that the server has stored, by the `id` of their row. */
function dropSavedChoices(answerKey: AnswerKey, saved: Readonly<Record<string, number | null>>) {
  const unsaved = Object.entries(answerKey.unsaved).filter(([id, option]) => saved[id] !== option);
  setUnsaved(answerKey, Object.fromEntries(unsaved));
}
const changedRows = ({ rows, unsaved }: AnswerKey) => rows.filter(({ id }) => id in unsaved);
const answerOf = ({ unsaved }: AnswerKey, { id, answer }: AnswerKeyRow) => unsaved[id] ?? answer;

const readRows = async (test: Test) => (await ask(server.answerKey({ test: test.key }), { coversPage: true }))?.rows;
/**
 * Loads the rows again, and drops the choices that turn out to be saved already. If these were sent again later, they
 * could undo a colleague's correction.
 */
async function reload(answerKey: AnswerKey) {
  const rows = await readRows(answerKey.test);
  if (!rows) return;
  answerKey.rows = rows;
  dropSavedChoices(answerKey, Object.fromEntries(rows.map(({ id, answer }) => [id, answer])));
}
const scrollToEnd = () => {
  void drawn().then(() => {
    const body = document.querySelector('.answer-key > .body');
    body?.scrollTo(0, body.scrollHeight);
  });
};

async function save(answerKey: AnswerKey) {
  const rows = changedRows(answerKey);
  const sent = answerKey.unsaved;
  if (!rows.length) return true;
  const call = server.saveKey({ rows: rows.map(({ key }) => key), correct: rows.map(({ id }) => sent[id]) });
  if (!(await ask(call, { onFailure: () => reload(answerKey) }))) return false;
  answerKey.rows = answerKey.rows.map(row => ({ ...row, answer: sent[row.id] ?? row.answer }));
  dropSavedChoices(answerKey, sent);
  return true;
}
async function add(answerKey: AnswerKey) {
  // `seen` is the number of rows on the screen. Without it, a second tap would look like the first call sent again, and
  // add nothing.
  const call = server.addRow({ test: answerKey.test.key, count: '1', seen: answerKey.rows.length }, unwritten);
  const made = await ask(call, { onFailure: () => reload(answerKey) });
  if (!made) return;
  answerKey.rows = [...answerKey.rows, { id: made.id, key: made.key, answer: null }];
  scrollToEnd();
}
async function remove(answerKey: AnswerKey, row: AnswerKeyRow) {
  if (!(await askSure(`Delete: Q${answerKey.rows.indexOf(row) + 1}`, { danger: true }))) return;
  if (await ask(server.deleteRow({ row: row.key }), { onFailure: () => reload(answerKey) }))
    answerKey.rows = answerKey.rows.filter(one => one !== row);
}

function stateText(answerKey: AnswerKey) {
  if (changedRows(answerKey).length) return 'Not saved yet';
  const unanswered = answerKey.rows.filter(row => !answerOf(answerKey, row)).length;
  return unanswered ? `${unanswered} of ${answerKey.rows.length} without an answer` : 'Saved';
}
function view(answerKey: AnswerKey) {
  const { test, rows, unsaved } = answerKey;
  if (!rows.length) return noRows('worksheet', { text: 'No questions yet', hint: 'Add the first one.' });
  const deleteButton = (row: AnswerKeyRow, index: number) =>
    html`<button class="tool" aria-label="Delete question ${index + 1}" @click=${() => remove(answerKey, row)}>${icon('bin')}</button>`;
  return html`<p class="standing" role="status">${stateText(answerKey)}</p>${copiesNote(test)}
    ${answerRows(rows, {
      optionCount: test.options,
      chosen: row => answerOf(answerKey, row),
      choose: ({ id }, option) => setUnsaved(answerKey, { ...unsaved, [id]: option }),
      ...(canChangeRows(test) ? { tools: deleteButton } : {}),
    })}`;
}
export async function openAnswerKey(test: Test) {
  const rows = await readRows(test);
  if (!rows) return;
  const answerKey = store<AnswerKey>({ test, rows, unsaved: JSON.parse(readDraft(draftOf(test)) || '{}') });
  go({
    title: test.title,
    cssClass: 'answer-key',
    hidesMenu: true,
    actions: () => [
      ...(canChangeRows(test) ? [{ label: 'Add New', run: () => add(answerKey) }] : []),
      { label: 'Save', run: () => save(answerKey) },
    ],
    view: () => view(answerKey),
    async mayLeave() {
      await save(answerKey);
      return true;
    },
  });
  scrollToEnd();
}
