/** Taking courses over from the head branch, and linking the subjects of new classes to the branch's own. */
import { html, type TemplateResult } from 'lit-html';
import { live } from 'lit-html/directives/live.js';
import { importService } from '../../../../contract/services/imports.ts';
import { serviceOf } from '../../../frame/server.ts';
import { ask, askNewest } from '../../../kit/ask.ts';
import { store } from '../../../kit/draw.ts';
import { icon } from '../../../kit/icons.ts';
import { say, texts } from '../../../kit/messages.ts';
import { noRows } from '../../../kit/no-rows.ts';
import { go, leaveUnsaved, type Screen } from '../../../kit/screens.ts';
import { optionsOf, select } from '../../../kit/select.ts';
import { ticked } from '../../../kit/typed.ts';
import type { CallOptions } from '../../../remote/remote.ts';
import { moduleTexts } from '../texts.ts';
import { loadSubjects } from './subjects.ts';

const server = serviceOf(importService);

interface Class {
  name: string;
  key: string;
  /** The same class in this branch. */
  own?: string;
}
interface Row {
  id: string;
  name: string;
  key: string;
  taken?: boolean | null;
}
/** One of the three pages: a class is picked, its subjects are chosen, and those that were sent leave the list. */
interface Page<Found> {
  title: string;
  classes(): Promise<{ classes: readonly Class[] }>;
  read(of: Class, options: CallOptions): Promise<Found>;
  rows(found: Found): readonly Row[];
  view(rows: readonly Row[], found: Found): TemplateResult;
  send(chosen: readonly Row[], of: Class): Promise<unknown>;
  done: string;
}
/** What was ticked, or chosen as the target, by the key of its row. */
const state = store({
  classes: [] as readonly Class[],
  of: undefined as Class | undefined,
  found: undefined as unknown,
  rows: [] as readonly Row[],
  chosen: {} as Record<string, string>,
});
const choose = (key: string, value: string) => {
  state.chosen = { ...state.chosen, [key]: value };
};

const chosenRows = () => state.rows.filter(({ key }) => state.chosen[key]);

function createPage<Found>({ title, classes, read, rows, view, send, done }: Page<Found>) {
  async function pick(chosen: string) {
    const of = state.classes.find(({ key }) => key === chosen);
    Object.assign(state, { of, found: undefined, rows: [], chosen: {} });
    const found = of && (await askNewest('import', options => read(of, options)));
    if (found && of === state.of) Object.assign(state, { found, rows: rows(found) });
  }
  async function save() {
    const chosen = chosenRows();
    if (!chosen.length) return say('Please select at least one Subject');
    if (!(await ask(send(chosen, state.of!), { cover: true, done }))) return;
    state.rows = state.rows.filter(row => !chosen.includes(row));
    void loadSubjects();
  }
  const screen: Screen = {
    title,
    look: 'import',
    actions: () => [{ label: 'Save', run: save }],
    mayLeave: () => leaveUnsaved(() => chosenRows().length > 0),
    view: () => html`<div class="form"><div class="field"><label for="import-class">Select Class</label>
        ${select({
          id: 'import-class',
          options: optionsOf(state.classes, 'key'),
          chosen: state.of?.key,
          choose: pick,
          empty: 'Select Class',
        })}</div></div>
      ${
        !state.classes.length
          ? noRows('book', { text: 'Nothing to do here', hint: 'No class has subjects that are left for this.' })
          : state.found
            ? state.rows.length
              ? view(state.rows, state.found as Found)
              : noRows('check', { text: 'All done for this class' })
            : ''
      }`,
  };
  return async () => {
    const reply = await ask(classes(), { cover: true });
    if (!reply) return;
    Object.assign(state, { classes: reply.classes, of: undefined, found: undefined, rows: [], chosen: {} });
    go(screen);
  };
}

/** Ticks, and one for all. */
function ticks(rows: readonly Row[]) {
  const all = rows.every(({ key }) => state.chosen[key]);
  const tick = (name: string, on: boolean, change: (on: boolean) => unknown, note = '') =>
    html`<li><label class="row"><span class="text"><b>${name}</b>${note ? html`<small>${note}</small>` : ''}</span>
      <input type="checkbox" .checked=${live(on)} @change=${(event: Event) => change(ticked(event))}></label></li>`;
  return html`<ul class="list ticks" aria-label="Subjects">
    ${rows.map(({ key, name, taken }) =>
      tick(name, !!state.chosen[key], on => choose(key, on ? 'Y' : ''), taken ? 'Imported before' : ''),
    )}
    ${tick('All', all, on => {
      state.chosen = Object.fromEntries(rows.map(({ key }) => [key, on ? 'Y' : '']));
    })}</ul>`;
}
const keysOf = (rows: readonly Row[]) => rows.map(({ key }) => key);

const importSubjects = createPage({
  title: 'Import Subjects & Authors',
  classes: () => server.headClasses(),
  read: ({ key }, options) => server.headSubjects({ class: key }, options),
  rows: ({ subjects }) => subjects.filter(({ taken }) => !taken),
  view: ticks,
  send: chosen => server.takeSubjects({ subjects: keysOf(chosen) }),
  done: texts.updated,
});
const importContent = createPage({
  title: 'Import Content',
  classes: () => server.headContentClasses(),
  read: ({ key }, options) => server.headContents({ class: key }, options),
  rows: ({ subjects }) => subjects,
  view: ticks,
  send: (chosen, of) => server.takeContents({ subjects: keysOf(chosen), own: of.own }),
  done: moduleTexts.imported,
});
const linkSubjects = createPage({
  title: 'Link Subjects',
  classes: () => server.unlinkedClasses(),
  read: ({ key }, options) => server.unlinkedSubjects({ class: key }, options),
  rows: ({ subjects }) => subjects,
  view: (rows, { courses }) =>
    html`<table class="pairs"><thead><tr><th scope="col">From</th><th scope="col">To</th></tr></thead><tbody>${rows.map(
      ({ key, name }) =>
        html`<tr><td><label for="link-${key}">${name}</label></td><td>${select({
          id: `link-${key}`,
          options: optionsOf(courses, 'key'),
          chosen: state.chosen[key],
          choose: target => choose(key, target),
          empty: 'Select',
        })}</td></tr>`,
    )}</tbody></table>`,
  send: (chosen, of) =>
    server.linkSubjects({
      subjects: keysOf(chosen),
      targets: chosen.map(({ key }) => state.chosen[key]),
      class: of.key,
    }),
  done: texts.updated,
});
async function sync(call: Promise<unknown>, done: string) {
  if (await ask(call, { cover: true, done })) void loadSubjects();
}

const steps: [label: string, about: string, run: () => unknown][] = [
  ['Import Subjects & Authors', 'From the head branch, class by class', importSubjects],
  ['Sync Authors', 'Who writes there and works here too', () => sync(server.syncAuthors(), texts.updated)],
  ['Link Subject', 'Subjects of new classes to those that you have', linkSubjects],
  ['Import Content', 'Chapters with all that they hold', importContent],
  ['Sync Content', 'What is new there; your own changes stay', () => sync(server.syncContents(), moduleTexts.synced)],
];
const menu: Screen = {
  title: 'Import',
  view: () =>
    html`<ul class="list">${steps.map(
      ([label, about, run]) => html`<li><button class="row" @click=${run}>
        <span class="text"><b>${label}</b><small>${about}</small></span>${icon('next')}</button></li>`,
    )}</ul>`,
};
export const showImport = () => go(menu);
