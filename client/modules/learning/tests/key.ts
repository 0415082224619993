/**
 * The screen on which staff mark the right options of an answer sheet, its key. Marks are kept on the device until they
 * are saved, and leaving the screen saves them. Only changed rows are sent, because a colleague may be working on
 * others.
 */
import { html } from 'lit-html';
import type { KeyRow, Test } from '../../../../contract/services/tests.ts';
import { ask } from '../../../kit/ask.ts';
import { readDraft, writeDraft } from '../../../kit/drafts.ts';
import { drawn, store } from '../../../kit/draw.ts';
import { icon } from '../../../kit/icons.ts';
import { noRows } from '../../../kit/no-rows.ts';
import { askSure, go } from '../../../kit/screens.ts';
import { unwritten } from '../../../remote/client.ts';
import { isScheduled } from './facts.ts';
import { answerRows } from './rows.ts';
import { server } from './server.ts';

/** The state of the screen. */
interface KeyState {
  test: Test;
  rows: readonly KeyRow[];
  /** The marked options that are not saved yet, by the `id` of their row. */
  marked: Readonly<Record<string, number>>;
}
const draftOf = ({ id }: Test) => `test key ${id}`;
function setMarked(key: KeyState, marked: KeyState['marked']) {
  key.marked = marked;
  writeDraft(draftOf(key.test), Object.keys(marked).length ? JSON.stringify(marked) : '');
}
const changedRows = ({ rows, marked }: KeyState) => rows.filter(({ id }) => id in marked);
const answerOf = ({ marked }: KeyState, { id, answer }: KeyRow) => marked[id] ?? answer;

const readRows = async (test: Test) => (await ask(server.key({ test: test.key }), { cover: true }))?.rows;
/**
 * Loads the rows again, and drops the marks that turn out to be saved already. If these were sent again later, they
 * could undo a colleague's correction.
 */
async function reload(key: KeyState) {
  const rows = await readRows(key.test);
  if (!rows) return;
  key.rows = rows;
  const stored = new Map(rows.map(({ id, answer }) => [String(id), answer]));
  setMarked(key, Object.fromEntries(Object.entries(key.marked).filter(([id, option]) => stored.get(id) !== option)));
}
const scrollToEnd = () => {
  void drawn().then(() => {
    const body = document.querySelector('.answer-key > .body');
    body?.scrollTo(0, body.scrollHeight);
  });
};

async function save(key: KeyState) {
  const rows = changedRows(key);
  const sent = key.marked;
  if (!rows.length) return true;
  const call = server.saveKey({ rows: rows.map(({ key }) => key), correct: rows.map(({ id }) => sent[id]) });
  if (!(await ask(call, { failed: () => reload(key) }))) return false;
  key.rows = key.rows.map(row => ({ ...row, answer: sent[row.id] ?? row.answer }));
  setMarked(key, Object.fromEntries(Object.entries(key.marked).filter(([id, option]) => sent[id] !== option)));
  return true;
}
async function add(key: KeyState) {
  const call = server.addRows({ test: key.test.key, count: '1', seen: key.rows.length }, unwritten);
  const made = await ask(call, { failed: () => reload(key) });
  if (!made) return;
  key.rows = [...key.rows, { id: made.id, key: made.key, answer: null }];
  scrollToEnd();
}
async function remove(key: KeyState, row: KeyRow) {
  if (!(await askSure(`Delete: Q${key.rows.indexOf(row) + 1}`, { danger: true }))) return;
  if (await ask(server.deleteRow({ row: row.key }), { failed: () => reload(key) }))
    key.rows = key.rows.filter(one => one !== row);
}

function stateText(key: KeyState) {
  if (changedRows(key).length) return 'Not saved yet';
  const unanswered = key.rows.filter(row => !answerOf(key, row)).length;
  return unanswered ? `${unanswered} of ${key.rows.length} without an answer` : 'Saved';
}
function view(key: KeyState) {
  const { test, rows, marked } = key;
  if (!rows.length) return noRows('worksheet', { text: 'No questions yet', hint: 'Add the first one.' });
  const deleteButton = (row: KeyRow, index: number) =>
    html`<button class="tool" aria-label="Delete question ${index + 1}" @click=${() => remove(key, row)}>${icon('bin')}</button>`;
  return html`<p class="standing" role="status">${stateText(key)}</p>
    ${answerRows(rows, {
      options: test.options,
      chosen: row => answerOf(key, row),
      choose: ({ id }, option) => setMarked(key, { ...marked, [id]: option }),
      ...(isScheduled(test) ? {} : { tools: deleteButton }),
    })}`;
}
export async function openKey(test: Test) {
  const rows = await readRows(test);
  if (!rows) return;
  const key = store<KeyState>({ test, rows, marked: JSON.parse(readDraft(draftOf(test)) || '{}') });
  go({
    title: test.title,
    look: 'answer-key',
    full: true,
    actions: () => [
      ...(isScheduled(test) ? [] : [{ label: 'Add New', run: () => add(key) }]),
      { label: 'Save', run: () => save(key) },
    ],
    view: () => view(key),
    async mayLeave() {
      await save(key);
      return true;
    },
  });
  scrollToEnd();
}
