/**
 * The courses of the learning page: subjects with their chapters and topics, and the summaries, files and videos of a
 * chapter. Subjects are linked to the classes that study them and to the staff who write them, chapters to batches.
 */
import { adds, as, reads, service, sets, takesBack, valued, type WireNames } from '../service.ts';
import { chapterTestFields, type GivenChapterTest, type WrittenChapterTest } from './chapter-tests.ts';
import { questionColumns } from './questions.ts';
import { type BatchTest, batchTestFields, type GivenTest, givenTestFields, type Test, testFields } from './tests.ts';

/** The colours of subjects, in the order in which new ones get them. */
export const colours = ['blueD', 'green', 'purple', 'pink', 'orange'] as const;
/** The tags under which a chapter's files are grouped, in the order of the page. Forms offer only `offeredTags`. */
export const fileTags = [
  'NCERT Book',
  'NCERT Solution',
  'Notes',
  'Assignment',
  'Book',
  'Solution',
  'Revision Notes',
  'Practice Question',
] as const;
export const offeredTags = ['Notes', 'Assignment', 'Book', 'Solution', 'NCERT Book', 'NCERT Solution'] as const;

/** How many files and videos a subject or chapter has. */
interface Counts {
  files: number;
  videos: number;
}
/** `WireNames` lists only the fields that have another name on the wire. */
const countsFields: WireNames<Counts> = { files: 'ncnt', videos: 'vcnt' };
/**
 * A subject as staff get it. `key`, here and in the other records, is what calls send: the signed id, but for classes and
 * batches the plain one.
 */
export interface WrittenSubject extends Counts {
  id: number;
  key: string;
  name: string;
  /** The colour's name behind a joiner, "@@green". `readColour` returns the name. */
  colour: string;
  /** `classes` and `authors` are names, joined by ",". `escapeName` escapes the commas within a name. */
  classes: string;
  authors: string;
  chapters: number;
}
const joiner = '@@';
export const toColour = (name: string) => joiner + name;
export const readColour = (text: string) => text.split(joiner)[1] ?? '';
const writtenSubjectFields: WireNames<WrittenSubject> = {
  ...countsFields,
  id: 'subId',
  key: 'xs',
  colour: 'color',
  classes: 'cls',
  authors: 'author',
  chapters: 'ccnt',
};
/** A subject as students get it. The list has a row for each class or batch in which the student learns the subject. */
export interface StudiedSubject extends Counts {
  id: number;
  key: string;
  name: string;
  /** One of `colours`. */
  colour: string;
  classId: number;
  classKey: string;
  className: string;
  sectionId: number | null;
  sectionKey: string | null;
  sectionName: string | null;
  chapters: number;
}
const studiedSubjectFields: WireNames<StudiedSubject> = {
  ...countsFields,
  id: 'subId',
  key: 'xs',
  colour: 'color',
  classId: 'mapId',
  classKey: 'xm',
  className: 'mapName',
  sectionId: 'secId',
  sectionKey: 'xsc',
  sectionName: 'secName',
  chapters: 'ccnt',
};
export interface Chapter extends Counts {
  id: number;
  key: string;
  name: string;
  /** Students see only published chapters. */
  published: boolean;
}
export const chapterFields: WireNames<Chapter> = { ...countsFields, id: 'chapId', key: 'xc', published: 'pub:yes' };
export interface Topic {
  id: number;
  key: string;
  name: string;
}
const topicFields: WireNames<Topic> = { id: 'topicId', key: 'xt' };
/** `topics`, here and in the other records: the topics that the record is about, as one text of `contract/tags.ts`. */
export interface Summary {
  id: number;
  key: string;
  heading: string;
  text: string;
  topics: string | null;
}
const summaryFields: WireNames<Summary> = { id: 'sumId', key: 'xs', text: 'desc', topics: 'tpc' };
export interface ChapterFile {
  id: number;
  key: string;
  name: string;
  size: number;
  /** Its id on the file server. */
  file: string;
  /** The length of a recording as "mm:ss", and empty for other files. */
  duration: string | null;
  tag: string | null;
  topics: string | null;
}
export const chapterFileFields: WireNames<ChapterFile> = {
  id: 'noteId',
  key: 'xn',
  size: 'size:number',
  file: 'surl',
  duration: 'dur',
  topics: 'tpc',
};
/** A class or colleague that can be linked to a subject. Without a link, `linkId` and `linkKey` are null. */
export interface Candidate {
  name: string;
  id: number;
  key: string;
  linkId: number | null;
  linkKey: string | null;
}
const candidateFields: WireNames<Candidate> = { id: 'subId', key: 'xs', linkId: 'mapId', linkKey: 'xm' };
/** A chapter that can be linked to a batch. Without a link, `linkId` and `linkKey` are null. */
export interface BatchChapter {
  name: string;
  id: number;
  key: string;
  linkId: number | null;
  linkKey: string | null;
}
const batchChapterFields: WireNames<BatchChapter> = { id: 'chapId', key: 'xc', linkId: 'mapId', linkKey: 'xm' };
/** A batch with the course to which it belongs: `classId`, `classKey` and `className`. */
export interface Batch {
  name: string;
  id: number;
  key: string;
  classId: number;
  classKey: string;
  className: string;
  /** Whether the last day of the batch has passed. */
  ended: boolean;
}
const batchFields: WireNames<Batch> = {
  id: 'chapId',
  key: 'xc',
  classId: 'clsId',
  classKey: 'xcl',
  className: 'clsName',
};
/** A chapter or topic that a search has found. */
interface Hit {
  name: string;
  /** The colour of its subject. */
  colour: string;
}
const hitFields: WireNames<Hit> = { colour: 'flg' };
interface FoundChapter extends Hit {
  id: number;
  key: string;
}
const foundChapterFields: WireNames<FoundChapter> = { ...hitFields, id: 'chapId', key: 'xc' };
interface FoundTopic extends Hit {
  id: number;
  key: string;
}
const foundTopicFields: WireNames<FoundTopic> = { ...hitFields, id: 'topicId', key: 'xt' };
interface BatchSubject {
  name: string;
  id: number;
  key: string;
}
const batchSubjectFields: WireNames<BatchSubject> = { id: 'subId', key: 'xs' };

/** The reply of methods that add a record: its plain id, and the key that calls send. */
const added = { id: as<number>('lastInsertId'), key: as<string>('xl') };
/** The first and last day of an academic session as one text, "2026-04-01@@2027-03-31". */
export const toSessionDays = ({ starts, ends }: { starts: string; ends: string }) => starts + joiner + ends;
export const readSessionDays = (text: string) => text.split(joiner).filter(Boolean);
/** Calls about a chapter's videos send this as `module`. The server ignores it. */
export const videoModule = 'W';
const everybody = ['staff', 'student'] as const;

/** The letters for the state of an exam, in the staff's `figures` and in the database. */
export const examStateLetters = { draft: 'D', published: 'P' } as const;
/** The exams of a student in `figures`. */
interface StudentExams {
  /** How many are not over. */
  active: number;
  total: number;
}
/**
 * The reply `figures` has the columns `count` and `state` for exams, which fit the figures of the staff. A student with 2
 * active exams of 5 gets them as `{ count: 2, state: '5' }`. `readStudentExams` reads them.
 */
export const toStudentExams = ({ active, total }: StudentExams) => [{ count: active, state: String(total) }];
export const readStudentExams = ([row]: readonly { count: number; state: string }[]): StudentExams => ({
  active: row?.count ?? 0,
  total: Number(row?.state ?? 0),
});

export const courseService = service('dwrElearningService', {
  /** The subjects of which the caller is an author. Those who manage the courses get all subjects of the branch. */
  subjects: reads('getSub', 'staff', '$oid $otype $eovid $bid $hbid $role', {
    subjects: as<WrittenSubject[]>('subList', writtenSubjectFields),
    /** The classes by which the list can be filtered. */
    classes: as<{ name: string }[]>('clsList'),
    /** Whether the caller manages all courses of the branch. */
    manages: valued('1/0', 'access'),
  }),
  addSubject: adds('addSub', 'learn', 'name:words50 $oid $otype colour', added),
  renameSubject: sets('editSub', 'learn', 'name:words50 subject:learningSubject'),
  deleteSubject: takesBack('deleteSub', 'learn', 'subject:learningSubject'),

  chapters: reads('getChap', 'staff', 'subject:learningSubject', {
    chapters: as<Chapter[]>('chapList', chapterFields),
    tests: as<Test[]>('asgnList', testFields),
  }),
  addChapter: adds('addChap', 'staff', 'name:words50 subject:learningSubject', added),
  renameChapter: sets('editChap', 'staff', 'name:words50 chapter:chapter'),
  deleteChapter: takesBack('deleteChap', 'staff', 'chapter:chapter'),
  publishChapter: sets('updChapPublish', 'staff', 'published:yes chapter:chapter'),

  topics: reads('getTopic', everybody, 'chapter:chapter', { topics: as<Topic[]>('topicList', topicFields) }),
  addTopic: adds('addTopic', 'staff', 'name:words50 chapter:chapter', added),
  renameTopic: sets('editTopic', 'staff', 'name:words50 topic:topic'),
  deleteTopic: takesBack('deleteTopic', 'staff', 'topic:topic'),

  studiedSubjects: reads('getStuSub', 'student', '$cid[] $sid[] $otype $bid', {
    subjects: as<StudiedSubject[]>('subList', studiedSubjectFields),
    /** The days of the academic session, for `readSessionDays`. */
    session: as<string | null>('sesDt'),
    /** Whether students of this institute may ask questions about lessons. */
    asks: valued('yes', 'xl'),
  }),
  studiedChapters: reads('getChapS', 'student', 'subject:learningSubject section class $bid $eovid $otype', {
    chapters: as<Chapter[]>('chapList', chapterFields),
    tests: as<GivenTest[]>('asgnList', givenTestFields),
  }),
  search: reads('getSearchRes', 'student', '$cid $sid $otype $bid text $eovid', {
    chapters: as<FoundChapter[]>('chapList', foundChapterFields),
    topics: as<FoundTopic[]>('topicList', foundTopicFields),
  }),

  /**
   * The content of a chapter, or the part of it that is about one topic. Pages also send the key of `lesson` as
   * `context` and `chapter`, and "A" as `flag`: the server ignores these.
   */
  lesson: reads('getSum', everybody, 'lesson:lesson $role $eovid context flag chapter', {
    topics: as<Topic[]>('topicList', topicFields),
    summaries: as<Summary[]>('sumList', summaryFields),
    files: as<ChapterFile[]>('noteList', chapterFileFields),
    questions: `quesList: ${questionColumns}`,
    /** Only coaching institutes have these. A topic gets the tests of its chapter. */
    tests: as<(WrittenChapterTest | GivenChapterTest)[]>('asgnList', chapterTestFields),
    /** `video`, here and in the calls below: the video's id at the video site. */
    videos: 'vdoList: id video title time picture _ _ topics?',
  }),
  addSummary: adds('addSum', 'staff', 'heading:words100 text:words500 chapter:chapter topics:topic[]', added),
  /**
   * `changed`, here and below: the names of the changed fields. `seen`: their values before. If a colleague has changed
   * one of them since, the call is refused with `changedMeanwhile`.
   */
  changeSummary: sets(
    'editSum',
    'staff',
    'heading:words100 text:words500 summary:summary topics:topic[] changed? seen[]',
  ),
  deleteSummary: takesBack('deleteSum', 'staff', 'summary:summary'),
  addFile: adds('addNote', 'staff', 'chapter:chapter name:words100 size file duration $name tag topics:topic[]', added),
  changeFile: sets('updNotesName', 'staff', 'chapterFile:chapterFile name:words100 tag topics:topic[] changed? seen[]'),
  deleteFile: takesBack('deleteNote', 'staff', 'chapterFile:chapterFile'),
  addVideo: adds('addVdoUrl', 'staff', 'chapter:chapter video title:words200 picture module topics:topic[]', added),
  changeVideo: sets(
    'updVdoUrl',
    'staff',
    'video title:words200 picture module chapterVideo:chapterVideo topics:topic[] changed? seen[]',
  ),
  deleteVideo: takesBack('delVdoUrl', 'staff', 'chapterVideo:chapterVideo module'),

  classesOfSubject: reads('getClsSubMap', 'learn', 'subject:learningSubject $hbid $otype', {
    classes: as<Candidate[]>('subList', candidateFields),
  }),
  linkClass: adds('addClsSubMap', 'learn', 'schoolClass:class subject:learningSubject', added),
  unlinkClass: takesBack('removeClsSubMap', 'learn', 'subjectClass:subjectClass'),
  authorsOfSubject: reads('getSubOvMap', 'learn', 'subject:learningSubject $bid $otype', {
    authors: as<Candidate[]>('subList', candidateFields),
  }),
  linkAuthor: adds('addSubOvMap', 'learn', 'subject:learningSubject author:colleague $bid', added),
  unlinkAuthor: takesBack('delSubOvMap', 'learn', 'subjectAuthor:subjectAuthor'),

  batches: reads('getSecList', 'staff', '$bid $hbid $otype $eovid $role', {
    batches: as<Batch[]>('chapList', batchFields),
  }),
  /** The subjects of a batch's course. */
  subjectsOfBatch: reads('getBtcSubList', 'staff', 'course:class $oid $otype', {
    subjects: as<BatchSubject[]>('subList', batchSubjectFields),
  }),
  chaptersOfBatch: reads('getSubChapMap', 'staff', '$bid batch:section subject:learningSubject', {
    chapters: as<BatchChapter[]>('chapList', batchChapterFields),
    tests: as<BatchTest[]>('asgnList', batchTestFields),
  }),
  linkChapter: adds('addSecChpMap', 'learn', 'batch:section chapter:chapter $bid $otype', added),
  /** Pages also send the keys of the chapter and the batch. The server ignores them. */
  unlinkChapter: takesBack('removeSecChpMap', 'learn', 'batchChapter:batchChapter chapter batch'),

  /** The figures of the home's counters. Students get the figures of their own questions, assignments and exams. */
  figures: reads('getLmsStats', everybody, '$bid $oid $otype $eovid $role', {
    /** `open`: the questions that nobody has closed. `pending`: those of them that nobody has answered. */
    questions: 'grdList: pending# open#',
    assignments: 'subLst: active# total#',
    /**
     * For staff a row for each state, with its letter from `examStateLetters`. For students a single row, which
     * `readStudentExams` reads.
     */
    exams: 'schRes: count# state',
    /** A student's registration number. */
    registration: as<string | null>('reg'),
  }),
});
