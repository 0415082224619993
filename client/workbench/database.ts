/** What this page's database answers to a statement, and what the register of files holds. */
import { html } from 'lit-html';
import { copies } from '../../contract/tables.ts';
import type { Outcome } from '../device/database.ts';
import { sql } from '../kit/cache.ts';
import { store } from '../kit/draw.ts';
import { createForm } from '../kit/form.ts';
import { say } from '../kit/messages.ts';
import { recordTable } from '../kit/record-table.ts';
import { askSure, go } from '../kit/screens.ts';

const { name: register } = copies;
const form = createForm([
  { name: 'statement', label: 'Statement', kind: 'area', start: 'SELECT name FROM sqlite_master' },
]);
const state = store({ answer: undefined as Outcome | undefined });

async function run({ statement } = form.values) {
  form.fill({ statement });
  try {
    [state.answer] = await sql([{ sql: statement }]);
  } catch (error) {
    say(`SQL ERROR: ${(error as Error).message}`);
  }
}
const runSure = async (label: string, statement: string) =>
  (await askSure(`${label}: ${register}`, { danger: true })) && run({ statement });

const counted = ({ rows, count }: Outcome) =>
  `${rows.length || count} ${(rows.length || count) === 1 ? 'row' : 'rows'}`;
const answerOf = (answer: Outcome) => {
  const columns = Object.keys(answer.rows[0] ?? {});
  return html`<p class="line" role="status">${counted(answer)}</p>
    ${columns.length ? recordTable(answer.rows, Object.fromEntries(columns.map(name => [name, row => row[name]]))) : ''}`;
};

export const showDatabase = () =>
  go({
    title: 'Local database',
    look: 'workbench',
    view: () => html`
      <div class="form">${form.fields()}
        <button class="main" @click=${() => run()}>Run</button>
      </div>
      <div class="line" role="group" aria-label="Register of files">
        <button class="chip" @click=${() => run({ statement: `SELECT * FROM ${register} ORDER BY id DESC` })}>Files, newest first</button>
        <button class="chip" @click=${() => runSure('Empty', `DELETE FROM ${register} WHERE id > 0`)}>Empty</button>
        <button class="chip" @click=${() => runSure('Drop', `DROP TABLE IF EXISTS ${register}`)}>Drop</button>
      </div>
      ${state.answer ? answerOf(state.answer) : ''}`,
  });
