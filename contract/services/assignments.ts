/** Assignments: a chapter's worksheet, handed out to chosen students, answered by its date and reviewed with stars. */
import { as, method, type Row, service } from '../service.ts';
import type { ChapterFile } from './courses.ts';

export const limits = { files: 5, title: 50, text: 500 } as const;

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
  getSubDta: method('staff', 'subject:learningSubject $bid $oid $otype $eovid $role', {
    chptr: as<{ chapId: number; xc: string; name: string }[]>(),
    /** The classes that study it, each with its section. */
    schRes: choice,
  }),
  /** The worksheets of a chapter. */
  getChpAsmt: method('staff', 'chapter:chapter', { schRes: choice }),
  getSecStu: method('staff', 'place:place', { schRes: choice }),

  addAsmt: method(
    'staff',
    'subject:learningSubject chapter:chapter file:chapterFile due place:place instructions $eovid $name title label? students:student[] subjectName? $bid $otype',
  ),
  /** `kind`: "A" those that run, "I" those of a month that are over. */
  getAsmt: method('staff', 'kind $bid $eovid month $role', { schRes: assignments }),
  getAsmtDta: method(['staff', 'student'], '$bid assignment:assignment $otype', {
    schRes: assignments,
    nts: as<Pick<ChapterFile, 'xn' | 'name' | 'size' | 'surl' | 'dur'>[]>(),
    /** Students get their own alone. */
    subLst: submissions,
  }),
  /** `state`: "Y" accepts it, "N" gives it back. */
  rvwAsmt: method('staff', 'state rating comment submission:submission $eovid $otype'),
  /** `changed`: the fields that were changed, so that two who edit an assignment lose nothing. */
  updAsmt: method('staff', 'due instructions title assignment:assignment changed?'),
  delAsmt: method('staff', 'assignment:assignment'),

  /** `kind`: "P" what waits for an answer, "S" what was submitted, "A" all; the last two of a month. */
  getAsmtS: method('student', 'kind $eovid section? month', { schRes: given }),
  asmtSbt: method('student', 'text files submission:submission $eovid'),
});
