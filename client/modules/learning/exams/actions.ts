/** What can be done with an exam: by its author while it is a draft, by those who publish, by everybody who writes exams. */
import { text } from '../../../../contract/rules.ts';
import type { ExamRow } from '../../../../contract/services/exams.ts';
import { ask } from '../../../kit/ask.ts';
import { dateText } from '../../../kit/dates.ts';
import { createForm } from '../../../kit/form.ts';
import { formScreen } from '../../../kit/form-screen.ts';
import { texts } from '../../../kit/messages.ts';
import { go, type MenuItem, showMenu } from '../../../kit/screens.ts';
import { unwritten } from '../../../remote/client.ts';
import { moduleTexts } from '../texts.ts';
import { endOf } from '../times.ts';
import { changeExam } from './form.ts';
import { openParticipants } from './participants.ts';
import { openPreview } from './preview.ts';
import { clock, exams, isAuthor, titleOf } from './staff.ts';

interface List {
  isDraft: boolean;
  writes: boolean;
  publishes: boolean;
  reload(): unknown;
  /** Reads the list anew, and opens the paper of one of them. */
  showPaper(exam: string): unknown;
  /** Opens the drafts of a day's month. */
  showDraft(day: string): unknown;
}
const question = 'Are you sure ?';
const early = 'The exam is not over. Nobody can answer any more once its results are published. Are you sure ?';

export function openOptions(exam: ExamRow, { isDraft, writes, publishes: all, reload, showPaper, showDraft }: List) {
  const { key, results, rechecks, marksHidden } = exam;
  const publishes = all || exam.kind === 'practice';
  const isRunning = exam.kind === 'exam' && clock.now() < endOf(exam);
  const changes = isDraft && isAuthor(exam);
  /** Asks, sends it and reads the list anew. */
  const item = (
    label: string,
    call: () => Promise<unknown>,
    { done = texts.updated as string, confirm = question, after = reload } = {},
  ): MenuItem => ({
    label,
    confirm,
    async run() {
      if (await ask(call(), { cover: true, done })) await after();
    },
  });
  const publish = () => exams.publishExam({ published: true, exam: key });
  // Whoever publishes it again with the same message tells the students once more.
  const takeBack = () => exams.publishExam({ published: false, exam: key }, { effect: 'takesBack' });
  const setResults = () => exams.publishResults({ published: !results, exam: key });
  const setRechecks = () => exams.allowRechecks({ allowed: !rechecks, exam: key });
  const hideMarks = () => exams.hideMarks({ hidden: !marksHidden, exam: key });
  const notify = { run: () => writeMessage(exam, isDraft, reload) };
  showMenu(
    [
      changes && { label: 'Edit', run: () => changeExam(exam, showDraft) },
      writes &&
        item('Duplicate', () => exams.copyExam({ exam: key }, unwritten), { after: () => showDraft(exam.startDay) }),
      changes && {
        label: 'Add/Edit Participant',
        run: () => openParticipants(key, goesOn => (goesOn ? showPaper(key) : reload())),
      },
      writes && { label: 'Preview', run: () => openPreview(exam) },
      { label: 'Info', run: () => showInfo(exam) },
      isDraft && publishes && item('Publish & Lock', publish),
      !isDraft && publishes && item('UnPublish', takeBack),
      isDraft && publishes && { label: 'Publish & Notify', ...notify },
      !isDraft &&
        publishes &&
        (results
          ? item('Unpublish Result', setResults)
          : item('Publish Result', setResults, { confirm: isRunning ? early : question })),
      !isDraft && publishes && item(rechecks ? 'Dis-allow Recheck' : 'Allow Recheck', setRechecks),
      !isDraft && { label: 'Notify', ...notify },
      changes && item(marksHidden ? 'Unhide Marks' : 'Hide Marks', hideMarks),
      changes &&
        writes &&
        !exam.locked && {
          ...item('Delete', () => exams.deleteExam({ exam: key }), { done: texts.deleted }),
          danger: true,
        },
    ],
    exam.title,
  );
}

const message = createForm([
  { name: 'text', label: 'Message', kind: 'area', placeholder: 'Enter your message here...', rule: text(1, 1000) },
]);
function writeMessage({ key, id }: ExamRow, isDraft: boolean, reload: () => unknown) {
  message.begin(`exam ${id} message`);
  // It is published once; another message is only sent.
  let publishes = isDraft;
  go(
    formScreen({
      title: 'Notify',
      purpose: () => (publishes ? 'Publishes the exam and tells its students' : 'Tells the students of the exam'),
      form: message,
      keeps: true,
      async save({ text }) {
        const sent = await ask(exams.announceExam({ publishes, text, exam: key }, message), { done: moduleTexts.sent });
        if (sent && publishes) void reload();
        if (sent) publishes = false;
        return sent;
      },
    }),
  );
}

const facts = createForm([
  { name: 'author', label: 'Created By', kind: 'fixed' },
  { name: 'created', label: 'Created Date', kind: 'fixed' },
  { name: 'registration', label: 'Reg. No.', kind: 'fixed' },
  { name: 'code', label: 'Exam Code', kind: 'fixed' },
]);
async function showInfo(exam: ExamRow) {
  const [found] = (await ask(exams.about({ exam: exam.key })))?.exams ?? [];
  if (!found) return;
  facts.fill({ ...found, created: dateText(found.created), code: exam.id });
  go(formScreen({ title: titleOf(exam), form: facts, keeps: true, save: async () => true, actions: () => [] }));
}
