/**
 * The courses: subjects with their chapters and topics, what a chapter holds to read and see, which classes study a
 * subject, who writes it, and which chapters a batch takes.
 */
import { as, method, service } from '../service.ts';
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

/** A colleague has written there since the form was opened. */
export const changedMeanwhile = 1005;
/** What a creating method answers: the new record's plain id, and the id that calls take. */
const made = { lastInsertId: as<number>(), xl: as<string>() };
const everybody = ['staff', 'student'] as const;

export const courseService = service('dwrElearningService', {
  /** Those that the caller writes; whoever manages the courses gets all of the branch. */
  getSub: method('staff', '$oid $otype $eovid $bid $hbid $role', {
    subList: as<WrittenSubject[]>(),
    /** The classes that can narrow the list. */
    clsList: as<{ name: string }[]>(),
    /** "1": manages the courses. */
    access: as<string>(),
  }),
  addSub: method('mLMS', 'name $oid $otype colour', made),
  editSub: method('mLMS', 'name subject:learningSubject'),
  deleteSub: method('mLMS', 'subject:learningSubject'),

  getChap: method('staff', 'subject:learningSubject', {
    chapList: as<Chapter[]>(),
    asgnList: as<Test[]>(),
  }),
  addChap: method('staff', 'name subject:learningSubject', made),
  editChap: method('staff', 'name chapter:chapter'),
  deleteChap: method('staff', 'chapter:chapter'),
  updChapPublish: method('staff', 'published chapter:chapter'),

  getTopic: method(everybody, 'chapter:chapter', { topicList: as<Topic[]>() }),
  addTopic: method('staff', 'name chapter:chapter', made),
  editTopic: method('staff', 'name topic:topic'),
  deleteTopic: method('staff', 'topic:topic'),

  /** `sesDt`: first and last day of the academic session, joined by "@@". */
  getStuSub: method('student', '$cid[] $sid[] $otype $bid', {
    subList: as<StudiedSubject[]>(),
    sesDt: as<string | null>(),
  }),
  getChapS: method('student', 'subject:learningSubject section class $bid $eovid $otype', {
    chapList: as<Chapter[]>(),
    asgnList: as<GivenTest[]>(),
  }),
  getSearchRes: method('student', '$cid $sid $otype $bid text $eovid', {
    chapList: as<(Hit & { chapId: number; xc: string })[]>(),
    topicList: as<(Hit & { topicId: number; xt: string })[]>(),
  }),

  /** All that a chapter holds; with a topic's id only what is about that topic. */
  getSum: method(everybody, 'lesson:lesson $role $eovid context flag chapter', {
    topicList: as<Topic[]>(),
    sumList: as<Summary[]>(),
    noteList: as<ChapterFile[]>(),
    quesList: questionRows,
    asgnList: as<object[]>(),
    vdoList: 'id video title time picture _ _ topics?',
  }),
  addSum: method('staff', 'heading text chapter:chapter topics:topic[]', made),
  /**
   * `changed`, here and below: the fields that were changed, and `seen` what stood there. A newer text is not written
   * over: `changedMeanwhile`.
   */
  editSum: method('staff', 'heading text summary:summary topics:topic[] changed? seen[]'),
  deleteSum: method('staff', 'summary:summary'),
  addNote: method('staff', 'chapter:chapter name size file duration $name tag topics:topic[]', made),
  updNotesName: method('staff', 'file:chapterFile name tag topics:topic[] changed? seen[]'),
  deleteNote: method('staff', 'file:chapterFile'),
  addVdoUrl: method('staff', 'chapter:chapter video title picture place topics:topic[]', made),
  updVdoUrl: method('staff', 'video title picture place id:video topics:topic[] changed? seen[]'),
  delVdoUrl: method('staff', 'id:video place'),

  getClsSubMap: method('mLMS', 'subject:learningSubject $hbid $otype', { subList: as<Candidate[]>() }),
  addClsSubMap: method('mLMS', 'class:class subject:learningSubject', made),
  removeClsSubMap: method('mLMS', 'link:subjectClass'),
  getSubOvMap: method('mLMS', 'subject:learningSubject $bid $otype', { subList: as<Candidate[]>() }),
  addSubOvMap: method('mLMS', 'subject:learningSubject author:colleague $bid', made),
  delSubOvMap: method('mLMS', 'link:subjectAuthor'),

  getSecList: method('staff', '$bid $hbid $otype $eovid $role', { chapList: as<Batch[]>() }),
  getBtcSubList: method('staff', 'class:class $oid $otype', {
    subList: as<{ name: string; subId: number; xs: string }[]>(),
  }),
  getSubChapMap: method('staff', '$bid batch:section subject:learningSubject', {
    chapList: as<BatchChapter[]>(),
    asgnList: as<BatchTest[]>(),
  }),
  addSecChpMap: method('mLMS', 'batch:section chapter:chapter $bid $otype', made),
  removeSecChpMap: method('mLMS', 'link:batchChapter chapter batch'),

  /** What the home counts. Those of students have only what concerns them. */
  getLmsStats: method(everybody, '$bid $oid $otype $eovid $role', {
    /** Questions */
    grdList: 'pending open',
    /** Assignments */
    subLst: 'active total',
    /** Exams: for staff a row for each state ("P" published), for students one row of active and all. */
    schRes: 'count state',
    /** A student's registration number. */
    reg: as<string | null>(),
  }),
});
