/** Assignments: a chapter's worksheet, handed out to chosen students, answered by its date and reviewed with stars. */
import { adds, as, does, type Row, reads, service, sets, takesBack } from '../service.ts';
import { type Chapter, type ChapterFile, chapterFields, chapterFileFields } from './courses.ts';

export const limits = { files: 5, title: 50, text: 500 } as const;
const title = `title:words${limits.title}` as const;
const instructions = `instructions:text${limits.text}` as const;

/** `submitted` and `reviewed` are texts as "3/12"; `place` is a class with its section. */
const assignments =
  'id title subject place due submitted reviewed author classId _ created instructions mayChange key=xd';
/**
 * As one student has it: `state` is "N" while an answer is expected, "S" once it was sent and "Y" when it was accepted.
 * `submission` names the student's own part in calls.
 */
const given = 'id title subject _ due submitted? remark _ _ _ created state rating instructions key=xd submission=xd4';
/** `state` "N": for the staff nothing has been submitted, for a student nothing reviewed. */
const submissions = '_ state student text files comment rating account key=xd';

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
  /** The worksheets of a chapter. */
  worksheets: reads('getChpAsmt', 'staff', 'chapter:chapter', { worksheets: `schRes: ${choice}` }),
  students: reads('getSecStu', 'staff', 'place:place', { students: `schRes: ${choice}` }),

  addAssignment: adds(
    'addAsmt',
    'staff',
    `subject:learningSubject chapter:chapter file:chapterFile due place:place ${instructions} $eovid $name ${title} label? students:student[] subjectName? $bid $otype`,
  ),
  /** `kind`: "A" those that run, "I" those of a month that are over. */
  assignments: reads('getAsmt', 'staff', 'kind $bid $eovid month $role', { assignments: `schRes: ${assignments}` }),
  assignment: reads('getAsmtDta', ['staff', 'student'], '$bid assignment:assignment $otype', {
    assignments: `schRes: ${assignments}`,
    files: as<Pick<ChapterFile, 'key' | 'name' | 'size' | 'file' | 'duration'>[]>('nts', chapterFileFields),
    /** Students get their own alone. */
    submissions: `subLst: ${submissions}`,
  }),
  /** `state`: "Y" accepts it, "N" gives it back. */
  reviewSubmission: sets(
    'rvwAsmt',
    'staff',
    'state:Y|N rating:0|1|2|3|4|5 comment:text500 submission:submission $eovid $otype',
  ),
  /** `changed`: the fields that were changed, so that two who edit an assignment lose nothing. */
  changeAssignment: sets('updAsmt', 'staff', `due ${instructions} ${title} assignment:assignment changed? seen[]`),
  /** `seen`: the row's `submitted`, so that nobody's work goes unseen. */
  deleteAssignment: takesBack('delAsmt', 'staff', 'assignment:assignment seen?'),

  /** `kind`: "P" what waits for an answer, "S" what was submitted, "A" all; the last two of a month. */
  givenAssignments: reads('getAsmtS', 'student', 'kind $eovid section? month', { assignments: `schRes: ${given}` }),
  submitAssignment: does('asmtSbt', 'student', 'text files submission:submission $eovid'),
});
