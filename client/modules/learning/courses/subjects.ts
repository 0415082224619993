/** The subjects: those that staff write, with search and class filter, and those that a student learns, as tiles. */
import { html } from 'lit-html';
import { isStudent } from '../../../frame/session.ts';
import { store } from '../../../kit/draw.ts';
import { icon } from '../../../kit/icons.ts';
import { type KeptRow, keepLists, readLists } from '../cache.ts';
import { colourOf, countsOf } from '../colours.ts';
import { createReading } from '../reading.ts';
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

async function fetchWritten(): Promise<Subject[]> {
  const { subList } = await server.getSub();
  return subList.map(({ subId, xs, name, color, cls, author, ccnt, ncnt, vcnt }) => ({
    id: String(subId),
    key: xs,
    name,
    colour: color.split('@@')[1] ?? '',
    counts: [ccnt, ncnt, vcnt],
    classes: cls ?? '',
    authors: author ?? '',
  }));
}
/** One tile for each subject. Where a student has it in one class alone, the class stands with it. */
async function fetchStudied(): Promise<Subject[]> {
  const { subList } = await server.getStuSub();
  const found = new Map<string, Subject>();
  for (const { subId, xs, name, color, mapName, secName, ccnt, ncnt, vcnt } of subList) {
    const id = String(subId);
    const classes = found.has(id) ? '' : [mapName, secName].filter(Boolean).join('-');
    found.set(id, { id, key: xs, name, colour: color, counts: [ccnt, ncnt, vcnt], classes, authors: '' });
  }
  return [...found.values()];
}

export const subjects = createReading<Subject[]>('subjects');
export const loadSubjects = () =>
  subjects.open({
    fetch: isStudent ? fetchStudied : fetchWritten,
    keep: list => keepLists('-1', { SUB: list.map(toKept) }),
    kept,
  });

const open = async (subject: Subject) => (await import('./chapters.ts')).openSubject(subject);
const state = store({ search: '', class: '' });

const namesOf = (list: string) => list.split(',').filter(Boolean);
const matches = ({ name, authors, classes }: Subject) => {
  const text = state.search.toLowerCase();
  const found = [name, authors].some(part => part.toLowerCase().includes(text));
  return found && (!state.class || namesOf(classes).includes(state.class));
};

const tile = (
  subject: Subject,
) => html`<li><button class="tone" style=${colourOf(subject.colour)} @click=${() => open(subject)}>
  ${icon('book')}<b>${subject.name}</b><small>${subject.classes ? `(${subject.classes})` : ''}</small></button></li>`;

const row = (subject: Subject) => {
  const { name, colour, counts, classes, authors } = subject;
  const [Chapter = 0, File = 0, Video = 0] = counts;
  return html`<li class="option-row"><button class="row" @click=${() => open(subject)}>
    <span class="kind tone" style=${colourOf(colour)}>${icon('book')}</span>
    <span class="text"><b>${name}</b><small>${countsOf({ Chapter, File, Video }).join(' · ')}</small>
      ${classes ? html`<small>Class - ${namesOf(classes).join(', ')}</small>` : ''}
      ${authors ? html`<span class="tags">${namesOf(authors).map(author => html`<span class="tag">${author}</span>`)}</span>` : ''}
    </span></button></li>`;
};

const nothing = (text: string, hint: string) =>
  html`<div class="nothing">${icon('book')}<b>${text}</b><p>${hint}</p></div>`;

export const subjectsView = () =>
  isStudent
    ? html`<h2 class="section">Your Subjects</h2>${subjects.view(list =>
        list.length
          ? html`<ul class="tiles" aria-label="Your Subjects">${list.map(tile)}</ul>`
          : nothing('No subjects yet', 'What your class learns appears here.'),
      )}`
    : subjects.view(list =>
        list.length
          ? html`<ul class="list" aria-label="Subjects">${list.filter(matches).map(row)}</ul>`
          : nothing('No subjects yet', 'The subjects that you write appear here.'),
      );
