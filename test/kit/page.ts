/** Every piece of the kit on one page: find it here, try it, copy the way it is used. `npm run kit` opens it. */
import '../../client/kit/page.css';
import { html } from 'lit-html';
import { startPage } from '../../client/frame/page.ts';
import { ask } from '../../client/kit/ask.ts';
import { avatar } from '../../client/kit/avatar.ts';
import { store, wait } from '../../client/kit/draw.ts';
import { createForm } from '../../client/kit/form.ts';
import { icon } from '../../client/kit/icons.ts';
import { say } from '../../client/kit/messages.ts';
import { richText } from '../../client/kit/richtext.ts';
import { go, goBack, goHome, type Screen, showConfirm, showMenu, showOverlay } from '../../client/kit/screens.ts';
import { Refused } from '../../client/remote/client.ts';

const state = store({ answer: '', saved: '', calls: 0 });

const form = createForm([
  { name: 'name', label: 'Name', rule: 'O_A_X_1_80' },
  { name: 'amount', label: 'Amount', kind: 'number', rule: 'O_1._X_1_12' },
  { name: 'born', label: 'Born', kind: 'date', rule: 'H_X_X_1_X' },
  { name: 'mail', label: 'E-mail', rule: 'E_X_X_0_X' },
  {
    name: 'subject',
    label: 'Subject',
    kind: 'select',
    rule: '1',
    options: [
      { value: '1', label: 'English' },
      { value: '2', label: 'Science' },
    ],
  },
  {
    name: 'mode',
    label: 'Mode',
    kind: 'choice',
    start: 'cash',
    options: [
      { value: 'cash', label: 'Cash' },
      { value: 'card', label: 'Card' },
    ],
  },
  { name: 'text', label: 'Remark', kind: 'area' },
]);
function save() {
  if (!form.isValid()) return;
  state.saved = JSON.stringify(form.values);
  form.reset();
  say(100);
}
const formScreen: Screen = {
  title: 'Form',
  full: true,
  actions: () => [{ label: 'Save', run: save }],
  leave: () => !form.values.name || showConfirm('Leave without saving ?'),
  view: () => html`<div class="form">${form.fields()}<output>${state.saved}</output></div>`,
};

const rows = Array.from({ length: 200 }, (_, n) => `Row ${n + 1}`);
const listScreen: Screen = {
  title: 'List',
  view: () =>
    html`<ul class="list">${rows.map(
      row => html`<li><button class="row" @click=${() => go(detailScreen(row))}>
      ${avatar(row)}<span class="text"><b>${row}</b><small>Tap to open</small></span><span class="badge">3</span></button></li>`,
    )}</ul>`,
};
const detailScreen = (title: string): Screen => ({
  title,
  view: () => html`<div class="form"><button class="main" @click=${goHome}>Home</button>
    <button class="main" @click=${() => goBack()}>Go back</button></div>`,
});

async function question() {
  state.answer = (await showConfirm()) ? 'yes' : 'no';
}
const options = () =>
  showMenu([
    { label: 'Edit', run: () => go(formScreen) },
    { label: 'Delete', confirm: 'Delete this row ?', run: () => (state.answer = 'deleted') },
    false,
  ]);
function overlay() {
  const close = showOverlay(
    'Overlay',
    () => html`<div class="form"><p>Taps beside this box close it.</p>
      <button class="main" data-first @click=${() => close()}>Done</button></div>`,
  );
}

/** Calls that end in every way, to see what `ask` makes of them. */
const refused = (code: number, freason = '') => Promise.reject(new Refused(code, { freason }));
const calls: [string, () => Promise<unknown>][] = [
  ['Call that goes well', () => ask(wait(400), { done: 101, cover: true })],
  ['Call without the right', () => ask(refused(1001))],
  ['Call with a warning', () => ask(refused(2000, 'Already taken today'))],
  ['Call with an unknown code', () => ask(refused(777))],
];

const text = 'See www.example.org, <b>bold</b>, <script>alert(1)</script> and a < b & c';

startPage({
  frame: 'kit',
  item: 'Kit',
  callbacks: {
    refresh: () => {
      state.calls++;
    },
    broken: () => {
      throw new Error('A callback that throws');
    },
  },
  home: {
    title: 'Kit',
    view: () => html`<div class="form">
      <button class="main" @click=${() => go(formScreen)}>Form</button>
      <button class="main" @click=${() => go(listScreen)}>List</button>
      <button class="main" @click=${question}>Question</button>
      <button class="main" @click=${options}>Options</button>
      <button class="main" @click=${overlay}>Overlay</button>
      ${calls.map(([label, run]) => html`<button class="main" @click=${run}>${label}</button>`)}
      <p>${richText(text)}</p>
      <p>Answer: <output>${state.answer}</output> Refreshed: ${state.calls}</p>
      <p class="nothing">${icon('chat')}<b>Nothing here yet</b>An empty state says what to do.</p>
    </div>`,
  },
});
