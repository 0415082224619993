/**
 * Finds the records whose ids stand in a call, by the kinds that the method tables name. A finder returns undefined for
 * a record that the caller may not see, or a refusal that gives the reason. The call is refused then, before its
 * handler runs.
 */
import type { Refusal } from '../../contract/service.ts';
import { store } from '../store/store.ts';
import type { Caller } from './accounts.ts';
import { assignmentByKey, submissionByKey } from './assignments.ts';
import { batchOf, slotOf, teacherOf } from './batches.ts';
import { entryOf } from './calendar.ts';
import { classGroupOf, groupByKey } from './chat.ts';
import { classOf, sectionOf, sessionOf, subjectOf } from './classes.ts';
import { pageByKey } from './community.ts';
import { commentByKey, postByKey } from './community-posts.ts';
import { batchChapterOf, linkOf } from './course-links.ts';
import { chapterOf, colleagueOf, learningSubjectOf, lessonOf, topicOf } from './courses.ts';
import { documentOf, uploadOf } from './documents.ts';
import { anyFolderOf, folderOf, removableFileOf } from './drive.ts';
import { enquiryOf } from './enquiries.ts';
import { enrolmentOf } from './enrolments.ts';
import { draftByKey, examByKey } from './exams.ts';
import { chargeOf } from './fees.ts';
import { headSubjectOf } from './imports.ts';
import { bookingOf } from './ledger.ts';
import { markOf, termExamOf } from './marks.ts';
import { materialOf } from './material.ts';
import { cycleOf } from './meetings.ts';
import { noticeOf } from './notices.ts';
import { questionByKey as examQuestionOf, sectionByKey as examSectionOf } from './papers.ts';
import { paymentOf } from './payments.ts';
import { findForNewPhoto, findManagedOrRefuse, studentOf } from './people.ts';
import { placeOf } from './places.ts';
import { pollOf } from './polls.ts';
import { fellowOf } from './portal.ts';
import { contactOf, detailOf, ownPromotionOf, promotionOf } from './promotions.ts';
import { contributionByKey, ownCommentByKey, questionByKey } from './questions.ts';
import { ratingOf } from './ratings.ts';
import { receiptOf } from './receipts.ts';
import { routeOf, travellerOf } from './routes.ts';
import { answersByKey, sittingByKey } from './sittings.ts';
import { scheduledTest, testByKey, testQuestionByKey, writtenTest } from './tests.ts';
import { sheetByKey } from './tests-taken.ts';
import { categoryOf, libraryVideoOf } from './videos.ts';
import { partByKey, pictureByKey } from './website.ts';
import { submissionOf, worksheetOf } from './worksheets.ts';

interface Branch {
  id: number;
  name: string;
}

const finders = {
  assignment: assignmentByKey,
  batch: batchOf,
  /** The link between a batch and a chapter that is taught there. */
  batchChapter: batchChapterOf,
  booking: bookingOf,
  branch: ({ organisation }: Caller, id: string) =>
    store.one<Branch>('select id, name from branch where id = ? and organisation = ?', id, organisation),
  class: classOf,
  /** The chat group of a class or section. */
  classGroup: classGroupOf,
  chapter: chapterOf,
  /** Calls name a video by its plain id, but files and summaries by a key. The second argument is the kind of key. */
  chapterVideo: materialOf('video'),
  chapterFile: materialOf('file', 'chapter file'),
  colleague: colleagueOf,
  charge: chargeOf,
  /** A question, an answer or a comment below a chapter. */
  contribution: contributionByKey,
  cycle: cycleOf,
  document: documentOf,
  enquiry: enquiryOf,
  enrolment: enrolmentOf,
  /** An entry of the calendar. */
  entry: entryOf,
  exam: examByKey,
  /** The caller's own answers in an exam. */
  examAnswers: answersByKey,
  /** An unpublished exam that the caller wrote. */
  examDraft: draftByKey,
  examQuestion: examQuestionOf,
  examSection: examSectionOf,
  /** One student's part in an exam, for the teacher who checks the answers. */
  examSheet: sittingByKey,
  /** A person whose card the caller may open. */
  fellow: fellowOf,
  /** A folder of the drive, on any level. */
  anyFolder: anyFolderOf,
  /** A folder on the top level. Only these folders can be edited. */
  folder: folderOf,
  group: groupByKey,
  mark: markOf,
  /** A person whose details the caller may change. */
  member: findManagedOrRefuse,
  /** A learning subject of the head branch that the caller's branch can copy. */
  headSubject: headSubjectOf,
  learningSubject: learningSubjectOf,
  /** A whole chapter, or one topic of it. */
  lesson: lessonOf,
  libraryVideo: libraryVideoOf,
  notice: noticeOf,
  ownPromotion: ownPromotionOf,
  page: pageByKey,
  payment: paymentOf,
  place: placeOf,
  poll: pollOf,
  /** A person whose photo the caller may change. */
  photoOwner: findForNewPhoto,
  post: postByKey,
  postComment: commentByKey,
  promotion: promotionOf,
  promotionContact: contactOf,
  promotionDetail: detailOf,
  route: routeOf,
  /** A batch's copy of a test, with its own times. */
  scheduledTest,
  section: sectionOf,
  /** A question that somebody asked about a chapter. */
  question: questionByKey,
  ownQuestionComment: ownCommentByKey,
  rating: ratingOf,
  /** A file of the drive that the caller may remove. */
  removableFile: removableFileOf,
  receipt: receiptOf,
  session: sessionOf,
  student: studentOf,
  /** A weekly lesson in the timetable of a batch. */
  slot: slotOf,
  subject: subjectOf,
  /** A student's answer to an assignment. */
  submission: submissionByKey,
  /** The link between a learning subject and one of its authors. */
  subjectAuthor: linkOf('subject author'),
  /** The link between a learning subject and a class that studies it. */
  subjectClass: linkOf('subject class'),
  summary: materialOf('summary', 'summary'),
  termExam: termExamOf,
  /** The same people as `colleague`, but calls name a teacher by the plain id. */
  teacher: teacherOf,
  /** Either a `writtenTest` or a `scheduledTest`. */
  test: testByKey,
  testQuestion: testQuestionByKey,
  /** The caller's own answers in a test. */
  testSheet: sheetByKey,
  topic: topicOf,
  traveller: travellerOf,
  videoCategory: categoryOf,
  /** A file that the caller has uploaded and that no record uses yet. */
  upload: uploadOf,
  websiteAlbum: partByKey('album'),
  websiteBranch: partByKey('branch'),
  websiteDetail: partByKey('detail'),
  websitePicture: pictureByKey,
  websiteProgramme: partByKey('programme'),
  worksheet: worksheetOf,
  worksheetSubmission: submissionOf,
  /** A test as staff wrote it, not a batch's copy. */
  writtenTest,
};
type Finders = typeof finders;
/** The type of the record that a handler gets for each kind. */
export type Kinds = { [K in keyof Finders]: Exclude<NonNullable<ReturnType<Finders[K]>>, Refusal> };
export const findRecord = (kind: string, caller: Caller, id: string): unknown =>
  finders[kind as keyof Finders](caller, id);
