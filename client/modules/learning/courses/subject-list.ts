/** The list of subjects on the learning page's home. Staff can search and filter it, students see tiles. */
import { html } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { unescapeName } from '../../../../contract/attachments.ts';
import { colours } from '../../../../contract/services/courses.ts';
import { account, isStudent } from '../../../frame/session.ts';
import { icon } from '../../../kit/icons.ts';
import { openViaMenu } from '../../../kit/menu.ts';
import { noRows } from '../../../kit/no-rows.ts';
import { rowOpener } from '../../../kit/reopen.ts';
import { nameContains, searchBox } from '../../../kit/search.ts';
import { select } from '../../../kit/select.ts';
import type { Written } from '../../../remote/client.ts';
import { colourStyle, countTexts } from '../colours.ts';
import { createNaming } from '../naming.ts';
import { managesCourses } from '../rights.ts';
import { courses } from './server.ts';
import { classOrder, clearFilter, loadSubjects, type Subject, subjectFilter, subjects, titleOf } from './subjects.ts';

/** New subjects get the colours in turn. This cookie has the index of the next colour in `colours`. */
const nextColourCookie = 'clrid';
const cookieDays = 365;
async function add(name: string, writtenIn: Written) {
  // The value of a cookie can stand in quotes. Without the cookie the first colour is taken.
  const index = Number(window.getCookie(nextColourCookie).replaceAll('"', '')) % colours.length || 0;
  const added = await subjects.save(courses.addSubject({ name, colour: colours[index]! }, writtenIn));
  // The cookie changes only after the save. If the reply was lost and the person tries again, the call has to be the
  // same as before, with the same colour. Otherwise the server may not notice that it has added this subject already.
  if (added) window.setCookie(nextColourCookie, index + 1, cookieDays);
  return added;
}
const names = createNaming<Subject>({
  rowKind: 'Subject',
  add,
  rename: ({ key }, name) => subjects.save(courses.renameSubject({ name, subject: key })),
  remove: ({ key }) => subjects.save(courses.deleteSubject({ subject: key })),
  showAll: clearFilter,
  more: subject => [
    { label: 'Add To Class', run: async () => (await import('./links.ts')).showClasses(subject) },
    { label: 'Assign Author', run: async () => (await import('./links.ts')).showAuthors(subject) },
  ],
});
// The name of a new subject may have been typed before the page was closed, but not added.
names.restoreTypedName(account.id);

/** Opens the subject that the page's address names, after the page was reloaded. It has to read the subjects first. */
export const reopenSubject = rowOpener(async () => {
  await loadSubjects();
  return subjects.value;
}, open);

let lastOpened = '';
/** The name of the subject that was opened last. */
export const lastSubject = () => lastOpened;
async function open(subject: Subject) {
  lastOpened = subject.name;
  await (await import('./chapters.ts')).openSubject(subject);
}
const countsOf = ({ chapters, files, videos }: Subject) =>
  countTexts({ Chapter: chapters, File: files, Video: videos }).join(' · ');
/** The menu items that open a student's subjects. For staff there are none. */
export const menuOfSubjects = () =>
  isStudent
    ? (subjects.value ?? []).map(subject => ({
        name: subject.id,
        label: titleOf(subject),
        note: countsOf(subject),
        open: () => open(subject),
      }))
    : [];
/** Splits the `classes` or `authors` of a subject, which the staff get as one text, into names. */
const readNames = (list: string) => list.split(',').filter(Boolean).map(unescapeName);

/** A student's subject. Its `classes` is only the student's own class, "7-B". */
const tile = (subject: Subject) => html`<li><button class="tone" style=${colourStyle(subject.colour)}
  @click=${openViaMenu(() => open(subject), `/${subject.id}`)}>
  ${icon('book')}<b>${subject.name}</b>${subject.classes ? html`<small>(${subject.classes})</small>` : ''}</button></li>`;

const authorTags = (authors: string) =>
  html`<span class="tags">${readNames(authors).map(author => html`<span class="tag">${author}</span>`)}</span>`;
const row = (subject: Subject) => {
  const { name, colour, classes, authors } = subject;
  const counts = countsOf(subject);
  return html`<li class="record wide"><button class="row" @click=${() => open(subject)}>
    <span class="kind tone" style=${colourStyle(colour)}>${icon('book')}</span>
    <span class="text"><b>${name}</b>
      ${counts ? html`<small>${counts}</small>` : ''}
      <small>${classes ? `Class - ${readNames(classes).join(', ')}` : 'No class studies it yet'}</small>
      ${authors ? authorTags(authors) : ''}
    </span>${icon('next')}</button>${managesCourses() ? names.menuButton(subject) : ''}</li>`;
};

/** A filter with the classes that study at least one of the subjects. */
function classFilter(list: readonly Subject[]) {
  const studyingClasses = new Set(list.flatMap(({ classes }) => readNames(classes)));
  // Classes that are missing in `classOrder` come last.
  const classes = [...new Set([...classOrder().filter(name => studyingClasses.has(name)), ...studyingClasses])];
  if (!classes.length) return '';
  return select({
    label: 'Class',
    options: classes.map(name => ({ value: name, label: name })),
    chosen: subjectFilter.class,
    choose: name => Object.assign(subjectFilter, { class: name, search: '' }),
    emptyLabel: 'All',
  });
}
function filters(list: readonly Subject[]) {
  const searchField = searchBox('Search subject or author', subjectFilter.search, search =>
    Object.assign(subjectFilter, { search }),
  );
  return html`<div class="narrow">${searchField}
    ${classFilter(list)}</div>`;
}
function isShown({ name, authors, classes }: Subject) {
  const isFound = [name, ...readNames(authors)].some(text => nameContains(text, subjectFilter.search));
  const isOfClass = !subjectFilter.class || readNames(classes).includes(subjectFilter.class);
  return isFound && isOfClass;
}

function staffList(list: readonly Subject[]) {
  if (!list.length) {
    return noRows('book', {
      text: 'No subjects yet',
      hint: managesCourses()
        ? 'Subjects here have chapters and exams. Add the first one below, then say which classes study it and who writes it.'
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
    : html`${subjects.view(staffList)}${managesCourses() ? names.addLine() : ''}`;
/**
 * Reads the subjects again and returns the view that shows them. The home calls this whenever it is opened or
 * refreshed, and for each tap on the tab.
 */
export function showSubjects() {
  void loadSubjects();
  return subjectsView;
}
