/** The subjects: those that staff write, with search and class filter, and those that a student learns, as tiles. */
import { html } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { readName } from '../../../../contract/attachments.ts';
import { colours } from '../../../../contract/services/courses.ts';
import { isStudent } from '../../../frame/session.ts';
import { store } from '../../../kit/draw.ts';
import { icon } from '../../../kit/icons.ts';
import { noRows } from '../../../kit/no-rows.ts';
import { bears, searchBox } from '../../../kit/search.ts';
import { type KeptRow, keepLists, readLists } from '../cache.ts';
import { colourOf, countsOf } from '../colours.ts';
import { createNaming } from '../naming.ts';
import { createReading } from '../reading.ts';
import { learnRight, managesCourses } from '../rights.ts';
import { server } from '../server.ts';

export interface Subject {
  id: string;
  /** Names it in calls. */
  key: string;
  name: string;
  colour: string;
  /** Chapters, files, videos */
  counts: readonly number[];
  classes: string;
  authors: string;
}

const toKept = ({ id, key, name, colour, counts, classes, authors }: Subject): KeptRow => ({
  id,
  key,
  parts: [name, colour, ...counts],
  classes,
  authors,
});
async function kept(): Promise<Subject[] | undefined> {
  const found = await readLists('-1', ['SUB']);
  return found?.SUB?.map(({ id, key, parts: [name = '', colour = '', ...counts], classes = '', authors = '' }) => ({
    id,
    key,
    name,
    colour,
    counts: counts.map(Number),
    classes,
    authors,
  }));
}

/** The classes in their order at school, as the server last told it. */
let order: readonly string[] = [];
async function fetchWritten(): Promise<Subject[]> {
  const { subList, clsList, access } = await server.getSub();
  learnRight(access);
  order = clsList.map(({ name }) => name);
  return subList.map(({ subId, xs, name, color, cls, author, ccnt, ncnt, vcnt }) => ({
    id: String(subId),
    key: xs,
    name,
    colour: color.split('@@')[1] ?? '',
    counts: [ccnt, ncnt, vcnt],
    classes: cls,
    authors: author,
  }));
}

let session = '';
/** First and last day of the academic session; nothing before the server has told them, or where there is none. */
export const sessionDates = () => session.split('@@').filter(Boolean);

/** One tile for each subject. The class stands with it where there is only one in which the student has it. */
async function fetchStudied(): Promise<Subject[]> {
  const { subList, sesDt } = await server.getStuSub();
  session = sesDt ?? '';
  const found = new Map<string, Subject>();
  for (const { subId, xs, name, color, mapName, secName, ccnt, ncnt, vcnt } of subList) {
    const id = String(subId);
    const classes = found.has(id) ? '' : [mapName, secName].filter(Boolean).join('-');
    found.set(id, { id, key: xs, name, colour: color, counts: [ccnt, ncnt, vcnt], classes, authors: '' });
  }
  return [...found.values()];
}

/** As students read it, "Science (7-B)". */
export const titleOf = ({ name, classes }: Subject) => (classes ? `${name} (${classes})` : name);

const subjects = createReading<readonly Subject[]>('subjects');
const state = store({ search: '', class: '' });
const showAll = () => void Object.assign(state, { search: '', class: '' });
/** Loads them anew; search and filter begin again, as they show. */
export function loadSubjects() {
  showAll();
  return subjects.value
    ? subjects.refresh()
    : subjects.open({
        fetch: isStudent ? fetchStudied : fetchWritten,
        keep: list => keepLists('-1', { SUB: list.map(toKept) }),
        kept,
      });
}
/** Tries once more when there is nothing to show. */
export const loadMissing = () => subjects.missing && subjects.refresh();

/** After something in one of them changed. */
export const refreshSubjects = () => subjects.refresh();

/** New subjects take the colours in turn; the device remembers the next one for a year. */
function nextColour() {
  const next = Number(window.getCookie('clrid').replaceAll('"', '')) % colours.length || 0;
  window.setCookie('clrid', next + 1, 365);
  return colours[next]!;
}
const names = createNaming<Subject>({
  what: 'Subject',
  add: name => subjects.save(server.addSub({ name, colour: nextColour() })),
  rename: ({ key }, name) => subjects.save(server.editSub({ name, subject: key })),
  remove: ({ key }) => subjects.save(server.deleteSub({ subject: key })),
  widen: showAll,
  more: subject => [
    { label: 'Add To Class', run: async () => (await import('./links.ts')).showClasses(subject) },
    { label: 'Assign Author', run: async () => (await import('./links.ts')).showAuthors(subject) },
  ],
});

let last = '';
/** The name of the subject that was opened last. */
export const lastSubject = () => last;
async function open(subject: Subject) {
  last = subject.name;
  await (await import('./chapters.ts')).openSubject(subject);
}
const namesOf = (list: string) => list.split(',').filter(Boolean).map(readName);

const tile = (
  subject: Subject,
) => html`<li><button class="tone" style=${colourOf(subject.colour)} @click=${() => open(subject)}>
  ${icon('book')}<b>${subject.name}</b>${subject.classes ? html`<small>(${subject.classes})</small>` : ''}</button></li>`;

const row = (subject: Subject) => {
  const { name, colour, counts, classes, authors } = subject;
  const [Chapter = 0, File = 0, Video = 0] = counts;
  return html`<li class="record wide"><button class="row" @click=${() => open(subject)}>
    <span class="kind tone" style=${colourOf(colour)}>${icon('book')}</span>
    <span class="text"><b>${name}</b>
      ${counts.some(Boolean) ? html`<small>${countsOf({ Chapter, File, Video }).join(' · ')}</small>` : ''}
      ${classes ? html`<small>Class - ${namesOf(classes).join(', ')}</small>` : ''}
      ${authors ? html`<span class="tags">${namesOf(authors).map(author => html`<span class="tag">${author}</span>`)}</span>` : ''}
    </span></button>${managesCourses() ? names.options(subject) : ''}</li>`;
};

/** Only classes that study one of the subjects can narrow the list. */
function filters(list: readonly Subject[]) {
  const studying = new Set(list.flatMap(({ classes }) => namesOf(classes)));
  const classes = [...new Set([...order.filter(name => studying.has(name)), ...studying])];
  const choose = (event: Event) => {
    Object.assign(state, { class: (event.target as HTMLSelectElement).value, search: '' });
  };
  return html`<div class="narrow">${searchBox('Search subject or author', state.search, search => Object.assign(state, { search }))}
    ${
      classes.length
        ? html`<span class="select"><select class="input" aria-label="Class" @change=${choose}>
          <option value="" .selected=${!state.class}>All</option>
          ${classes.map(name => html`<option value=${name} .selected=${name === state.class}>${name}</option>`)}
        </select>${icon('down')}</span>`
        : ''
    }</div>`;
}
const isShown = ({ name, authors, classes }: Subject) =>
  (bears(name, state.search) || bears(authors, state.search)) &&
  (!state.class || namesOf(classes).includes(state.class));

function written(list: readonly Subject[]) {
  if (!list.length)
    return noRows('book', true, {
      text: 'No subjects yet',
      hint: managesCourses()
        ? 'Add the first one below, then say which classes study it and who writes it.'
        : 'You find the subjects here that you are an author of.',
    });
  const shown = list.filter(isShown);
  return html`${filters(list)}${
    shown.length
      ? html`<ul class="list" aria-label="Subjects">${repeat(shown, ({ id }) => id, row)}</ul>`
      : noRows('search', true)
  }`;
}
const subjectsView = () =>
  isStudent
    ? html`<h2 class="section">Your Subjects</h2>${subjects.view(list =>
        list.length
          ? html`<ul class="tiles" aria-label="Your Subjects">${list.map(tile)}</ul>`
          : noRows('book', true, { text: 'No subjects yet', hint: 'What your class learns appears here.' }),
      )}`
    : html`${subjects.view(written)}${managesCourses() ? names.adding() : ''}`;
/** They are read whenever the home is, and when somebody turns to them again. */
export function showSubjects() {
  void loadSubjects();
  return subjectsView;
}
