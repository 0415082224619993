/**
 * The courses: subjects with their chapters and topics, what a chapter holds to read and see, which classes study a
 * subject, who writes it, and which chapters a batch takes.
 */
import { as, reads, service, writes } from '../service.ts';
import type { GivenChapterTest, WrittenChapterTest } from './chapter-tests.ts';
import { questionRows } from './questions.ts';
import type { BatchTest, GivenTest, Test } from './tests.ts';

/** The colours of subjects, in the order in which new ones get them. */
export const colours = ['blueD', 'green', 'purple', 'pink', 'orange'] as const;
/** Under these a chapter's files are kept, in their order on the page; new files get one of `offeredTags`. */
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

/** What a subject or chapter holds. */
interface Counts {
  /** Files and videos. */
  ncnt: number;
  vcnt: number;
}
/** As those see it who write it. Fields that begin with x are the ids that calls take. */
export interface WrittenSubject extends Counts {
  subId: number;
  xs: string;
  name: string;
  /** The second part, after "@@", is the colour's name. */
  color: string;
  /** Names joined by ",", each escaped as in lists of files. */
  cls: string;
  author: string;
  /** Chapters */
  ccnt: number;
}
/** As students see it: once for each class or batch in which they study it. */
export interface StudiedSubject extends Counts {
  subId: number;
  xs: string;
  name: string;
  color: string;
  /** Class and section. */
  mapId: number;
  xm: string;
  mapName: string;
  secId: number | null;
  xsc: string | null;
  secName: string | null;
  ccnt: number;
}
export interface Chapter extends Counts {
  chapId: number;
  xc: string;
  name: string;
  /** "Y" published, "N" not: students find what is published. */
  pub: string;
}
export interface Topic {
  topicId: number;
  xt: string;
  name: string;
}
/** `tpc`, here and below: the topics that it is about, as `contract/tags.ts` writes them. */
export interface Summary {
  sumId: number;
  xs: string;
  heading: string;
  desc: string;
  tpc: string | null;
}
export interface ChapterFile {
  noteId: number;
  xn: string;
  name: string;
  size: string;
  /** Its id on the file server. */
  surl: string;
  dur: string | null;
  tag: string | null;
  tpc: string | null;
}
/** Something that can be linked to what is open: with `mapId` and `xm` it is. */
export interface Candidate {
  name: string;
  subId: number;
  xs: string;
  mapId: number | null;
  xm: string | null;
}
export interface BatchChapter {
  name: string;
  chapId: number;
  xc: string;
  mapId: number | null;
  xm: string | null;
}
export interface Batch {
  name: string;
  chapId: number;
  xc: string;
  clsId: number;
  xcl: string;
  clsName: string;
}
interface Hit {
  name: string;
  /** The colour of its subject. */
  flg: string;
}

/** What a creating method answers: the new record's plain id, and the id that calls take. */
const made = { id: as<number>('lastInsertId'), key: as<string>('xl') };
const everybody = ['staff', 'student'] as const;

export const courseService = service('dwrElearningService', {
  /** Those that the caller writes; whoever manages the courses gets all of the branch. */
  subjects: reads('getSub', 'staff', '$oid $otype $eovid $bid $hbid $role', {
    subjects: as<WrittenSubject[]>('subList'),
    /** The classes that can narrow the list. */
    classes: as<{ name: string }[]>('clsList'),
    /** "1": manages the courses. */
    manages: as<string>('access'),
  }),
  addSubject: writes('addSub', 'mLMS', 'name $oid $otype colour', made),
  renameSubject: writes('editSub', 'mLMS', 'name subject:learningSubject'),
  deleteSubject: writes('deleteSub', 'mLMS', 'subject:learningSubject'),

  chapters: reads('getChap', 'staff', 'subject:learningSubject', {
    chapters: as<Chapter[]>('chapList'),
    tests: as<Test[]>('asgnList'),
  }),
  addChapter: writes('addChap', 'staff', 'name subject:learningSubject', made),
  renameChapter: writes('editChap', 'staff', 'name chapter:chapter'),
  deleteChapter: writes('deleteChap', 'staff', 'chapter:chapter'),
  publishChapter: writes('updChapPublish', 'staff', 'published:Y|N chapter:chapter'),

  topics: reads('getTopic', everybody, 'chapter:chapter', { topics: as<Topic[]>('topicList') }),
  addTopic: writes('addTopic', 'staff', 'name chapter:chapter', made),
  renameTopic: writes('editTopic', 'staff', 'name topic:topic'),
  deleteTopic: writes('deleteTopic', 'staff', 'topic:topic'),

  /** `session`: first and last day of the academic session, joined by "@@". */
  studiedSubjects: reads('getStuSub', 'student', '$cid[] $sid[] $otype $bid', {
    subjects: as<StudiedSubject[]>('subList'),
    session: as<string | null>('sesDt'),
  }),
  studiedChapters: reads('getChapS', 'student', 'subject:learningSubject section class $bid $eovid $otype', {
    chapters: as<Chapter[]>('chapList'),
    tests: as<GivenTest[]>('asgnList'),
  }),
  search: reads('getSearchRes', 'student', '$cid $sid $otype $bid text $eovid', {
    chapters: as<(Hit & { chapId: number; xc: string })[]>('chapList'),
    topics: as<(Hit & { topicId: number; xt: string })[]>('topicList'),
  }),

  /** All that a chapter holds; with a topic's id only what is about that topic. */
  lesson: reads('getSum', everybody, 'lesson:lesson $role $eovid context flag chapter', {
    topics: as<Topic[]>('topicList'),
    summaries: as<Summary[]>('sumList'),
    files: as<ChapterFile[]>('noteList'),
    questions: `quesList: ${questionRows}`,
    /** Those of the chapter, in coaching institutes. */
    tests: as<(WrittenChapterTest | GivenChapterTest)[]>('asgnList'),
    videos: 'vdoList: id video title time picture _ _ topics?',
  }),
  addSummary: writes('addSum', 'staff', 'heading text chapter:chapter topics:topic[]', made),
  /**
   * `changed`, here and below: the fields that were changed, and `seen` what stood there. A newer text is not written
   * over: `changedMeanwhile`.
   */
  changeSummary: writes('editSum', 'staff', 'heading text summary:summary topics:topic[] changed? seen[]'),
  deleteSummary: writes('deleteSum', 'staff', 'summary:summary'),
  addFile: writes('addNote', 'staff', 'chapter:chapter name size file duration $name tag topics:topic[]', made),
  changeFile: writes('updNotesName', 'staff', 'file:chapterFile name tag topics:topic[] changed? seen[]'),
  deleteFile: writes('deleteNote', 'staff', 'file:chapterFile'),
  addVideo: writes('addVdoUrl', 'staff', 'chapter:chapter video title picture place topics:topic[]', made),
  changeVideo: writes('updVdoUrl', 'staff', 'video title picture place id:video topics:topic[] changed? seen[]'),
  deleteVideo: writes('delVdoUrl', 'staff', 'id:video place'),

  classesOfSubject: reads('getClsSubMap', 'mLMS', 'subject:learningSubject $hbid $otype', {
    classes: as<Candidate[]>('subList'),
  }),
  linkClass: writes('addClsSubMap', 'mLMS', 'class:class subject:learningSubject', made),
  unlinkClass: writes('removeClsSubMap', 'mLMS', 'link:subjectClass'),
  authorsOfSubject: reads('getSubOvMap', 'mLMS', 'subject:learningSubject $bid $otype', {
    authors: as<Candidate[]>('subList'),
  }),
  linkAuthor: writes('addSubOvMap', 'mLMS', 'subject:learningSubject author:colleague $bid', made),
  unlinkAuthor: writes('delSubOvMap', 'mLMS', 'link:subjectAuthor'),

  batches: reads('getSecList', 'staff', '$bid $hbid $otype $eovid $role', { batches: as<Batch[]>('chapList') }),
  subjectsOfBatch: reads('getBtcSubList', 'staff', 'class:class $oid $otype', {
    subjects: as<{ name: string; subId: number; xs: string }[]>('subList'),
  }),
  chaptersOfBatch: reads('getSubChapMap', 'staff', '$bid batch:section subject:learningSubject', {
    chapters: as<BatchChapter[]>('chapList'),
    tests: as<BatchTest[]>('asgnList'),
  }),
  linkChapter: writes('addSecChpMap', 'mLMS', 'batch:section chapter:chapter $bid $otype', made),
  unlinkChapter: writes('removeSecChpMap', 'mLMS', 'link:batchChapter chapter batch'),

  /** What the home counts. Those of students have only what concerns them. */
  figures: reads('getLmsStats', everybody, '$bid $oid $otype $eovid $role', {
    /** Questions */
    questions: 'grdList: pending open',
    /** Assignments */
    assignments: 'subLst: active total',
    /** Exams: for staff a row for each state ("P" published), for students one row of active and all. */
    exams: 'schRes: count state',
    /** A student's registration number. */
    registration: as<string | null>('reg'),
  }),
});
