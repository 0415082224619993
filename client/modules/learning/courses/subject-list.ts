/** The list of subjects: for staff with search and class filter, for students as tiles. */
import { html } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { readName } from '../../../../contract/attachments.ts';
import { colours } from '../../../../contract/services/courses.ts';
import { isStudent } from '../../../frame/session.ts';
import { icon } from '../../../kit/icons.ts';
import { noRows } from '../../../kit/no-rows.ts';
import { rowOpener } from '../../../kit/reopen.ts';
import { nameContains, searchBox } from '../../../kit/search.ts';
import { select } from '../../../kit/select.ts';
import type { Written } from '../../../remote/client.ts';
import { colourOf, countsOf } from '../colours.ts';
import { createNaming } from '../naming.ts';
import { managesCourses } from '../rights.ts';
import { courses } from './server.ts';
import { classOrder, loadSubjects, narrowed, type Subject, showAll, subjects, titleOf } from './subjects.ts';

/** New subjects take the colours in turn; the device remembers the next one for a year. */
async function add(name: string, line: Written) {
  const next = Number(window.getCookie('clrid').replaceAll('"', '')) % colours.length || 0;
  const made = await subjects.save(courses.addSubject({ name, colour: colours[next]! }, line));
  // Until it is known to be saved, a second try is the same call.
  if (made) window.setCookie('clrid', next + 1, 365);
  return made;
}
const names = createNaming<Subject>({
  what: 'Subject',
  add,
  rename: ({ key }, name) => subjects.save(courses.renameSubject({ name, subject: key })),
  remove: ({ key }) => subjects.save(courses.deleteSubject({ subject: key })),
  widen: showAll,
  more: subject => [
    { label: 'Add To Class', run: async () => (await import('./links.ts')).showClasses(subject) },
    { label: 'Assign Author', run: async () => (await import('./links.ts')).showAuthors(subject) },
  ],
});

/** For the home, which is there before its subjects are. */
export const reopenSubject = rowOpener(async () => {
  await loadSubjects();
  return subjects.value;
}, open);

let last = '';
/** The name of the subject that was opened last. */
export const lastSubject = () => last;
async function open(subject: Subject) {
  last = subject.name;
  await (await import('./chapters.ts')).openSubject(subject);
}
/** Those of a student, each with the way to it. */
const countsIn = ({ counts: [Chapter = 0, File = 0, Video = 0] }: Subject) =>
  countsOf({ Chapter, File, Video }).join(' · ');
export const ownSubjects = () =>
  isStudent
    ? (subjects.value ?? []).map(subject => ({
        name: subject.id,
        label: titleOf(subject),
        note: countsIn(subject),
        open: () => open(subject),
      }))
    : [];
const namesOf = (list: string) => list.split(',').filter(Boolean).map(readName);

const tile = (
  subject: Subject,
) => html`<li><button class="tone" style=${colourOf(subject.colour)} @click=${() => open(subject)}>
  ${icon('book')}<b>${subject.name}</b>${subject.classes ? html`<small>(${subject.classes})</small>` : ''}</button></li>`;

const row = (subject: Subject) => {
  const { name, colour, counts, classes, authors } = subject;
  return html`<li class="record wide"><button class="row" @click=${() => open(subject)}>
    <span class="kind tone" style=${colourOf(colour)}>${icon('book')}</span>
    <span class="text"><b>${name}</b>
      ${counts.some(Boolean) ? html`<small>${countsIn(subject)}</small>` : ''}
      <small>${classes ? `Class - ${namesOf(classes).join(', ')}` : 'No class studies it yet'}</small>
      ${authors ? html`<span class="tags">${namesOf(authors).map(author => html`<span class="tag">${author}</span>`)}</span>` : ''}
    </span>${icon('next')}</button>${managesCourses() ? names.options(subject) : ''}</li>`;
};

/** Only classes that study one of the subjects can narrow the list. */
function filters(list: readonly Subject[]) {
  const studying = new Set(list.flatMap(({ classes }) => namesOf(classes)));
  const classes = [...new Set([...classOrder().filter(name => studying.has(name)), ...studying])];
  return html`<div class="narrow">${searchBox('Search subject or author', narrowed.search, search => Object.assign(narrowed, { search }))}
    ${
      classes.length
        ? select({
            label: 'Class',
            options: classes.map(name => ({ value: name, label: name })),
            chosen: narrowed.class,
            choose: name => Object.assign(narrowed, { class: name, search: '' }),
            empty: 'All',
          })
        : ''
    }</div>`;
}
const isShown = ({ name, authors, classes }: Subject) =>
  (nameContains(name, narrowed.search) || nameContains(authors, narrowed.search)) &&
  (!narrowed.class || namesOf(classes).includes(narrowed.class));

function written(list: readonly Subject[]) {
  if (!list.length) {
    return noRows('book', {
      text: 'No subjects yet',
      hint: managesCourses()
        ? 'Add the first one below, then say which classes study it and who writes it.'
        : 'You find the subjects here that you are an author of.',
    });
  }
  const shown = list.filter(isShown);
  return html`${filters(list)}${
    shown.length
      ? html`<ul class="list" aria-label="Subjects">${repeat(shown, ({ id }) => id, row)}</ul>`
      : noRows('search')
  }`;
}
const subjectsView = () =>
  isStudent
    ? html`<h2 class="section">Your Subjects</h2>${subjects.view(list =>
        list.length
          ? html`<ul class="tiles" aria-label="Your Subjects">${list.map(tile)}</ul>`
          : noRows('book', { text: 'No subjects yet', hint: 'What your class learns appears here.' }),
      )}`
    : html`${subjects.view(written)}${managesCourses() ? names.adding() : ''}`;
/** They are read whenever the home is, and when somebody turns to them again. */
export function showSubjects() {
  void loadSubjects();
  return subjectsView;
}
