/**
 * The courses: subjects with their chapters and topics, what a chapter holds to read and see, which classes study a
 * subject, who writes it, and which chapters a batch takes.
 */
import { adds, as, reads, service, sets, takesBack, valued, type Wired } from '../service.ts';
import { chapterTestFields, type GivenChapterTest, type WrittenChapterTest } from './chapter-tests.ts';
import { questionRows } from './questions.ts';
import { type BatchTest, batchTestFields, type GivenTest, givenTestFields, type Test, testFields } from './tests.ts';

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
  files: number;
  videos: number;
}
const countsFields: Wired<Counts> = { files: 'ncnt', videos: 'vcnt' };
/** As those see it who write it. `key`, here and below: the id that calls take. */
export interface WrittenSubject extends Counts {
  id: number;
  key: string;
  name: string;
  /** `readColour` takes its name out. */
  colour: string;
  /** Names joined by ",", each escaped as in lists of files. */
  classes: string;
  authors: string;
  chapters: number;
}
const joiner = '@@';
export const toColour = (name: string) => joiner + name;
export const readColour = (text: string) => text.split(joiner)[1] ?? '';
const writtenSubjectFields: Wired<WrittenSubject> = {
  ...countsFields,
  id: 'subId',
  key: 'xs',
  colour: 'color',
  classes: 'cls',
  authors: 'author',
  chapters: 'ccnt',
};
/** As students see it: once for each class or batch in which they study it. */
export interface StudiedSubject extends Counts {
  id: number;
  key: string;
  name: string;
  colour: string;
  classId: number;
  classKey: string;
  className: string;
  sectionId: number | null;
  sectionKey: string | null;
  sectionName: string | null;
  chapters: number;
}
const studiedSubjectFields: Wired<StudiedSubject> = {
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
  /** Students find what is published. */
  published: boolean;
}
export const chapterFields: Wired<Chapter> = { ...countsFields, id: 'chapId', key: 'xc', published: 'pub:yes' };
export interface Topic {
  id: number;
  key: string;
  name: string;
}
const topicFields: Wired<Topic> = { id: 'topicId', key: 'xt' };
/** `topics`, here and below: what a text, file or video is about, as `contract/tags.ts` writes topics. */
export interface Summary {
  id: number;
  key: string;
  heading: string;
  text: string;
  topics: string | null;
}
const summaryFields: Wired<Summary> = { id: 'sumId', key: 'xs', text: 'desc', topics: 'tpc' };
export interface ChapterFile {
  id: number;
  key: string;
  name: string;
  size: number;
  /** Its id on the file server. */
  file: string;
  duration: string | null;
  tag: string | null;
  topics: string | null;
}
export const chapterFileFields: Wired<ChapterFile> = {
  id: 'noteId',
  key: 'xn',
  size: 'size:number',
  file: 'surl',
  duration: 'dur',
  topics: 'tpc',
};
/** A class or colleague that can be linked to a subject. What is linked has `linkId` and `link`, which ends it. */
export interface Candidate {
  name: string;
  id: number;
  key: string;
  linkId: number | null;
  link: string | null;
}
const candidateFields: Wired<Candidate> = { id: 'subId', key: 'xs', linkId: 'mapId', link: 'xm' };
export interface BatchChapter {
  name: string;
  id: number;
  key: string;
  linkId: number | null;
  link: string | null;
}
const batchChapterFields: Wired<BatchChapter> = { id: 'chapId', key: 'xc', linkId: 'mapId', link: 'xm' };
export interface Batch {
  name: string;
  id: number;
  key: string;
  classId: number;
  classKey: string;
  className: string;
}
const batchFields: Wired<Batch> = { id: 'chapId', key: 'xc', classId: 'clsId', classKey: 'xcl', className: 'clsName' };
/** What a search has found. */
interface Hit {
  name: string;
  /** The colour of its subject. */
  colour: string;
}
const hitFields: Wired<Hit> = { colour: 'flg' };
interface FoundChapter extends Hit {
  id: number;
  key: string;
}
const foundChapterFields: Wired<FoundChapter> = { ...hitFields, id: 'chapId', key: 'xc' };
interface FoundTopic extends Hit {
  id: number;
  key: string;
}
const foundTopicFields: Wired<FoundTopic> = { ...hitFields, id: 'topicId', key: 'xt' };
interface BatchSubject {
  name: string;
  id: number;
  key: string;
}
const batchSubjectFields: Wired<BatchSubject> = { id: 'subId', key: 'xs' };

/** What a creating method answers: the new record's plain id, and the id that calls take. */
const made = { id: as<number>('lastInsertId'), key: as<string>('xl') };
/** First and last day of an academic session, as students get them. */
export const toSessionDays = ({ starts, ends }: { starts: string; ends: string }) => starts + joiner + ends;
export const readSessionDays = (text: string) => text.split(joiner).filter(Boolean);
/** What calls about a chapter's videos say in `module`. */
export const videoModule = 'W';
const everybody = ['staff', 'student'] as const;

export const courseService = service('dwrElearningService', {
  /** What the caller writes. Whoever manages the courses gets all subjects of the branch. */
  subjects: reads('getSub', 'staff', '$oid $otype $eovid $bid $hbid $role', {
    subjects: as<WrittenSubject[]>('subList', writtenSubjectFields),
    /** The classes that can narrow the list. */
    classes: as<{ name: string }[]>('clsList'),
    /** Whether the caller manages all courses of the branch. */
    manages: valued('1/0', 'access'),
  }),
  addSubject: adds('addSub', 'learn', 'name:words50 $oid $otype colour', made),
  renameSubject: sets('editSub', 'learn', 'name:words50 subject:learningSubject'),
  deleteSubject: takesBack('deleteSub', 'learn', 'subject:learningSubject'),

  chapters: reads('getChap', 'staff', 'subject:learningSubject', {
    chapters: as<Chapter[]>('chapList', chapterFields),
    tests: as<Test[]>('asgnList', testFields),
  }),
  addChapter: adds('addChap', 'staff', 'name:words50 subject:learningSubject', made),
  renameChapter: sets('editChap', 'staff', 'name:words50 chapter:chapter'),
  deleteChapter: takesBack('deleteChap', 'staff', 'chapter:chapter'),
  publishChapter: sets('updChapPublish', 'staff', 'published:yes chapter:chapter'),

  topics: reads('getTopic', everybody, 'chapter:chapter', { topics: as<Topic[]>('topicList', topicFields) }),
  addTopic: adds('addTopic', 'staff', 'name:words50 chapter:chapter', made),
  renameTopic: sets('editTopic', 'staff', 'name:words50 topic:topic'),
  deleteTopic: takesBack('deleteTopic', 'staff', 'topic:topic'),

  studiedSubjects: reads('getStuSub', 'student', '$cid[] $sid[] $otype $bid', {
    subjects: as<StudiedSubject[]>('subList', studiedSubjectFields),
    /** `readSessionDays` reads it. */
    session: as<string | null>('sesDt'),
    /** Whether the institute wants questions about lessons from its students. */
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
   * All that a chapter holds, or what is about one of its topics. `context` and `chapter` repeat the key of `lesson`, and
   * `flag` is "A": pages send them, and the server needs none of them.
   */
  lesson: reads('getSum', everybody, 'lesson:lesson $role $eovid context flag chapter', {
    topics: as<Topic[]>('topicList', topicFields),
    summaries: as<Summary[]>('sumList', summaryFields),
    files: as<ChapterFile[]>('noteList', chapterFileFields),
    questions: `quesList: ${questionRows}`,
    /** In coaching institutes; a topic shows those of its chapter. */
    tests: as<(WrittenChapterTest | GivenChapterTest)[]>('asgnList', chapterTestFields),
    /** `video`, here and below: the id at the video site. */
    videos: 'vdoList: id video title time picture _ _ topics?',
  }),
  addSummary: adds('addSum', 'staff', 'heading:words100 text:words500 chapter:chapter topics:topic[]', made),
  /**
   * `changed`, here and below: the fields that were changed, and `seen` what stood there. A newer text is not written
   * over: `changedMeanwhile`.
   */
  changeSummary: sets(
    'editSum',
    'staff',
    'heading:words100 text:words500 summary:summary topics:topic[] changed? seen[]',
  ),
  deleteSummary: takesBack('deleteSum', 'staff', 'summary:summary'),
  addFile: adds('addNote', 'staff', 'chapter:chapter name:words100 size file duration $name tag topics:topic[]', made),
  changeFile: sets('updNotesName', 'staff', 'chapterFile:chapterFile name:words100 tag topics:topic[] changed? seen[]'),
  deleteFile: takesBack('deleteNote', 'staff', 'chapterFile:chapterFile'),
  addVideo: adds('addVdoUrl', 'staff', 'chapter:chapter video title:words200 picture module topics:topic[]', made),
  changeVideo: sets(
    'updVdoUrl',
    'staff',
    'video title:words200 picture module chapterVideo:chapterVideo topics:topic[] changed? seen[]',
  ),
  deleteVideo: takesBack('delVdoUrl', 'staff', 'chapterVideo:chapterVideo module'),

  classesOfSubject: reads('getClsSubMap', 'learn', 'subject:learningSubject $hbid $otype', {
    classes: as<Candidate[]>('subList', candidateFields),
  }),
  linkClass: adds('addClsSubMap', 'learn', 'schoolClass:class subject:learningSubject', made),
  unlinkClass: takesBack('removeClsSubMap', 'learn', 'subjectClass:subjectClass'),
  authorsOfSubject: reads('getSubOvMap', 'learn', 'subject:learningSubject $bid $otype', {
    authors: as<Candidate[]>('subList', candidateFields),
  }),
  linkAuthor: adds('addSubOvMap', 'learn', 'subject:learningSubject author:colleague $bid', made),
  unlinkAuthor: takesBack('delSubOvMap', 'learn', 'subjectAuthor:subjectAuthor'),

  batches: reads('getSecList', 'staff', '$bid $hbid $otype $eovid $role', {
    batches: as<Batch[]>('chapList', batchFields),
  }),
  subjectsOfBatch: reads('getBtcSubList', 'staff', 'schoolClass:class $oid $otype', {
    subjects: as<BatchSubject[]>('subList', batchSubjectFields),
  }),
  chaptersOfBatch: reads('getSubChapMap', 'staff', '$bid batch:section subject:learningSubject', {
    chapters: as<BatchChapter[]>('chapList', batchChapterFields),
    tests: as<BatchTest[]>('asgnList', batchTestFields),
  }),
  linkChapter: adds('addSecChpMap', 'learn', 'batch:section chapter:chapter $bid $otype', made),
  unlinkChapter: takesBack('removeSecChpMap', 'learn', 'batchChapter:batchChapter chapter batch'),

  /** What the home counts: for students only what concerns them. */
  figures: reads('getLmsStats', everybody, '$bid $oid $otype $eovid $role', {
    questions: 'grdList: pending# open#',
    assignments: 'subLst: active# total#',
    /** For staff a row for each state, "P" when published. For students one row: those that are active, then all. */
    exams: 'schRes: count# state',
    /** A student's registration number. */
    registration: as<string | null>('reg'),
  }),
});
