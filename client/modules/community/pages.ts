/** All pages of an account: the list, and for those who run them the forms and options. */
import { html } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { account, name } from '../../frame/session.ts';
import { ask } from '../../kit/ask.ts';
import { hueOf } from '../../kit/avatar.ts';
import { store } from '../../kit/draw.ts';
import { createForm } from '../../kit/form.ts';
import { icon } from '../../kit/icons.ts';
import { go, goBack, type Screen, showMenu } from '../../kit/screens.ts';
import { openPage } from './page.ts';
import { community, type Page, state } from './records.ts';
import { isListed, mayChange, standing } from './standing.ts';

const view = store({ filter: '' });
const form = createForm([
  { name: 'name', label: 'Name of your Page', rule: 'O_X_X_3_100' },
  {
    name: 'reach',
    label: 'Applicable For',
    kind: 'choice',
    start: 'N',
    options: [
      { value: 'N', label: 'This Branch' },
      { value: 'Y', label: 'All Branches' },
    ],
  },
]);

const change = (page: Page, fields: Partial<Page>) => {
  state.pages = state.pages.map(one => (one.id === page.id ? { ...one, ...fields } : one));
};

/** The form's values as they travel and as a page has them. */
function typed() {
  const everywhere = form.values.reach === 'Y';
  const kind = everywhere ? 'O' : 'A';
  const owner = everywhere ? account.oid : account.bid;
  const audience = everywhere ? account.oid : '0';
  return { name: form.values.name.trim(), kind, owner, audience };
}
async function add() {
  if (!form.isValid()) return;
  const fields = typed();
  const call = community.addGroup({ ...fields, text: '', audience: [fields.audience], replies: 'Y' });
  const reply = await ask(call, { cover: true });
  if (!reply) return;
  const made = {
    id: reply.lastInsertId,
    key: reply.xl,
    time: reply.dt,
    authorId: account.ovid,
    author: name,
    text: '',
  };
  // A push message may have brought it already.
  const others = state.pages.filter(page => page.id !== made.id);
  state.pages = [...others, { ...fields, ...made, state: 'A', ownerType: `${account.otype}@N` }];
  await goBack(true);
}
const save = (page: Page) => async () => {
  if (!form.isValid()) return;
  const fields = typed();
  const { key, state, text } = page;
  const call = community.editGroup({ ...fields, text, audience: [fields.audience], replies: 'Y', page: key, state });
  if (!(await ask(call, { cover: true }))) return;
  change(page, fields);
  await goBack(true);
};
const formScreen = (title: string, button: string, run: () => unknown): Screen => ({
  title,
  full: true,
  view: () =>
    html`<form class="form" @submit=${(event: Event) => {
      event.preventDefault();
      void run();
    }}>${form.fields()}<button class="main">${button}</button></form>`,
});
function openForm(page?: Page) {
  form.reset();
  if (page) form.fill({ name: page.name, reach: page.kind === 'O' ? 'Y' : 'N' });
  go(page ? formScreen('Edit Page', 'Save', save(page)) : formScreen('Add Page', 'Submit', add));
}

/** "S" withdraws a page, "R" publishes it again, "D" deletes it. */
const stop = (page: Page, action: 'S' | 'R' | 'D') => async () => {
  const call = community.stopGroup({ page: page.key, action, type: page.ownerType.split('@')[0] });
  if (!(await ask(call, { cover: true }))) return;
  if (action === 'D') state.pages = state.pages.filter(one => one.id !== page.id);
  else change(page, { state: action === 'R' ? 'A' : 'B' });
};
const options = (page: Page) => () =>
  showMenu([
    page.state === 'A' ? { label: 'Withdraw', run: stop(page, 'S') } : { label: 'Publish', run: stop(page, 'R') },
    { label: 'Edit', run: () => openForm(page) },
    { label: 'Delete', danger: true, confirm: 'Are you sure ?', run: stop(page, 'D') },
  ]);

export const pageRow = (page: Page, options = false) => html`
  <button class="row ${page.state === 'A' ? '' : 'withdrawn'}" @click=${() => openPage(page)}>
    <span class="avatar tone" style=${hueOf(page.name)} aria-hidden="true">${[...page.name][0]?.toUpperCase()}</span>
    <span class="text"><b>${page.name}</b><small>${
      page.state !== 'A' ? 'Withdrawn' : page.kind === 'O' ? 'All branches' : account.bname
    }</small></span>
    ${options ? '' : icon('next')}</button>`;

const matches = (page: Page) => isListed(page) && page.name.toLowerCase().includes(view.filter.trim().toLowerCase());

const list = () => {
  const pages = state.pages.filter(matches);
  if (!pages.length)
    return html`<div class="nothing">${icon('people')}<b>${view.filter ? 'No records found' : 'No pages yet'}</b></div>`;
  return html`<ul class="list">${repeat(
    pages,
    page => page.id,
    page =>
      html`<li>${pageRow(page, mayChange(page))}${
        mayChange(page)
          ? html`<button class="dots" aria-label="Options of ${page.name}" @click=${options(page)}>${icon('more')}</button>`
          : ''
      }</li>`,
  )}</ul>`;
};

export function openPages() {
  view.filter = '';
  go({
    title: 'Pages',
    look: 'pages',
    actions: () => (standing.manages ? [{ label: 'Add Page', run: () => openForm() }] : []),
    view: () => html`
      <div class="filter">${icon('search')}<input type="search" aria-label="Search pages" placeholder="Search pages"
        .value=${view.filter} @input=${(event: Event) => {
          view.filter = (event.target as HTMLInputElement).value;
        }}></div>
      <div class="scroll">${list()}</div>`,
  });
}
