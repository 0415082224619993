/**
 * Assignments. A teacher hands out a worksheet to chosen students, who answer it by a date. The teacher reviews each
 * answer with stars. The worksheet is a file of a chapter. The worksheets in `worksheets.ts` are something else: games
 * and colourings for primary classes.
 */
import { adds, as, columnList, does, type Row, reads, service, sets, takesBack } from '../service.ts';
import { type Chapter, type ChapterFile, chapterFields, chapterFileFields } from './courses.ts';

export const limits = { files: 5, title: 50, text: 500 } as const;
/** The value of `section` for all classes and batches of the student. */
export const everySection = '-1';
const title = `title:words${limits.title}` as const;
const instructions = `instructions:text${limits.text}` as const;

/**
 * An assignment as staff get it. `submitted` and `reviewed`: "3/12", three of the twelve students. `place`: a class
 * with its section, "7-B".
 */
const assignments =
  'id title subject place due submitted reviewed author classId _ created instructions mayChange:yes key=xd';
/** An assignment as one of its students gets it. */
const given = columnList(
  'id',
  'title',
  'subject',
  '_',
  'due',
  /** When the student sent the answer. */
  'submitted?',
  /** The teacher's remark. */
  'remark',
  '_',
  '_',
  '_',
  'created',
  /** `open` while the student has to send an answer. */
  'state:open-N|sent-S|accepted-Y',
  'rating#',
  'instructions',
  'key=xd',
  /** The key of this student's answer, which calls send. */
  'submission=xd4',
);
/**
 * A student's answer to an assignment. What its `state` says depends on who reads it:
 *
 *              staff                                  the student
 *   open       the student has to send an answer      the teacher has not reviewed the answer
 *   sent       the teacher has to review the answer   the answer was given back
 *   accepted   the answer was accepted                the answer was accepted
 */
const submissions = '_ state:open-N|sent-S|accepted-Y student text files comment rating# account key=xd';

export type AssignmentRow = Row<typeof assignments>;
export type GivenRow = Row<typeof given>;
export type SubmissionRow = Row<typeof submissions>;
/** All that a teacher reads of an answer before reviewing it: "sent 3 Well done", and the answer itself. */
export const reviewedText = ({
  state,
  rating,
  comment,
  text,
  files,
}: Omit<SubmissionRow, 'student' | 'account' | 'key'>) => [state, rating, comment, text, files].join(' ');
/** For staff: whether the student has to send an answer, or a new one because the first was given back. */
export const isAwaited = ({ state }: SubmissionRow) => state === 'open';
/** For the student: whether the teacher has reviewed the answer. */
export const isReviewed = ({ state }: SubmissionRow) => state !== 'open';
/** An option of a select field, such as a class or a worksheet. */
const choice = 'id name key=xd';
const assigned = 'subject:learningSubject chapter:chapter file:chapterFile due place:place';

export const assignmentService = service('dwrElearningService', {
  chaptersAndPlaces: reads('getSubDta', 'staff', 'subject:learningSubject $bid $oid $otype $eovid $role', {
    chapters: as<Pick<Chapter, 'id' | 'key' | 'name'>[]>('chptr', chapterFields),
    /** The sections of the classes that study the subject. */
    places: `schRes: ${choice}`,
  }),
  /** The files of a chapter that have the tag "Assignment". */
  worksheets: reads('getChpAsmt', 'staff', 'chapter:chapter', { worksheets: `schRes: ${choice}` }),
  students: reads('getSecStu', 'staff', 'place:place', { students: `schRes: ${choice}` }),

  /** The server ignores `label` and `subjectName`. */
  addAssignment: adds(
    'addAsmt',
    'staff',
    `${assigned} ${instructions} $eovid $name ${title} label? students:student[] subjectName? $bid $otype`,
  ),
  /** `over`: the assignments of one month that are over. `month` is the first day of that month. */
  assignments: reads('getAsmt', 'staff', 'kind:running-A|over-I $bid $eovid month $role', {
    assignments: `schRes: ${assignments}`,
  }),
  assignment: reads('getAsmtDta', ['staff', 'student'], '$bid assignment:assignment $otype', {
    assignments: `schRes: ${assignments}`,
    files: as<Pick<ChapterFile, 'key' | 'name' | 'size' | 'file' | 'duration'>[]>('nts', chapterFileFields),
    /** A student gets only their own submission. */
    submissions: `subLst: ${submissions}`,
  }),
  /**
   * If `accepted` is false, the answer is given back to the student. `seen` is the `reviewedText` that the teacher saw
   * before. If it has changed since, the call is refused with `changedMeanwhile`.
   */
  reviewSubmission: sets(
    'rvwAsmt',
    'staff',
    'accepted:yes rating:0|1|2|3|4|5 comment:text500 submission:submission $eovid $otype seen?',
  ),
  /**
   * `changed`: the names of the changed fields. `seen`: their values before. If a colleague has changed one of them
   * since, the call is refused with `changedMeanwhile`.
   */
  changeAssignment: sets('updAsmt', 'staff', `due ${instructions} ${title} assignment:assignment changed? seen[]`),
  /**
   * `seen`: the row's `submitted`, as it was shown. If more students have submitted since, nothing is deleted, and the
   * call is refused with `changedMeanwhile`.
   */
  deleteAssignment: takesBack('delAsmt', 'staff', 'assignment:assignment seen?'),

  /**
   * `open`: all assignments that wait for an answer. `submitted` and `all`: those of one month, of which `month` is the
   * first day.
   */
  givenAssignments: reads('getAsmtS', 'student', 'kind:open-P|submitted-S|all-A $eovid section? month', {
    assignments: `schRes: ${given}`,
  }),
  submitAssignment: does('asmtSbt', 'student', 'text files submission:submission $eovid'),
});
