/** The screen of a subject, with a tab for its chapters and one for its tests. */
import { html } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { orgTypes } from '../../../../contract/records.ts';
import { recordFromWire, recordToWire } from '../../../../contract/replies.ts';
import type { Chapter } from '../../../../contract/services/courses.ts';
import { type GivenTest, givenTestFields, type Test } from '../../../../contract/services/tests.ts';
import { yesOrNoLetter } from '../../../../contract/wire.ts';
import { isSchool, isStudent } from '../../../frame/session.ts';
import { store } from '../../../kit/draw.ts';
import { icon } from '../../../kit/icons.ts';
import { texts } from '../../../kit/messages.ts';
import { noRows } from '../../../kit/no-rows.ts';
import { rowOpener } from '../../../kit/reopen.ts';
import { go } from '../../../kit/screens.ts';
import { nameContains, searchBox } from '../../../kit/search.ts';
import type { CallOptions } from '../../../remote/remote.ts';
import { keepLists, readLists } from '../cache.ts';
import { colourStatusBar, colourStyle, countTexts, resetStatusBar } from '../colours.ts';
import { loadStats } from '../home/stats.ts';
import { createNaming } from '../naming.ts';
import { createCachedReading } from '../reading.ts';
import { managesCourses } from '../rights.ts';
import { createTabs } from '../tabs.ts';
import { openChapter } from './lesson.ts';
import { courses } from './server.ts';
import { refreshSubjects, type Subject, titleOf } from './subjects.ts';

/** A subject with its tests, as the tabs of its screen get it. */
export interface SubjectTests {
  subject: Subject;
  /** The tests as last read. For a student these are the tests they were given, with their answers. */
  tests: readonly Test[];
  /** Reads the chapters and tests again. */
  reload(): Promise<unknown>;
}
interface Content {
  chapters: readonly Chapter[];
  tests: readonly Test[];
}

async function readCachedContent(subject: Subject): Promise<Content | undefined> {
  const lists = await readLists(subject.id, ['chapters', 'tests']);
  if (!lists) return undefined;
  const chapters = lists.chapters?.map(({ id, key, parts: [name = '', published, files, videos] }) => ({
    id: Number(id),
    key,
    name,
    // Pages that are installed separately from this app store only the name. Such a chapter counts as published.
    published: published !== yesOrNoLetter(false),
    files: Number(files),
    videos: Number(videos),
  }));
  const tests = lists.tests?.map(({ parts: [test = '{}'] }) =>
    recordFromWire<GivenTest>(JSON.parse(test), givenTestFields),
  );
  return { chapters: chapters ?? [], tests: tests ?? [] };
}
const cacheContent = (subject: Subject, { chapters, tests }: Content) =>
  keepLists(subject.id, {
    tests: tests.map(test => ({
      id: String(test.id),
      key: test.key,
      parts: [JSON.stringify(recordToWire(test, givenTestFields))],
    })),
    chapters: chapters.map(({ id, key, name, published, files, videos }) => ({
      id: String(id),
      key,
      parts: [name, yesOrNoLetter(published), files, videos],
    })),
  });
/**
 * Reads the chapters and tests from the server. The call for students also has a `section` and a `class`, which the
 * server ignores.
 */
async function fetchContent({ key }: Subject, options: CallOptions): Promise<Content> {
  const { chapters, tests } = isStudent
    ? await courses.studiedChapters({ subject: key, section: '', class: '' }, options)
    : await courses.chapters({ subject: key }, options);
  return { chapters, tests };
}

/** A row begins with its number among the rows on view, "3". Screen readers read "Ch 3." */
const row = (chapter: Chapter, index: number, open: () => unknown, menuButton: unknown) => {
  const { name, files, videos, published } = chapter;
  const counts = countTexts({ File: files, Video: videos }).join(' · ');
  const isDraft = !published && !isStudent;
  return html`<li class="record wide"><button class="row" @click=${open}>
    <span class="number tone"><i>Ch </i>${index + 1}<i>.</i></span>
    <span class="text"><b>${name}</b>${counts ? html`<small>${counts}</small>` : ''}
      ${isDraft ? html`<small class="is-warn">Not published</small>` : ''}</span>${icon('next')}</button>
    ${menuButton}</li>`;
};
/** In a coaching institute, students see a chapter only once it was added to their batch. */
const studentsHint = isSchool
  ? 'They appear here as soon as they are published.'
  : 'They appear here as soon as they are added to your batch.';
function staffHint() {
  if (isSchool) return 'Add the first one below.';
  return managesCourses()
    ? 'Add the first one below, then add it to the batches that learn it, under "Batch" in LMS.'
    : 'Add the first one below. The office then adds it to the batches that learn it.';
}
/** Returns the view of the first tab: the list of chapters and, for staff, a field to add one. */
function createChaptersView(
  subject: Subject,
  content: ReturnType<typeof createCachedReading<Content>>,
  open: (chapter: Chapter) => unknown,
) {
  const state = store({ search: '' });
  const publish = ({ key }: Chapter, published: boolean) =>
    content.save(courses.publishChapter({ published, chapter: key }), { successText: texts.updated });
  const names = createNaming<Chapter>({
    rowKind: 'Chapter',
    add: (name, writtenIn) => content.save(courses.addChapter({ name, subject: subject.key }, writtenIn)),
    rename: ({ key }, name) => content.save(courses.renameChapter({ name, chapter: key })),
    remove: ({ key }) => content.save(courses.deleteChapter({ chapter: key })),
    showAll: () => {
      state.search = '';
    },
    more: chapter => [
      chapter.published
        ? { label: 'UnPublish', run: () => publish(chapter, false) }
        : { label: 'Publish', run: () => publish(chapter, true) },
    ],
  });
  names.restoreTypedName(subject.id);
  const rowWithOptions = (chapter: Chapter, index: number) =>
    row(chapter, index, () => open(chapter), isStudent ? '' : names.menuButton(chapter));
  const list = ({ chapters }: Content) => {
    if (!chapters.length)
      return noRows('book', { text: 'No chapters yet', hint: isStudent ? studentsHint : staffHint() });
    const shown = chapters.filter(({ name }) => nameContains(name, state.search));
    const searchField = () => searchBox('Search chapter', state.search, search => Object.assign(state, { search }));
    return html`${isStudent ? '' : searchField()}
    ${
      shown.length
        ? html`<ul class="list" aria-label="Chapters">${repeat(shown, ({ id }) => id, rowWithOptions)}</ul>`
        : noRows('search')
    }`;
  };
  return () => html`${content.view(list)}${isStudent ? '' : names.addLine()}`;
}

/**
 * The content of the subject that was tapped last. When two subjects are tapped while their tabs load, the first must
 * not open over the second.
 */
let latestContent: unknown;
export async function openSubject(subject: Subject) {
  const content = createCachedReading<Content>('chapters');
  const open = (chapter: Chapter) =>
    openChapter(chapter, subject, changed => {
      // The chapter's row shows how many files and videos it has.
      if (changed) void content.renew();
    });
  const chaptersView = createChaptersView(subject, content, open);
  const tabs = createTabs<SubjectTests>([
    { name: 'chapters', label: 'Chapter', right: 'anyone', load: async () => chaptersView },
    {
      name: 'written',
      label: 'Assessment',
      right: 'staff',
      only: orgTypes.coaching,
      load: async () => (await import('../tests/written.ts')).writtenTests,
    },
    {
      name: 'given',
      // Students know the tab by this spelling.
      label: 'Assesment',
      right: 'student',
      only: orgTypes.coaching,
      load: async () => (await import('../tests/given.ts')).givenView,
    },
  ]);
  latestContent = content;
  void content.open({
    fetch: options => fetchContent(subject, options),
    writeCache: value => cacheContent(subject, value),
    readCache: () => readCachedContent(subject),
  });
  await tabs.start(`subject ${subject.id}`);
  if (latestContent !== content) return;
  go(
    {
      title: isStudent ? titleOf(subject) : 'Chapter',
      subtitle: isStudent ? undefined : subject.name,
      hidesMenu: !isStudent,
      view: () =>
        html`<div class="coloured" style=${colourStyle(subject.colour)}>${tabs.view({
          subject,
          // The form of a test calls `reload` and then needs the newest tests.
          get tests() {
            return content.value?.tests ?? [];
          },
          reload: content.refresh,
        })}</div>`,
      afterLeaving() {
        tabs.end();
        // The home behind this screen shows the number of open questions, which staff close in the chapters. Students may
        // have got an exam or an assignment meanwhile.
        void loadStats();
        if (isStudent) return resetStatusBar();
        // The home's list of subjects shows how many chapters, files and videos each has.
        if (content.changed) void refreshSubjects();
      },
      // After a reload, the web edition opens the chapter again that was open.
      ...(WEB && {
        reopen: rowOpener(async () => {
          await content.refresh();
          return content.value?.chapters;
        }, open),
      }),
    },
    subject.id,
  );
  if (isStudent) colourStatusBar(subject.colour);
}
