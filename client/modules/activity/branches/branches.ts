/** The branches of the institute: add, rename, switch on and off. */
import './branches.css';
import { html } from 'lit-html';
import { branchService } from '../../../../contract/services/branches.ts';
import { serviceOf } from '../../../frame/server.ts';
import { ask } from '../../../kit/ask.ts';
import { drawn, store } from '../../../kit/draw.ts';
import { icon } from '../../../kit/icons.ts';
import { say } from '../../../kit/messages.ts';
import { checkRule } from '../../../kit/rules.ts';
import { go, type Screen, showConfirm } from '../../../kit/screens.ts';

const server = serviceOf(branchService);
const rule = 'O_X_X_1_100';

interface Branch {
  id: string;
  name: string;
  active: string;
  /** The new name while it is typed. */
  typed?: string;
}
const state = store({ branches: [] as Branch[], added: '' });
const change = (branch: Branch, values: Partial<Branch>) => {
  state.branches = state.branches.map(one => (one.id === branch.id ? { ...one, ...values } : one));
};
const isRight = (name: string) => {
  const problem = checkRule(name, rule);
  if (problem) say(problem);
  return !problem;
};

async function rename(branch: Branch) {
  const name = branch.typed!;
  if (!isRight(name)) return;
  const saved = await ask(server.updBranch({ name, id: branch.id }), { cover: true, done: 101 });
  if (saved) change(branch, { name, typed: undefined });
}
async function switchActive(branch: Branch) {
  if (!(await showConfirm())) return;
  const active = branch.active === 'N' ? 'Y' : 'N';
  const saved = await ask(server.updBranchStat({ id: branch.id, active }), { cover: true, done: 101 });
  if (saved) change(branch, { active });
}
async function add() {
  const name = state.added;
  if (!isRight(name)) return;
  const saved = await ask(server.addBranch({ name }), { cover: true, done: 'Added Successfully' });
  if (!saved) return;
  state.branches = [...state.branches, { id: String(saved.lastInsertId), name, active: 'Y' }];
  // The next name may have been begun meanwhile.
  if (state.added === name) state.added = '';
}
async function edit(branch: Branch) {
  change(branch, { typed: branch.name });
  await drawn();
  document.getElementById(`branch-${branch.id}`)?.focus();
}

const value = (event: Event) => (event.target as HTMLInputElement).value;
/** Enter saves, as the button does. */
const onEnter = (run: () => unknown) => (event: KeyboardEvent) => event.key === 'Enter' && run();

const branchRow = (branch: Branch) => html`
  <li class="row">${
    branch.typed === undefined
      ? html`<span class="text"><b>${branch.name}</b></span>
        <button class="tool" aria-label="Rename ${branch.name}" @click=${() => edit(branch)}>${icon('edit')}</button>`
      : html`<input class="input" id="branch-${branch.id}" aria-label="Branch Name" placeholder="Branch Name" .value=${branch.typed}
          @input=${(event: Event) => change(branch, { typed: value(event) })} @keydown=${onEnter(() => rename(branch))}>
        <button class="tool" aria-label="Save" @click=${() => rename(branch)}>${icon('check')}</button>`
  }
    <button class="chip" aria-pressed=${branch.active !== 'N'} @click=${() => switchActive(branch)}>${
      branch.active === 'N' ? 'Inactive' : 'Active'
    }</button>
  </li>`;

const branches: Screen = {
  title: 'Branch',
  look: 'branches',
  full: true,
  view: () => html`
    <div class="scroll"><ul class="list" aria-label="Branches">${state.branches.map(branchRow)}</ul></div>
    <div class="add-line">
      <input class="input" aria-label="Add Branch" placeholder="Add Branch" .value=${state.added} @keydown=${onEnter(add)}
        @input=${(event: Event) => {
          state.added = value(event);
        }}>
      <button class="tool" aria-label="Add" @click=${add}>${icon('plus')}</button>
    </div>`,
};

export async function showBranches() {
  const reply = await ask(server.getBranchLst(), { cover: true });
  if (!reply) return;
  state.branches = reply.schRes;
  go(branches);
}
