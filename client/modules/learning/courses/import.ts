/**
 * The screens with which a branch copies learning subjects from the head branch, and links the subjects of new classes
 * to the learning subjects that teach them.
 */
import { html, type TemplateResult } from 'lit-html';
import { live } from 'lit-html/directives/live.js';
import { importService } from '../../../../contract/services/imports.ts';
import { serviceOf } from '../../../frame/server.ts';
import { ask, askNewest } from '../../../kit/ask.ts';
import { store } from '../../../kit/draw.ts';
import { icon } from '../../../kit/icons.ts';
import { say, texts } from '../../../kit/messages.ts';
import { noRows } from '../../../kit/no-rows.ts';
import { go, type Screen } from '../../../kit/screens.ts';
import { optionsOf, select } from '../../../kit/select.ts';
import { ticked } from '../../../kit/typed.ts';
import type { Call } from '../../../remote/client.ts';
import type { CallOptions } from '../../../remote/remote.ts';
import { moduleTexts } from '../texts.ts';
import { loadSubjects } from './subjects.ts';

const server = serviceOf(importService);

interface Class {
  name: string;
  key: string;
  /** "Import Content" lists the head branch's classes. This is the key of the same class in this branch. */
  ownClass?: string;
}
/** On "Link Subjects" a subject of a class's timetable, on the other pages a learning subject of the head branch. */
interface Subject {
  name: string;
  key: string;
  /** Whether the class has this branch's copy of the subject. On "Import Content": whether the content was copied. */
  taken?: boolean | null;
}
/**
 * "Import Subjects & Authors", "Import Content" and "Link Subjects" work alike: the person picks a class, chooses some
 * of its subjects and saves, and the saved subjects leave the list. This interface has the differences between the
 * three pages.
 */
interface Page<Reply> {
  title: string;
  readClasses(): Call<{ classes: readonly Class[] }>;
  readSubjects(schoolClass: Class, options: CallOptions): Call<Reply>;
  /** The subjects that are left to choose from. */
  subjectsIn(reply: Reply): readonly Subject[];
  view(subjects: readonly Subject[], reply: Reply): TemplateResult;
  send(chosen: readonly Subject[], schoolClass: Class): Call<unknown>;
  /** The message after a save. */
  successText: string;
}
const state = store({
  classes: [] as readonly Class[],
  schoolClass: undefined as Class | undefined,
  /** The server's reply about the picked class. Undefined until it has come. */
  reply: undefined as unknown,
  subjects: [] as readonly Subject[],
  /**
   * The choice for each subject's key: "ticked", or on "Link Subjects" the key of the learning subject that teaches it.
   */
  choices: {} as Record<string, string>,
});
const choose = (key: string, value: string) => {
  state.choices = { ...state.choices, [key]: value };
};

const chosenSubjects = () => state.subjects.filter(({ key }) => state.choices[key]);

/** Returns the function that opens a page. */
function pageOpener<Reply>({ title, readClasses, readSubjects, subjectsIn, view, send, successText }: Page<Reply>) {
  async function pickClass(picked: string) {
    const schoolClass = state.classes.find(({ key }) => key === picked);
    Object.assign(state, { schoolClass, reply: undefined, subjects: [], choices: {} });
    if (!schoolClass) return;
    const reply = await askNewest('import', options => readSubjects(schoolClass, options));
    // The person may have picked another class in the meantime.
    if (reply && schoolClass === state.schoolClass) Object.assign(state, { reply, subjects: subjectsIn(reply) });
  }
  async function save() {
    const chosen = chosenSubjects();
    if (!chosen.length) return say('Please select at least one Subject');
    if (!(await ask(send(chosen, state.schoolClass!), { coversPage: true, successText }))) return;
    state.subjects = state.subjects.filter(subject => !chosen.includes(subject));
    void loadSubjects();
  }
  function subjectsView() {
    if (!state.classes.length) {
      return noRows('book', { text: 'Nothing to do here', hint: 'No class has subjects that are left for this.' });
    }
    if (!state.reply) return '';
    return state.subjects.length
      ? view(state.subjects, state.reply as Reply)
      : noRows('check', { text: 'All done for this class' });
  }
  const screen: Screen = {
    title,
    cssClass: 'import',
    actions: () => [{ label: 'Save', run: save }],
    hasUnsaved: () => chosenSubjects().length > 0,
    view: () => html`<div class="form"><div class="field"><label for="import-class">Select Class</label>
        ${select({
          id: 'import-class',
          options: optionsOf(state.classes, 'key'),
          chosen: state.schoolClass?.key,
          choose: pickClass,
          emptyLabel: 'Select Class',
        })}</div></div>
      ${subjectsView()}`,
  };
  return async () => {
    const reply = await ask(readClasses(), { coversPage: true });
    if (!reply) return;
    const { classes } = reply;
    Object.assign(state, { classes, schoolClass: undefined, reply: undefined, subjects: [], choices: {} });
    go(screen);
  };
}

const tickBox = (name: string, isTicked: boolean, change: (isTicked: boolean) => unknown, note = '') =>
  html`<li><label class="row"><span class="text"><b>${name}</b>${note ? html`<small>${note}</small>` : ''}</span>
    <input type="checkbox" .checked=${live(isTicked)} @change=${(event: Event) => change(ticked(event))}></label></li>`;
/** A box for each subject, and one that ticks them all. */
function tickBoxes(subjects: readonly Subject[]) {
  const areAllTicked = subjects.every(({ key }) => state.choices[key]);
  function tickAll(isTicked: boolean) {
    state.choices = Object.fromEntries(subjects.map(({ key }) => [key, isTicked ? 'ticked' : '']));
  }
  return html`<ul class="list ticks" aria-label="Subjects">
    ${subjects.map(({ key, name, taken }) =>
      tickBox(
        name,
        !!state.choices[key],
        isTicked => choose(key, isTicked ? 'ticked' : ''),
        taken ? 'Imported before' : '',
      ),
    )}
    ${tickBox('All', areAllTicked, tickAll)}</ul>`;
}
const keysOf = (subjects: readonly Subject[]) => subjects.map(({ key }) => key);

const openSubjectImport = pageOpener({
  title: 'Import Subjects & Authors',
  readClasses: () => server.headClasses(),
  readSubjects: ({ key }, options) => server.headSubjects({ schoolClass: key }, options),
  subjectsIn: ({ subjects }) => subjects.filter(({ taken }) => !taken),
  view: tickBoxes,
  send: (chosen, { key }) => server.takeSubjects({ subjects: keysOf(chosen), schoolClass: key }),
  successText: texts.updated,
});
const openContentImport = pageOpener({
  title: 'Import Content',
  readClasses: () => server.headContentClasses(),
  readSubjects: ({ key }, options) => server.headContents({ schoolClass: key }, options),
  subjectsIn: ({ subjects }) => subjects,
  view: tickBoxes,
  send: (chosen, { ownClass }) => server.takeContents({ subjects: keysOf(chosen), ownClass }),
  successText: moduleTexts.imported,
});
/** A row for each subject, with the choice of the learning subject that teaches it. */
function linkTable(subjects: readonly Subject[], learningSubjects: readonly { name: string; key: string }[]) {
  const row = ({ key, name }: Subject) => {
    const choice = select({
      id: `link-${key}`,
      options: optionsOf(learningSubjects, 'key'),
      chosen: state.choices[key],
      choose: learningSubject => choose(key, learningSubject),
      emptyLabel: 'Select',
    });
    return html`<tr><td><label for="link-${key}">${name}</label></td><td>${choice}</td></tr>`;
  };
  return html`<table class="pairs"><thead><tr><th scope="col">From</th><th scope="col">To</th></tr></thead>
    <tbody>${subjects.map(row)}</tbody></table>`;
}
const openSubjectLinks = pageOpener({
  title: 'Link Subjects',
  readClasses: () => server.unlinkedClasses(),
  readSubjects: ({ key }, options) => server.unlinkedSubjects({ schoolClass: key }, options),
  subjectsIn: ({ subjects }) => subjects,
  view: (subjects, { learningSubjects }) => linkTable(subjects, learningSubjects),
  send: (chosen, schoolClass) =>
    server.linkSubjects({
      subjects: keysOf(chosen),
      learningSubjects: chosen.map(({ key }) => state.choices[key]),
      schoolClass: schoolClass.key,
    }),
  successText: texts.updated,
});
/** Waits for a call that copies what is new at the head branch, and then shows the message `successText`. */
async function sync(call: Call<unknown>, successText: string) {
  if (await ask(call, { coversPage: true, successText })) void loadSubjects();
}

const steps: [label: string, about: string, run: () => unknown][] = [
  ['Import Subjects & Authors', 'From the head branch, class by class', openSubjectImport],
  ['Sync Authors', 'Who writes there and works here too', () => sync(server.syncAuthors(), texts.updated)],
  ['Link Subject', 'Subjects of new classes to those that you have', openSubjectLinks],
  ['Import Content', 'Chapters with all that they hold', openContentImport],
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
