/** The service of assignments: what is handed out, submitted and reviewed is checked here. */

import { isDay } from '../../contract/dates.ts';
import { assignmentService, limits } from '../../contract/services/assignments.ts';
import {
  assignmentRow,
  givenTo,
  handOut,
  labelOf,
  pastAssignments,
  runningAssignments,
  studentsIn,
  studyPlaces,
  submissionsTo,
  tellStudents,
} from '../domain/assignments.ts';
import { withSeenChanges } from '../domain/changes.ts';
import { now } from '../domain/clock.ts';
import { chaptersOf } from '../domain/courses.ts';
import { ownFiles } from '../domain/files.ts';
import { materialIn } from '../domain/material.ts';
import { outdated, refuse } from '../domain/refusals.ts';
import { opaque } from '../domain/secrets.ts';
import { invalid, notAllowed, serve } from '../remoting.ts';
import { store } from '../store/store.ts';

/** Title, instructions and last day as they are kept, or nothing when one is wrong. */
function fieldsOf({ title: name, instructions: text, due: day }: Record<'title' | 'instructions' | 'due', string>) {
  const [title, instructions, due] = [name.trim(), text.trim(), day.slice(0, 10)];
  const isGood = title && title.length <= limits.title && instructions.length <= limits.text && isDay(due);
  return isGood ? { title, instructions, due } : undefined;
}
const isMonth = (month: string) => isDay(month) && month.endsWith('-01');

serve(assignmentService, {
  chaptersAndPlaces: (caller, { subject }) => ({
    chapters: chaptersOf(caller, subject.id),
    places: studyPlaces(caller, subject.id).map(place => ({ id: place.id, name: labelOf(place), key: place.id })),
  }),
  worksheets: (_, { chapter }) => ({
    worksheets: materialIn({ chapter: chapter.id, topic: null })
      .files.filter(({ tag }) => tag === 'Assignment')
      .map(({ id, name, key }) => ({ id: String(id), name, key })),
  }),
  students: (caller, { place }) => ({
    students: studentsIn(caller, place).map(({ id, name }) => ({ id: String(id), name, key: opaque('member', id) })),
  }),

  addAssignment(caller, { subject, chapter, file, place, students: chosen, ...typed }) {
    const fields = fieldsOf(typed);
    const there = new Set(studentsIn(caller, place).map(({ id }) => id));
    const students = chosen.map(({ id }) => id);
    if (!fields || !students.length || chapter.subject !== subject.id || file.chapter !== chapter.id) return invalid;
    if (!students.every(id => there.has(id))) return invalid;
    handOut(caller.account, { ...fields, material: file.id, place, students });
    tellStudents(caller, students, `${subject.name}: ${fields.title}`);
    return {};
  },
  assignments(caller, { kind, month }) {
    if (kind !== 'A' && !isMonth(month)) return invalid;
    const found = kind === 'A' ? runningAssignments(caller) : pastAssignments(caller, month);
    return { assignments: found.map(row => assignmentRow(caller, row)) };
  },
  assignment(caller, { assignment }) {
    const file = store.one<{ id: number; title: string; size: number; link: string; duration: string }>(
      'select id, title, size, link, duration from material where id = ?',
      assignment.material,
    )!;
    const { id, title: name, size, link: surl, duration } = file;
    return {
      assignments: [assignmentRow(caller, assignment)],
      files: [{ key: opaque('chapter file', id), name, size: String(size), file: surl, duration }],
      submissions: submissionsTo(caller, assignment),
    };
  },
  reviewSubmission(caller, { state, rating, comment, submission }) {
    // There is nothing to review while an answer is expected.
    if (submission.state === 'N') return notAllowed;
    store.run(
      'update submission set state = ?, rating = ?, comment = ?, reviewed = ? where id = ?',
      ...[state, Number(rating), comment.trim(), now(), submission.id],
    );
    if (state === 'N') {
      const { title } = store.one<{ title: string }>(
        'select title from assignment where id = ?',
        submission.assignment,
      )!;
      tellStudents(caller, [submission.account], `${title}: please have another look at it. ${comment.trim()}`.trim());
    }
    return {};
  },
  changeAssignment(_, { assignment, changed, seen, ...typed }) {
    const fields = fieldsOf(typed);
    if (!fields) return invalid;
    const found = withSeenChanges<typeof fields>(assignment, fields, changed, seen);
    if (!found) return outdated;
    const { title, instructions, due } = found;
    store.run(
      'update assignment set title = ?, instructions = ?, due = ? where id = ?',
      title,
      instructions,
      due,
      assignment.id,
    );
    return {};
  },
  deleteAssignment(_, { assignment: { id } }) {
    store.run('delete from assignment where id = ?', id);
    return {};
  },

  givenAssignments(caller, { kind, month }) {
    if (!/^[PSA]$/.test(kind) || (kind !== 'P' && !isMonth(month))) return invalid;
    return { assignments: givenTo(caller, kind, month) };
  },
  submitAssignment(caller, { text: typed, files: list, submission }) {
    const [text, files] = [typed.trim(), ownFiles(caller, list, limits.files)];
    if (files === undefined || !(text || files) || text.length > limits.text) return invalid;
    if (submission.state !== 'N') return refuse('You have submitted this assignment already.');
    store.run(
      "update submission set state = 'S', text = ?, files = ?, submitted = ? where id = ?",
      ...[text, files, now(), submission.id],
    );
    return {};
  },
});
