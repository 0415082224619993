/** The service of the courses: names, texts and links are checked here. */
import { joinName, nameParts } from '../../contract/files.ts';
import { colours, courseService, offeredTags } from '../../contract/services/courses.ts';
import { isRefused } from '../../contract/uploads.ts';
import { isVideo } from '../../contract/video-links.ts';
import type { Caller } from '../domain/accounts.ts';
import { countAssignments } from '../domain/assignments.ts';
import { withSeenChanges } from '../domain/changes.ts';
import { sessionOf } from '../domain/classes.ts';
import {
  addChapter,
  addSubject,
  addTopic,
  authorCandidates,
  batchChapters,
  batchesOf,
  type ChapterRecord,
  chaptersOf,
  classCandidates,
  link,
  linkAuthor,
  managesCourses,
  publishChapter,
  removeFrom,
  renameIn,
  searchCourses,
  studiedSubjects,
  studyingClasses,
  subjectsOfClass,
  type TopicRecord,
  topicsOf,
  unlinkAuthor,
  unlinkChapter,
  unlinkClass,
  writtenSubjects,
} from '../domain/courses.ts';
import { countExams } from '../domain/exams.ts';
import { fileOf } from '../domain/files.ts';
import { addMaterial, changeMaterial, materialIn, topicOf } from '../domain/material.ts';
import { registrationOf } from '../domain/people.ts';
import { countQuestions, mayAsk, questionsIn } from '../domain/questions.ts';
import { invalid, notAllowed, outdated } from '../domain/refusals.ts';
import { opaque } from '../domain/secrets.ts';
import { testsForBatch, testsGivenTo, testsOfChapter, testsOfSubject } from '../domain/tests.ts';
import { serve } from '../remoting.ts';

/** A text without the blanks around it, when something is left and it is not too long. */
function clean(text: string, longest: number) {
  const trimmed = text.trim();
  return trimmed && trimmed.length <= longest ? trimmed : undefined;
}
/** As forms show it. */
const chosen = ([topic]: readonly TopicRecord[]) => String(topic?.id ?? '');
const madeOf = (kind: string, id: number) => ({ id, key: opaque(kind, id) });
const areOf = (topics: readonly TopicRecord[], chapter: number) => topics.every(topic => topic.chapter === chapter);

/** The rules that a chapter's summaries, files and videos share. */
const rename = (table: 'learning_subject' | 'chapter' | 'topic', id: number, typed: string) => {
  const name = clean(typed, 50);
  if (!name) return invalid;
  renameIn(table, id, name);
  return {};
};
const remove = (table: 'learning_subject' | 'chapter' | 'topic' | 'material', id: number) => {
  removeFrom(table, id);
  return {};
};
const isPicture = (address: string) => !address || /^https:\/\/\S{1,500}$/.test(address);

/** Only the sender's own: deleting it later removes it from the file server. */
const ownFile = ({ account }: Caller, id: string) => {
  const file = fileOf(id);
  return file?.account === account ? file : undefined;
};
/** A name that downloads may have. */
const fileName = (typed: string) => {
  const name = clean(typed, 100);
  return name && !isRefused(name) ? name : undefined;
};

serve(courseService, {
  subjects: caller => ({
    subjects: writtenSubjects(caller),
    classes: studyingClasses(caller),
    manages: managesCourses(caller),
  }),
  addSubject(caller, { name: typed, colour }) {
    const name = clean(typed, 50);
    if (!name || !colours.some(one => one === colour)) return invalid;
    return madeOf('learning subject', addSubject(caller, name, colour));
  },
  renameSubject: (_, { name, subject }) => rename('learning_subject', subject.id, name),
  deleteSubject: (_, { subject }) => remove('learning_subject', subject.id),

  chapters: (caller, { subject }) => ({
    chapters: chaptersOf(caller, subject.id),
    tests: testsOfSubject(caller, subject.id),
  }),
  addChapter(_, { name: typed, subject }) {
    const name = clean(typed, 50);
    if (!name) return invalid;
    return madeOf('chapter', addChapter(subject.id, name));
  },
  renameChapter: (_, { name, chapter }) => rename('chapter', chapter.id, name),
  deleteChapter: (_, { chapter }) => remove('chapter', chapter.id),
  publishChapter(_, { published, chapter }) {
    publishChapter(chapter.id, published);
    return {};
  },

  topics: (_, { chapter }) => ({ topics: topicsOf(chapter.id) }),
  addTopic(_, { name: typed, chapter }) {
    const name = clean(typed, 50);
    if (!name) return invalid;
    return madeOf('topic', addTopic(chapter.id, name));
  },
  renameTopic: (_, { name, topic }) => rename('topic', topic.id, name),
  deleteTopic: (_, { topic }) => remove('topic', topic.id),

  studiedSubjects(caller) {
    // A batch begins and ends whenever it likes, whatever sessions a coaching institute has.
    const session = caller.type === 'S' ? sessionOf(caller, caller.academicSession) : undefined;
    return {
      subjects: studiedSubjects(caller),
      session: session ? `${session.starts}@@${session.ends}` : null,
      asks: mayAsk(caller),
    };
  },
  studiedChapters: (caller, { subject }) => ({
    chapters: chaptersOf(caller, subject.id),
    tests: testsGivenTo(caller, subject.id),
  }),
  search: (caller, { text }) => searchCourses(caller, text),

  lesson: (caller, { lesson }) => ({
    topics: topicsOf(lesson.chapter),
    ...materialIn(lesson),
    questions: questionsIn(caller, lesson),
    tests: caller.type === 'C' ? testsOfChapter(caller, lesson.chapter) : [],
  }),
  addSummary(caller, { heading, text, chapter, topics }) {
    const title = clean(heading, 100);
    const body = clean(text, 500);
    if (!title || !body || !areOf(topics, chapter.id)) return invalid;
    return madeOf('summary', addMaterial(caller, 'S', chapter.id, { title, text: body }, topics));
  },
  changeSummary(_, { heading: typed, text: below, summary, topics, changed, seen }) {
    const heading = clean(typed, 100);
    const text = clean(below, 500);
    if (!heading || !text || !areOf(topics, summary.chapter)) return invalid;
    const stored = { heading: summary.title, text: summary.text, topic: topicOf(summary) };
    const found = withSeenChanges(stored, { heading, text, topic: chosen(topics) }, changed, seen);
    if (!found) return outdated;
    changeMaterial(
      summary,
      { title: found.heading, text: found.text },
      found.topic === stored.topic ? undefined : topics,
    );
    return {};
  },
  deleteSummary: (_, { summary }) => remove('material', summary.id),

  addFile(caller, { chapter, name, file: id, duration, tag, topics }) {
    const title = fileName(name);
    const file = ownFile(caller, id);
    if (!title || !isTag(tag) || !areOf(topics, chapter.id)) return invalid;
    if (!file) return notAllowed;
    const fields = { title, link: file.id, size: file.size, duration: duration.slice(0, 10), tag };
    return madeOf('chapter file', addMaterial(caller, 'F', chapter.id, fields, topics));
  },
  changeFile(_, { file, name, tag, topics, changed, seen }) {
    const title = fileName(name);
    if (!title || !isTag(tag) || !areOf(topics, file.chapter)) return invalid;
    const stored = { name: nameParts(file.title).name, tag: file.tag, topic: topicOf(file) };
    const entered = { name: nameParts(title).name, tag, topic: chosen(topics) };
    const found = withSeenChanges(stored, entered, changed, seen);
    if (!found) return outdated;
    const full = joinName(found.name, nameParts(title).extension);
    changeMaterial(file, { title: full, tag: found.tag }, found.topic === stored.topic ? undefined : topics);
    return {};
  },
  deleteFile: (_, { file }) => remove('material', file.id),

  addVideo(caller, { chapter, video, title: typed, picture, topics }) {
    const title = clean(typed, 200);
    if (!title || !isVideo(video) || !isPicture(picture) || !areOf(topics, chapter.id)) return invalid;
    const id = addMaterial(caller, 'V', chapter.id, { title, link: video, text: picture }, topics);
    return madeOf('video', id);
  },
  changeVideo(_, { video, title: typed, picture, id: material, topics, changed, seen }) {
    const title = clean(typed, 200);
    if (!title || !isVideo(video) || !isPicture(picture) || !areOf(topics, material.chapter)) return invalid;
    const stored = { link: material.link, title: material.title, topic: topicOf(material) };
    const found = withSeenChanges(stored, { link: video, title, topic: chosen(topics) }, changed, seen);
    if (!found) return outdated;
    // A picture belongs to the video that it was loaded for.
    const text = found.link === video ? picture : material.text;
    changeMaterial(material, { ...found, text }, found.topic === stored.topic ? undefined : topics);
    return {};
  },
  deleteVideo: (_, { id: video }) => remove('material', video.id),

  classesOfSubject: (caller, { subject }) => ({ classes: classCandidates(caller, subject.id) }),
  linkClass: (_, { class: studied, subject }) =>
    madeOf('subject class', link('subject_class', { learning_subject: subject.id, class: studied.id })),
  unlinkClass(_, { link: { id } }) {
    unlinkClass(id);
    return {};
  },
  authorsOfSubject: (caller, { subject }) => ({ authors: authorCandidates(caller, subject.id) }),
  linkAuthor: (_, { subject, author }) => madeOf('subject author', linkAuthor(subject.id, author.id)),
  unlinkAuthor(_, { link: { id } }) {
    unlinkAuthor(id);
    return {};
  },

  batches: caller => ({ batches: batchesOf(caller) }),
  subjectsOfBatch: (caller, { class: studied }) => ({ subjects: subjectsOfClass(caller, studied.id) }),
  chaptersOfBatch: (caller, { batch, subject }) => ({
    chapters: batchChapters(caller, batch.id, subject.id),
    tests: testsForBatch(caller, batch.id, subject.id),
  }),
  linkChapter: (_, { batch, chapter }: { batch: { id: number }; chapter: ChapterRecord }) =>
    madeOf('batch chapter', link('batch_chapter', { section: batch.id, chapter: chapter.id })),
  unlinkChapter(_, { link: { id } }) {
    unlinkChapter(id);
    return {};
  },

  figures(caller) {
    return {
      questions: [countQuestions(caller)],
      assignments: [countAssignments(caller)],
      exams: countExams(caller),
      registration: registrationOf(caller.account),
    };
  },
});

const isTag = (tag: string) => offeredTags.some(one => one === tag);
