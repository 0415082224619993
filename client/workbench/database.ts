/** Runs any SQL on this page's local database, and shows the table in which the app registers its files. */
import { html } from 'lit-html';
import { fileCopies } from '../../contract/tables.ts';
import type { Outcome } from '../device/database.ts';
import { sql } from '../kit/cache.ts';
import { store } from '../kit/draw.ts';
import { createForm } from '../kit/form.ts';
import { say } from '../kit/messages.ts';
import { recordTable } from '../kit/record-table.ts';
import { askSure, go } from '../kit/screens.ts';

const { name: filesTable } = fileCopies;
const form = createForm([
  { name: 'statement', label: 'Statement', kind: 'area', initialValue: 'SELECT name FROM sqlite_master' },
]);
const state = store({ answer: undefined as Outcome | undefined });

/** Runs a statement, which also appears in the form. Without an argument it is the one that was typed there. */
async function run(statement = form.values.statement) {
  form.fill({ statement });
  try {
    [state.answer] = await sql([{ sql: statement }]);
  } catch (error) {
    say(`SQL ERROR: ${(error as Error).message}`);
  }
}
async function runAfterQuestion(label: string, statement: string) {
  if (await askSure(`${label}: ${filesTable}`, { danger: true })) await run(statement);
}

/**
 * "3 rows" for what a SELECT has found, and "1 row" after an INSERT. The database doesn't count the rows that other
 * statements change, so these always have "0 rows".
 */
function rowCountText({ rows, count }: Outcome) {
  const number = rows.length || count;
  return `${number} ${number === 1 ? 'row' : 'rows'}`;
}
const answerView = (answer: Outcome) => {
  const columns = Object.keys(answer.rows[0] ?? {});
  return html`<p class="line" role="status">${rowCountText(answer)}</p>
    ${columns.length ? recordTable(answer.rows, Object.fromEntries(columns.map(name => [name, row => row[name]]))) : ''}`;
};

export const showDatabase = () =>
  go({
    title: 'Local database',
    cssClass: 'workbench',
    view: () => html`
      <div class="form">${form.fields()}
        <button class="main" @click=${() => run()}>Run</button>
      </div>
      <div class="line" role="group" aria-label="Register of files">
        <button class="chip" @click=${() => run(`SELECT * FROM ${filesTable} ORDER BY id DESC`)}>Files, newest first</button>
        <button class="chip" @click=${() => runAfterQuestion('Empty', `DELETE FROM ${filesTable} WHERE id > 0`)}>Empty</button>
        <button class="chip" @click=${() => runAfterQuestion('Drop', `DROP TABLE IF EXISTS ${filesTable}`)}>Drop</button>
      </div>
      ${state.answer ? answerView(state.answer) : ''}`,
  });
