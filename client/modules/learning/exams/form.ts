/** When an exam is, and what it is called. */
import { required, text } from '../../../../contract/rules.ts';
import type { ExamRow } from '../../../../contract/services/exams.ts';
import { flag } from '../../../../contract/wire.ts';
import { ask } from '../../../kit/ask.ts';
import { schoolDay } from '../../../kit/dates.ts';
import { createForm } from '../../../kit/form.ts';
import { formScreen } from '../../../kit/form-screen.ts';
import { texts } from '../../../kit/messages.ts';
import { go } from '../../../kit/screens.ts';
import { optionsFromLabels, yesOrNo } from '../../../kit/select.ts';
import { openParticipants } from './participants.ts';
import { exams } from './staff.ts';

const tooSoon = 'The end must be after the start';
/** The kind that was chosen last: who has just written a practice often writes another one. */
let lastKind = 'exam';
const form = createForm([
  {
    name: 'kind',
    label: 'Assessment Type',
    kind: 'choice',
    start: () => lastKind,
    changed: kind => {
      lastKind = kind;
    },
    options: optionsFromLabels({ exam: 'Exam', practice: 'Practice' }),
    formerValues: { E: 'exam', P: 'practice' },
  },
  { name: 'title', label: 'Assessment Title', placeholder: 'Assignment Title', rule: text(1, 100) },
  {
    name: 'shuffle',
    label: 'Shuffle questions',
    kind: 'select',
    start: 'Y',
    options: yesOrNo,
  },
  { name: 'startDay', label: 'Start Date', kind: 'date', rule: required, min: schoolDay, changed: moveEndDay },
  { name: 'startTime', label: 'Time', kind: 'time', rule: required },
  {
    name: 'endDay',
    label: 'End Date',
    kind: 'date',
    rule: required,
    min: schoolDay,
    check: (day, { startDay = '' }) => (day < startDay ? tooSoon : undefined),
  },
  {
    name: 'endTime',
    label: 'Time',
    kind: 'time',
    rule: required,
    check: (time, { startDay, startTime = '', endDay }) =>
      endDay === startDay && time <= startTime ? tooSoon : undefined,
  },
  { name: 'instructions', label: 'Instructions', kind: 'area', rule: text(0, 1000) },
]);
/** The first day as it was before a change. */
let startDayBefore = '';
/**
 * Most exams end on the day on which they begin: the last day follows the first one until the person says otherwise.
 */
function moveEndDay(startDay: string) {
  const { values } = form;
  if (!values.endDay || values.endDay === startDayBefore) values.endDay = startDay;
  startDayBefore = startDay;
}
const looks = { title: 'Create Assessment', look: 'exam-form', form } as const;

const entered = (values: typeof form.values) => ({ ...values, shuffle: form.isYes('shuffle') });

/** `showDraft` opens the list where the exam of a day stands, `showPaper` its paper. */
export function addExam(
  reload: () => unknown,
  showDraft: (day: string) => unknown,
  showPaper: (exam: string) => unknown,
) {
  form.begin('exam new');
  startDayBefore = form.values.startDay;
  let made: { key: string; day: string } | undefined;
  go(
    formScreen({
      ...looks,
      keepsDraft: true,
      closesAfterSave: true,
      async save(values) {
        const reply = await ask(exams.addExam(entered(values), form), { done: texts.created, failed: reload });
        made = reply && { key: reply.key, day: values.startDay };
        return made;
      },
      // The next screen asks who sits the exam; it opens over the list.
      afterLeaving() {
        if (!made) return;
        const { key, day } = made;
        void showDraft(day);
        void openParticipants(key, goesOn => (goesOn ? showPaper(key) : reload()));
      },
    }),
  );
}
export function changeExam(exam: ExamRow, showDraft: (day: string) => unknown) {
  const { kind, title, startDay, startTime, endDay, endTime, instructions } = exam;
  const shuffle = flag(exam.shuffle);
  lastKind = kind;
  form.begin(`exam ${exam.id}`, { kind, title, shuffle, startDay, startTime, endDay, endTime, instructions });
  startDayBefore = form.values.startDay;
  go(
    formScreen({
      ...looks,
      editsRecord: true,
      async save(values) {
        const call = exams.changeExam({ exam: exam.key, ...entered(values) });
        const saved = await ask(call, { cover: true, done: texts.updated });
        if (saved) void showDraft(values.startDay);
        return saved;
      },
    }),
  );
}
