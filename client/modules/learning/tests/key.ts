/**
 * The key of an answer sheet. What is marked stays on the device until it is saved, and leaving saves it. Only rows that
 * were changed are sent: a colleague may be at others.
 */
import { html } from 'lit-html';
import type { KeyRow, Test } from '../../../../contract/services/tests.ts';
import { ask } from '../../../kit/ask.ts';
import { readDraft, writeDraft } from '../../../kit/drafts.ts';
import { drawn, store } from '../../../kit/draw.ts';
import { icon } from '../../../kit/icons.ts';
import { noRows } from '../../../kit/no-rows.ts';
import { askSure, go, type Screen } from '../../../kit/screens.ts';
import { unwritten } from '../../../remote/client.ts';
import { isScheduled } from './facts.ts';
import { answerRows } from './rows.ts';
import { server } from './server.ts';

const state = store({
  test: {} as Test,
  rows: [] as readonly KeyRow[],
  /** Options that are not saved yet, by the plain id of their row. */
  marked: {} as Readonly<Record<string, number>>,
});
const draft = ({ id } = state.test) => `test key ${id}`;
function mark(marked: typeof state.marked) {
  state.marked = marked;
  writeDraft(draft(), Object.keys(marked).length ? JSON.stringify(marked) : '');
}
const changed = () => state.rows.filter(({ id }) => id in state.marked);

async function load(test = state.test) {
  const reply = await ask(server.key({ test: test.key }), { cover: true });
  if (reply) Object.assign(state, { test, rows: reply.rows, marked: JSON.parse(readDraft(draft(test)) || '{}') });
  return !!reply;
}
export async function openKey(test: Test) {
  if (!(await load(test))) return;
  go(screen);
  showEnd();
}
const showEnd = () =>
  void drawn().then(() => {
    const body = document.querySelector('.answer-key > .body');
    body?.scrollTo(0, body.scrollHeight);
  });

async function save() {
  const [rows, sent] = [changed(), state.marked];
  if (!rows.length) return true;
  const call = server.saveKey({ rows: rows.map(({ key }) => key), correct: rows.map(({ id }) => sent[id]) });
  if (!(await ask(call, { failed: () => load() }))) return false;
  state.rows = state.rows.map(row => ({ ...row, answer: sent[row.id] ?? row.answer }));
  mark(Object.fromEntries(Object.entries(state.marked).filter(([id, option]) => sent[id] !== option)));
  return true;
}
async function add() {
  const made = await ask(server.addRows({ test: state.test.key, count: '1' }, unwritten));
  if (!made) return;
  state.rows = [...state.rows, { id: made.id, key: made.key, answer: null }];
  showEnd();
}
async function remove(row: KeyRow) {
  if (!(await askSure(`Delete: Q${state.rows.indexOf(row) + 1}`, true))) return;
  if (await ask(server.deleteRow({ row: row.key }), { failed: () => load() }))
    state.rows = state.rows.filter(one => one !== row);
}

const chosen = ({ id, answer }: KeyRow) => state.marked[id] ?? answer;
const screen: Screen = {
  title: () => state.test.title,
  look: 'answer-key',
  full: true,
  actions: () => [...(isScheduled(state.test) ? [] : [{ label: 'Add New', run: add }]), { label: 'Save', run: save }],
  view() {
    const open = state.rows.filter(row => !chosen(row)).length;
    if (!state.rows.length) return noRows('worksheet', true, { text: 'No questions yet', hint: 'Add the first one.' });
    return html`<p class="standing" role="status">${
      changed().length ? 'Not saved yet' : open ? `${open} of ${state.rows.length} without an answer` : 'Saved'
    }</p>
      ${answerRows(state.rows, {
        options: state.test.options,
        chosen,
        choose: ({ id }, option) => mark({ ...state.marked, [id]: option }),
        ...(isScheduled(state.test)
          ? {}
          : {
              tools: (row, at) =>
                html`<button class="tool" aria-label="Delete question ${at + 1}" @click=${() => remove(row)}>${icon('bin')}</button>`,
            }),
      })}`;
  },
  async leave() {
    await save();
    return true;
  },
};
