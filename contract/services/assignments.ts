/** Assignments: a chapter's worksheet, handed out to chosen students, answered by its date and reviewed with stars. */
import { adds, as, does, type Row, reads, service, sets, takesBack } from '../service.ts';
import { type Chapter, type ChapterFile, chapterFields, chapterFileFields } from './courses.ts';

export const limits = { files: 5, title: 50, text: 500 } as const;
/** Pages send it as `section`, for all places of the student. */
export const everySection = '-1';
const title = `title:words${limits.title}` as const;
const instructions = `instructions:text${limits.text}` as const;

/** `submitted` and `reviewed`: "3/12", three of the twelve students. `place`: a class with its section, "7-B". */
const assignments =
  'id title subject place due submitted reviewed author classId _ created instructions mayChange:yes key=xd';
/** An assignment as one student has it. `open`: an answer is expected. `submission`: names that student's part in calls. */
const given =
  'id title subject _ due submitted? remark _ _ _ created state:open-N|sent-S|accepted-Y rating# instructions key=xd submission=xd4';
/**
 * `open`: for the staff nothing was submitted, or it was given back. For a student nothing was reviewed yet: what was given
 * back is `sent` there.
 */
const submissions = '_ state:open-N|sent-S|accepted-Y student text files comment rating# account key=xd';

export type AssignmentRow = Row<typeof assignments>;
export type GivenRow = Row<typeof given>;
export type SubmissionRow = Row<typeof submissions>;
const choice = 'id name key=xd';

export const assignmentService = service('dwrElearningService', {
  chaptersAndPlaces: reads('getSubDta', 'staff', 'subject:learningSubject $bid $oid $otype $eovid $role', {
    chapters: as<Pick<Chapter, 'id' | 'key' | 'name'>[]>('chptr', chapterFields),
    /** The classes that study it, each with its section. */
    places: `schRes: ${choice}`,
  }),
  /** The files of a chapter that have the tag "Assignment". */
  worksheets: reads('getChpAsmt', 'staff', 'chapter:chapter', { worksheets: `schRes: ${choice}` }),
  students: reads('getSecStu', 'staff', 'place:place', { students: `schRes: ${choice}` }),

  addAssignment: adds(
    'addAsmt',
    'staff',
    `subject:learningSubject chapter:chapter file:chapterFile due place:place ${instructions} $eovid $name ${title} label? students:student[] subjectName? $bid $otype`,
  ),
  /** All that run, or what is over of a month. */
  assignments: reads('getAsmt', 'staff', 'kind:running-A|over-I $bid $eovid month $role', {
    assignments: `schRes: ${assignments}`,
  }),
  assignment: reads('getAsmtDta', ['staff', 'student'], '$bid assignment:assignment $otype', {
    assignments: `schRes: ${assignments}`,
    files: as<Pick<ChapterFile, 'key' | 'name' | 'size' | 'file' | 'duration'>[]>('nts', chapterFileFields),
    /** Students get their own alone. */
    submissions: `subLst: ${submissions}`,
  }),
  /** A submission that is not `accepted` is given back to the student. */
  reviewSubmission: sets(
    'rvwAsmt',
    'staff',
    'accepted:yes rating:0|1|2|3|4|5 comment:text500 submission:submission $eovid $otype',
  ),
  /** `changed` and `seen`: as in `changeSummary` of the courses. */
  changeAssignment: sets('updAsmt', 'staff', `due ${instructions} ${title} assignment:assignment changed? seen[]`),
  /** `seen`: the row's `submitted`. Where more was handed in since, nothing is deleted: `changedMeanwhile`. */
  deleteAssignment: takesBack('delAsmt', 'staff', 'assignment:assignment seen?'),

  /** `open`: all that wait for an answer. Else those of a month: the submitted ones, or all. */
  givenAssignments: reads('getAsmtS', 'student', 'kind:open-P|submitted-S|all-A $eovid section? month', {
    assignments: `schRes: ${given}`,
  }),
  submitAssignment: does('asmtSbt', 'student', 'text files submission:submission $eovid'),
});
