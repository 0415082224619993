/** The handlers for the subjects of the learning page, with their chapters, topics, summaries, files and videos. */
import { joinName, splitFileName } from '../../contract/files.ts';
import { orgTypes } from '../../contract/records.ts';
import { colours, courseService, offeredTags, toSessionDays } from '../../contract/services/courses.ts';
import { isRefused } from '../../contract/uploads.ts';
import { isVideo } from '../../contract/video-links.ts';
import type { Caller } from '../domain/accounts.ts';
import { countAssignments } from '../domain/assignments.ts';
import { withSeenChanges } from '../domain/changes.ts';
import { sessionOf } from '../domain/classes.ts';
import {
  authorCandidates,
  batchChapters,
  classCandidates,
  linkAuthor,
  linkOnce,
  unlinkAuthor,
  unlinkChapter,
  unlinkClass,
} from '../domain/course-links.ts';
import {
  addChapter,
  addSubject,
  addTopic,
  batchesOf,
  chaptersOf,
  managesCourses,
  markRemoved,
  publishChapter,
  renameIn,
  searchCourses,
  studiedSubjects,
  studyingClasses,
  subjectsOfClass,
  type TopicRecord,
  topicsOf,
  writtenSubjects,
} from '../domain/courses.ts';
import { countExams } from '../domain/exams.ts';
import { fileOf } from '../domain/files.ts';
import {
  addMaterial,
  changeMaterial,
  fileInChapter,
  firstTopicId,
  type Material,
  materialIn,
} from '../domain/material.ts';
import { tellApart } from '../domain/namesakes.ts';
import { registrationOf } from '../domain/people.ts';
import { countQuestions, mayAsk, questionsIn } from '../domain/questions.ts';
import { invalid, notAllowed, outdated } from '../domain/refusals.ts';
import { signedKey } from '../domain/secrets.ts';
import { testsForBatch, testsGivenTo, testsOfChapter, testsOfSubject } from '../domain/tests-listed.ts';
import { serve } from '../remoting.ts';

/** The reply of calls that add a record. */
const idAndKey = (kind: string, id: number) => ({ id, key: signedKey(kind, id) });
const areTopicsOf = (chapter: number, topics: readonly TopicRecord[]) =>
  topics.every(topic => topic.chapter === chapter);

/** The form in which somebody has edited a summary, file or video. */
interface EditedForm<Fields> {
  /** The fields as the form would show them now, and as they were sent. */
  stored: Fields;
  entered: Fields;
  /** The chosen topic, or none: a form has room for one. */
  topics: readonly TopicRecord[];
  /** See `withSeenChanges`. */
  changed: string;
  seen: readonly string[];
}
/** Saves the changed fields of a form. `toColumns` says what they are called in the table. */
function saveEdited<Fields extends object>(
  material: Material,
  { stored, entered, topics, changed, seen }: EditedForm<Fields>,
  toColumns: (fields: Fields) => Parameters<typeof changeMaterial>[1],
) {
  if (!areTopicsOf(material.chapter, topics)) return invalid;
  const storedTopic = firstTopicId(material);
  const chosenTopic = String(topics[0]?.id ?? '');
  const merged = withSeenChanges({ ...stored, topic: storedTopic }, { ...entered, topic: chosenTopic }, changed, seen);
  if (!merged) return outdated;
  // Material can have more topics than the one in the form. They all stay unless the person has chosen another one.
  const keepsTopics = merged.topic === storedTopic;
  changeMaterial(material, toColumns(merged), keepsTopics ? undefined : topics);
  return {};
}

const rename = (table: 'learning_subject' | 'chapter' | 'topic', id: number, name: string) => {
  renameIn(table, id, name);
  return {};
};
const remove = (table: 'learning_subject' | 'chapter' | 'topic' | 'material', id: number) => {
  markRemoved(table, id);
  return {};
};

const isTag = (tag: string) => offeredTags.some(offered => offered === tag);
const isPictureOrNone = (address: string) => !address || /^https:\/\/\S{1,500}$/.test(address);
/**
 * A file can only be added to a chapter by the person who uploaded it. When it is deleted from the chapter, it is
 * deleted from the file server too, and nobody may do that to a file of somebody else.
 */
const ownFile = ({ account }: Caller, id: string) => {
  const file = fileOf(id);
  return file?.account === account ? file : undefined;
};

serve(courseService, {
  subjects: caller => ({
    subjects: writtenSubjects(caller),
    classes: studyingClasses(caller),
    manages: managesCourses(caller),
  }),
  addSubject(caller, { name, colour }) {
    if (!colours.some(known => known === colour)) return invalid;
    return idAndKey('learning subject', addSubject(caller, name, colour));
  },
  renameSubject: (_, { name, subject }) => rename('learning_subject', subject.id, name),
  deleteSubject: (_, { subject }) => remove('learning_subject', subject.id),

  chapters: (caller, { subject }) => ({
    chapters: chaptersOf(caller, subject.id),
    tests: testsOfSubject(caller, subject.id),
  }),
  addChapter: (_, { name, subject }) => idAndKey('chapter', addChapter(subject.id, name)),
  renameChapter: (_, { name, chapter }) => rename('chapter', chapter.id, name),
  deleteChapter: (_, { chapter }) => remove('chapter', chapter.id),
  publishChapter(_, { published, chapter }) {
    publishChapter(chapter.id, published);
    return {};
  },

  topics: (_, { chapter }) => ({ topics: topicsOf(chapter.id) }),
  addTopic: (_, { name, chapter }) => idAndKey('topic', addTopic(chapter.id, name)),
  renameTopic: (_, { name, topic }) => rename('topic', topic.id, name),
  deleteTopic: (_, { topic }) => remove('topic', topic.id),

  studiedSubjects(caller) {
    // Batches of a coaching institute have dates of their own, so its students get no academic session.
    const session = caller.type === orgTypes.coaching ? undefined : sessionOf(caller, caller.academicSession);
    return {
      subjects: studiedSubjects(caller),
      session: session ? toSessionDays(session) : null,
      asks: mayAsk(caller),
    };
  },
  studiedChapters: (caller, { subject }) => ({
    chapters: chaptersOf(caller, subject.id),
    tests: testsGivenTo(caller, subject.id),
  }),
  search: (caller, { text }) => searchCourses(caller, text),

  // A lesson is the content of a whole chapter, or the part of it that is about one topic.
  lesson: (caller, { lesson }) => ({
    topics: topicsOf(lesson.chapter),
    ...materialIn(lesson),
    questions: questionsIn(caller, lesson),
    // Schools have no tests.
    tests: caller.type === orgTypes.coaching ? testsOfChapter(caller, lesson.chapter) : [],
  }),
  addSummary(caller, { heading, text, chapter, topics }) {
    if (!areTopicsOf(chapter.id, topics)) return invalid;
    return idAndKey('summary', addMaterial(caller, 'summary', chapter.id, { title: heading, text }, topics));
  },
  changeSummary(_, { heading, text, summary, ...sent }) {
    const stored = { heading: summary.title, text: summary.text };
    const form = { ...sent, stored, entered: { heading, text } };
    return saveEdited(summary, form, fields => ({ title: fields.heading, text: fields.text }));
  },
  deleteSummary: (_, { summary }) => remove('material', summary.id),

  addFile(caller, { chapter, name, file: id, duration, tag, topics }) {
    if (isRefused(name) || !isTag(tag) || !areTopicsOf(chapter.id, topics)) return invalid;
    const file = ownFile(caller, id);
    if (!file) return notAllowed;
    // A duration is a short text such as "12:30", so 10 letters are always enough.
    const fields = { title: name, link: file.id, size: file.size, duration: duration.slice(0, 10), tag };
    // When the reply was lost, people may correct the name and save the same upload again.
    const savedBefore = fileInChapter(chapter.id, file.id);
    if (savedBefore) {
      changeMaterial(savedBefore, fields, topics);
      return idAndKey('chapter file', savedBefore.id);
    }
    return idAndKey('chapter file', addMaterial(caller, 'file', chapter.id, fields, topics));
  },
  changeFile(_, { chapterFile, name: fullName, tag, ...sent }) {
    if (isRefused(fullName) || !isTag(tag)) return invalid;
    const { name, extension } = splitFileName(fullName);
    // If a file has a tag that forms don't offer, its form starts without a tag.
    const shownTag = isTag(chapterFile.tag) ? chapterFile.tag : '';
    const stored = { name: splitFileName(chapterFile.title).name, tag: shownTag };
    return saveEdited(chapterFile, { ...sent, stored, entered: { name, tag } }, fields => ({
      title: joinName(fields.name, extension),
      tag: fields.tag || chapterFile.tag,
    }));
  },
  deleteFile: (_, { chapterFile }) => remove('material', chapterFile.id),

  addVideo(caller, { chapter, video, title, picture, topics }) {
    if (!isVideo(video) || !isPictureOrNone(picture) || !areTopicsOf(chapter.id, topics)) return invalid;
    // The `text` of a video is the address of its preview picture.
    const fields = { title, link: video, text: picture };
    return idAndKey('video', addMaterial(caller, 'video', chapter.id, fields, topics));
  },
  changeVideo(_, { video, title, picture, chapterVideo, ...sent }) {
    if (!isVideo(video) || !isPictureOrNone(picture)) return invalid;
    const stored = { link: chapterVideo.link, title: chapterVideo.title };
    const form = { ...sent, stored, entered: { link: video, title } };
    return saveEdited(chapterVideo, form, fields => ({
      title: fields.title,
      link: fields.link,
      // The sent picture belongs to the sent video. If the link of a colleague's newer video is kept, so is its picture.
      text: fields.link === video ? picture : chapterVideo.text,
    }));
  },
  deleteVideo: (_, { chapterVideo }) => remove('material', chapterVideo.id),

  classesOfSubject: (caller, { subject }) => ({ classes: classCandidates(caller, subject.id) }),
  linkClass: (_, { schoolClass, subject }) =>
    idAndKey('subject class', linkOnce('subject_class', { learning_subject: subject.id, class: schoolClass.id })),
  unlinkClass(_, { subjectClass }) {
    unlinkClass(subjectClass.id);
    return {};
  },
  authorsOfSubject: (caller, { subject }) => ({ authors: tellApart(authorCandidates(caller, subject.id)) }),
  linkAuthor: (_, { subject, author }) => idAndKey('subject author', linkAuthor(subject.id, author.id)),
  unlinkAuthor(_, { subjectAuthor }) {
    unlinkAuthor(subjectAuthor.id);
    return {};
  },

  batches: caller => ({ batches: batchesOf(caller) }),
  subjectsOfBatch: (caller, { course }) => ({ subjects: subjectsOfClass(caller, course.id) }),
  chaptersOfBatch: (caller, { batch, subject }) => ({
    chapters: batchChapters(caller, batch.id, subject.id),
    tests: testsForBatch(caller, batch.id, subject.id),
  }),
  linkChapter: (_, { batch, chapter }) =>
    idAndKey('batch chapter', linkOnce('batch_chapter', { section: batch.id, chapter: chapter.id })),
  unlinkChapter(_, { batchChapter }) {
    unlinkChapter(batchChapter.id);
    return {};
  },

  figures(caller) {
    return {
      // Pages expect lists here, even of a single row.
      questions: [countQuestions(caller)],
      assignments: [countAssignments(caller)],
      exams: countExams(caller),
      registration: registrationOf(caller.account),
    };
  },
});
