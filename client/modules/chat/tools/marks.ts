/** The sheet on which a teacher types the marks of a class in its active exam: numbers, or grades in some subjects. */
import { type MarkedSubject, markService, readExamText } from '../../../../contract/services/marks.ts';
import { serviceOf } from '../../../frame/server.ts';
import { ask, quietly } from '../../../kit/ask.ts';
import { say, texts } from '../../../kit/messages.ts';
import type { Group } from '../state.ts';
import { noSubjects } from '../texts.ts';
import { markTexts } from './mark-texts.ts';
import { openScoreSheet } from './score-sheet.ts';

const server = serviceOf(markService);

export async function enterMarks({ key: group, name, type, branch }: Group) {
  const reply = await ask(server.markedSubjects({ group, type, branch }), { coversPage: true });
  if (!reply) return;
  const { subjects, students, grades } = reply;
  const exam = readExamText(reply.exam);
  if (!exam) return say('No Active Exam exists', 'empty');
  if (!subjects.length) return say(noSubjects(name));
  const { theory: theoryMaximum, practical: practicalMaximum } = exam;
  // Marks belong to the class or section, so their calls send its id and not the key of its chat group.
  // Without students there are no such calls.
  const placeId = students[0]?.place;
  const sheet = { group: placeId, exam: exam.id };
  /** The maximum marks of the subjects that have one of their own, by the subject's id. */
  const ownMaxima = new Map<string, number>();
  const isPractical = ({ name }: MarkedSubject) => practicalMaximum > 0 && name.includes('Practical');
  const maximumOf = ({ id }: MarkedSubject) => ownMaxima.get(id) ?? theoryMaximum + practicalMaximum;
  /**
   * What a subject is marked out of. Practical marks have their own, lower maximum, though marks up to the maximum of the
   * whole exam can still be typed.
   */
  const expectedMaximumOf = (subject: MarkedSubject) =>
    isPractical(subject) ? (ownMaxima.get(subject.id) ?? practicalMaximum) : maximumOf(subject);

  const { cellOf, marksOf } = markTexts(grades);
  openScoreSheet<MarkedSubject>({
    draftName: `marks ${exam.id} ${placeId}`,
    title: exam.name,
    unsavedName: `Marks of ${name}`,
    subtitle(subject) {
      if (!subject) return `Choose a subject to mark ${name}`;
      return subject.graded ? name : `${name}, out of ${expectedMaximumOf(subject)}`;
    },
    subjects,
    students,
    columns: ['Marks'],
    successText: texts.saved,
    async load(subject, options) {
      const query = { ...sheet, subject: subject.id };
      const saved = await (options?.inBackground
        ? quietly(server.marks, query)
        : ask(server.marks(query), { coversPage: true }));
      if (!saved) return undefined;
      const [ownMaximum] = saved.maxima;
      if (ownMaximum) ownMaxima.set(subject.id, ownMaximum.maximum);
      return saved.marks.map(({ record, id, marks, absent }) => ({
        record,
        id,
        absent,
        cells: [cellOf(subject, marks, absent)],
      }));
    },
    pad(subject) {
      if (!subject) return 'Please select subject';
      if (subject.graded) return { grades: grades.map(({ grade }) => grade) };
      // The keypad goes on to the next student when another digit would make the marks too large.
      return { maximum: maximumOf(subject), expectedMaximum: expectedMaximumOf(subject) };
    },
    save(subject, rows) {
      const marks = rows.map(row => marksOf(subject, row));
      const absent = rows.map(row => !!row.absent);
      // `changeMarks` finds the saved marks by their `record`. If a student has no saved mark yet, `addMarks` saves all
      // rows by the ids of the students. The server ignores the `records` that it sends too.
      const records = rows.flatMap(({ record }) => record ?? []);
      if (records.length === rows.length) return server.changeMarks({ records, marks, absent });
      const ids = rows.map(({ id }) => id);
      return server.addMarks({ ...sheet, subject: subject.id, ids, records, marks, absent });
    },
  });
}
