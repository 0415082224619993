/**
 * The page of a lesson, which is a chapter or one topic of it: summaries, files, videos, questions and tests. Staff and
 * students have the same page.
 */
import './lesson.css';
import { html } from 'lit-html';
import { orgTypes } from '../../../../contract/records.ts';
import type { Chapter, Topic } from '../../../../contract/services/courses.ts';
import { isStudent } from '../../../frame/session.ts';
import { store } from '../../../kit/draw.ts';
import { go, type Screen, titleView } from '../../../kit/screens.ts';
import { colourStyle } from '../colours.ts';
import { createTabs } from '../tabs.ts';
import { isTopic, lessonContent, lessonIdOfTopic, type OpenLesson, readLesson } from './open-lesson.ts';

/** The lesson on the screen. Its content is in `lessonContent`, and may still be loading. */
interface ShownLesson extends Omit<OpenLesson, 'reply'> {
  /** Called when the lesson is closed. `changed` tells whether something was saved in it. */
  afterLeaving(changed: boolean): unknown;
}
const state = store({ lesson: undefined as ShownLesson | undefined });
const tabs = createTabs<OpenLesson>([
  {
    name: 'summaries',
    label: 'Summary',
    right: 'anyone',
    load: async () => (await import('./summaries.ts')).summariesView,
  },
  { name: 'files', label: 'Files', right: 'anyone', load: async () => (await import('./files.ts')).filesView },
  { name: 'videos', label: 'Video', right: 'anyone', load: async () => (await import('./videos.ts')).videosView },
  {
    name: 'questions',
    label: 'Q&A',
    right: 'anyone',
    load: async () => (await import('../questions/lesson.ts')).questionsView,
  },
  {
    name: 'written',
    // People know the tests of a chapter as assignments.
    label: 'Assignment',
    right: 'staff',
    only: orgTypes.coaching,
    // Tests belong to a whole chapter, and not to one of its topics.
    when: lesson => !isTopic(lesson),
    load: async () => (await import('../tests/chapter-written.ts')).writtenTests,
  },
  {
    name: 'given',
    label: 'Assignment',
    right: 'student',
    only: orgTypes.coaching,
    when: ({ reply }) => !!reply?.tests.length,
    load: async () => (await import('../tests/chapter-given.ts')).givenTests,
  },
]);

const screen: Screen = {
  title: () => state.lesson!.name,
  cssClass: 'lesson',
  hidesMenu: true,
  heading: () =>
    html`${titleView(state.lesson!.name)}${
      isStudent ? '' : html`<button class="word" @click=${addTopics}>Add Topic</button>`
    }`,
  view: () =>
    html`<div class="coloured" style=${colourStyle(state.lesson!.subject.colour)}>${tabs.view({
      ...state.lesson!,
      reply: lessonContent.value,
    })}</div>`,
  afterLeaving() {
    tabs.end();
    state.lesson!.afterLeaving(lessonContent.changed);
  },
};
const addTopics = async () => (await import('./topics.ts')).showTopics();

async function open(lesson: ShownLesson) {
  state.lesson = lesson;
  void readLesson(lesson);
  await tabs.start(`lesson ${lesson.id}`);
  // By this id, the web edition opens a chapter again after a reload.
  go(screen, lesson.id);
}
type Subject = OpenLesson['subject'];
type AfterLeaving = ShownLesson['afterLeaving'];
export const openChapter = (
  { id, key, name }: Pick<Chapter, 'id' | 'key' | 'name'>,
  subject: Subject,
  afterLeaving: AfterLeaving,
) => open({ id: String(id), key, name, subject, afterLeaving });
export const openTopic = ({ id, key, name }: Topic, subject: Subject, afterLeaving: AfterLeaving) =>
  open({ id: lessonIdOfTopic(id), key, name, subject, afterLeaving });
