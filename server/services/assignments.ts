/** The handlers of assignments. They check what teachers hand out and review, and what students submit. */
import { isDay } from '../../contract/dates.ts';
import { assignmentService, limits } from '../../contract/services/assignments.ts';
import {
  announce,
  assignmentRow,
  changeAssignment,
  currentText,
  givenInMonth,
  handedOutFile,
  handOut,
  isOpen,
  pastAssignments,
  removeAssignment,
  review,
  runningAssignments,
  studentsToChoose,
  studyPlaces,
  submissionsTo,
  submit,
  tellStudents,
  titleOf,
  waitingFor,
} from '../domain/assignments.ts';
import { withSeenChanges } from '../domain/changes.ts';
import { today } from '../domain/clock.ts';
import { chaptersOf } from '../domain/courses.ts';
import { ownFiles } from '../domain/files.ts';
import { materialIn } from '../domain/material.ts';
import { tellApart } from '../domain/namesakes.ts';
import { placeName } from '../domain/places.ts';
import { invalid, notAllowed, outdated, refuse } from '../domain/refusals.ts';
import { signedKey } from '../domain/secrets.ts';
import { serve } from '../remoting.ts';

/** Reads the fields of the form. Undefined if `due` is not a valid day; pages may add a time, "2027-04-01 23:59:59". */
function readFields({ title, instructions, due: dayAndTime }: Record<'title' | 'instructions' | 'due', string>) {
  const due = dayAndTime.slice(0, 10);
  return isDay(due) ? { title, instructions, due } : undefined;
}
const dueInPast = refuse('Date cannot be older');
const isFirstOfMonth = (day: string) => isDay(day) && day.endsWith('-01');

serve(assignmentService, {
  chaptersAndPlaces: (caller, { subject }) => ({
    chapters: chaptersOf(caller, subject.id),
    places: studyPlaces(caller, subject.id).map(place => ({
      id: place.id,
      name: placeName(place, '-'),
      // Calls take the plain id of a place.
      key: place.id,
    })),
  }),
  worksheets: (_, { chapter }) => ({
    worksheets: materialIn({ chapter: chapter.id, topic: null })
      .files.filter(({ tag }) => tag === 'Assignment')
      .map(({ id, name, key }) => ({ id: String(id), name, key })),
  }),
  students: (caller, { place }) => ({
    students: tellApart(studentsToChoose(caller, place)).map(({ id, name }) => ({
      id: String(id),
      name,
      key: signedKey('member', id),
    })),
  }),

  addAssignment(caller, { subject, chapter, file, place, students: chosen, ...typed }) {
    const fields = readFields(typed);
    if (!fields || chapter.subject !== subject.id || file.chapter !== chapter.id) return invalid;
    const classmates = new Set(studentsToChoose(caller, place).map(({ id }) => id));
    // A student may have left the class since the form was opened.
    const students = chosen.map(({ id }) => id).filter(id => classmates.has(id));
    if (!students.length) return invalid;
    if (fields.due < today()) return dueInPast;
    announce(caller, handOut(caller.account, { ...fields, material: file.id, place, students }));
    return {};
  },
  assignments(caller, { kind, month }) {
    if (kind === 'over' && !isFirstOfMonth(month)) return invalid;
    const rows = kind === 'over' ? pastAssignments(caller, month) : runningAssignments(caller);
    return { assignments: rows.map(row => assignmentRow(caller, row)) };
  },
  assignment(caller, { assignment }) {
    const { id, title: name, size, link: file, duration } = handedOutFile(assignment);
    return {
      assignments: [assignmentRow(caller, assignment)],
      files: [{ key: signedKey('chapter file', id), name, size, file, duration }],
      submissions: submissionsTo(caller, assignment),
    };
  },
  reviewSubmission(caller, { accepted, rating, comment, submission, seen }) {
    // A colleague has reviewed the answer since, or the student has sent a new one. The teacher has to see that first.
    if (seen && seen !== currentText(submission)) return outdated;
    // The student has not answered yet, or not again after the answer was given back.
    if (isOpen(submission)) return notAllowed;
    review(submission, { accepted, rating: Number(rating), comment });
    if (!accepted) {
      const text = `${titleOf(submission)}: please have another look at it. ${comment}`.trim();
      tellStudents(caller, [submission.account], text);
    }
    return {};
  },
  changeAssignment(_, { assignment, changed, seen, ...typed }) {
    const fields = readFields(typed);
    if (!fields) return invalid;
    const merged = withSeenChanges<typeof fields>(assignment, fields, changed, seen);
    if (!merged) return outdated;
    if (merged.due !== assignment.due && merged.due < today()) return dueInPast;
    changeAssignment(assignment, merged);
    return {};
  },
  deleteAssignment(caller, { assignment, seen }) {
    // `seen` is the number of submissions that the page shows, such as "3/12". More students may have submitted since.
    if (seen && seen !== assignmentRow(caller, assignment).submitted) return outdated;
    removeAssignment(caller, assignment);
    return {};
  },

  /** The assignments that a student was given. */
  givenAssignments(caller, { kind, month }) {
    if (kind === 'open') return { assignments: waitingFor(caller) };
    if (!isFirstOfMonth(month)) return invalid;
    return { assignments: givenInMonth(caller, month, { onlySubmitted: kind === 'submitted' }) };
  },
  submitAssignment(caller, { text: typed, files: attached, submission }) {
    const text = typed.trim();
    const files = ownFiles(caller, attached, limits.files);
    if (files === undefined || text.length > limits.text) return invalid;
    const isEmpty = !text && !files;
    if (isEmpty) return invalid;
    if (!isOpen(submission)) return refuse('You have submitted this assignment already.');
    submit(submission, text, files);
    return {};
  },
});
