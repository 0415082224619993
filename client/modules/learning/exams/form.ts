/** The form for the title, the kind and the times of an exam. */
import { required, text } from '../../../../contract/rules.ts';
import type { ExamRow } from '../../../../contract/services/exams.ts';
import { yesOrNoLetter } from '../../../../contract/wire.ts';
import { ask } from '../../../kit/ask.ts';
import { schoolDay } from '../../../kit/dates.ts';
import { createForm } from '../../../kit/form.ts';
import { formScreen } from '../../../kit/form-screen.ts';
import { texts } from '../../../kit/messages.ts';
import { go } from '../../../kit/screens.ts';
import { optionsFromLabels, yesOrNo } from '../../../kit/select.ts';
import { openParticipants } from './participants.ts';
import { exams } from './staff.ts';

/**
 * An exam is held in India, but the lists show when it begins by the phone's own time zone. A teacher who is abroad has
 * to know which of the two is typed here.
 */
const timeLabel = new Date().getTimezoneOffset() === -330 ? 'Time' : 'Time in India';
const tooSoon = 'The end must be after the start';
/**
 * The kind of the exam that was written or opened last. A new exam starts with it, because teachers often write several
 * practices in a row.
 */
let lastKind = 'exam';
const form = createForm([
  {
    name: 'kind',
    label: 'Assessment Type',
    kind: 'choice',
    initialValue: () => lastKind,
    onChange: kind => {
      lastKind = kind;
    },
    options: optionsFromLabels({ exam: 'Exam', practice: 'Practice' }),
    oldDraftValues: { E: 'exam', P: 'practice' },
  },
  // People know this field with this placeholder, although an exam is not an assignment.
  { name: 'title', label: 'Assessment Title', placeholder: 'Assignment Title', rule: text(1, 100) },
  {
    name: 'shuffle',
    label: 'Shuffle questions',
    kind: 'select',
    initialValue: 'Y',
    options: yesOrNo,
  },
  { name: 'startDay', label: 'Start Date', kind: 'date', rule: required, min: schoolDay, onChange: moveEndDay },
  { name: 'startTime', label: timeLabel, kind: 'time', rule: required },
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
    label: timeLabel,
    kind: 'time',
    rule: required,
    check: (time, { startDay, startTime = '', endDay }) =>
      endDay === startDay && time <= startTime ? tooSoon : undefined,
  },
  { name: 'instructions', label: 'Instructions', kind: 'area', rule: text(0, 1000) },
]);
/** The start date before its last change. */
let startDayBefore = '';
/**
 * Most exams end on the day on which they begin. So the end date follows the start date until it is set to another one.
 */
function moveEndDay(startDay: string) {
  const { values } = form;
  if (!values.endDay || values.endDay === startDayBefore) values.endDay = startDay;
  startDayBefore = startDay;
}
/** What the forms for a new and for an existing exam have in common. People know both by this title. */
const common = { title: 'Create Assessment', cssClass: 'exam-form', form } as const;

/** The typed values as parameters of a call. */
const toParams = (values: typeof form.values) => ({ ...values, shuffle: form.isYes('shuffle') });

/**
 * Opens the form for a new exam. `reload` reads the list of exams again, `showDraftsOfMonth` shows the drafts of the
 * month in which a day lies, and `showPaper` opens the paper of an exam.
 */
export function addExam(
  reload: () => unknown,
  showDraftsOfMonth: (day: string) => unknown,
  showPaper: (examKey: string) => unknown,
) {
  form.openDraft('exam new');
  startDayBefore = form.values.startDay;
  let added: { key: string; day: string } | undefined;
  go(
    formScreen({
      ...common,
      keepsDraft: true,
      closesAfterSave: true,
      async save(values) {
        const reply = await ask(exams.addExam(toParams(values), form), {
          successText: texts.created,
          onFailure: reload,
        });
        added = reply && { key: reply.key, day: values.startDay };
        return added;
      },
      // The screen that asks who sits the exam opens when the form is closed, so its Back button leads to the list.
      afterLeaving() {
        if (!added) return;
        const { key, day } = added;
        void showDraftsOfMonth(day);
        void openParticipants(key, wantsToWriteQuestions => (wantsToWriteQuestions ? showPaper(key) : reload()));
      },
    }),
  );
}
export function changeExam(exam: ExamRow, showDraftsOfMonth: (day: string) => unknown) {
  const { kind, title, startDay, startTime, endDay, endTime, instructions } = exam;
  const shuffle = yesOrNoLetter(exam.shuffle);
  lastKind = kind;
  form.openDraft(`exam ${exam.id}`, { kind, title, shuffle, startDay, startTime, endDay, endTime, instructions });
  startDayBefore = form.values.startDay;
  go(
    formScreen({
      ...common,
      editsRecord: true,
      async save(values) {
        const call = exams.changeExam({ exam: exam.key, ...toParams(values) });
        const saved = await ask(call, { coversPage: true, successText: texts.updated });
        if (saved) void showDraftsOfMonth(values.startDay);
        return saved;
      },
    }),
  );
}
