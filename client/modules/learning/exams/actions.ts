/**
 * The menu of an exam. Its author changes it while it is a draft, those who publish exams decide on the rest, and
 * everybody who writes exams can copy it.
 */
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
import { exams, isAuthor, serverClock, titleOf } from './staff.ts';

/** The list in which the exam stands. */
interface List {
  isDraft: boolean;
  /** Whether the caller writes exams, and publishes them. */
  writes: boolean;
  publishes: boolean;
  reload(): unknown;
  /** Reads the list anew, and opens the paper of one of them. */
  showPaper(exam: string): unknown;
  /** Opens the drafts of a day's month. */
  showDraft(day: string): unknown;
}
const sure = 'Are you sure ?';
const sureThoughRunning =
  'The exam is not over. Nobody can answer any more once its results are published. Are you sure ?';

export function openOptions(exam: ExamRow, list: List) {
  const { isDraft, writes, reload, showPaper, showDraft } = list;
  const { key, results, rechecks, marksHidden } = exam;
  // Everybody publishes practices.
  const publishes = list.publishes || exam.kind === 'practice';
  const isRunning = exam.kind === 'exam' && serverClock.now() < endOf(exam);
  const mayChange = isDraft && isAuthor(exam);
  /** An entry that asks, sends the call and reads the list anew. */
  const item = (
    label: string,
    call: () => Promise<unknown>,
    { done = texts.updated as string, confirm = sure, after = reload } = {},
  ): MenuItem => ({
    label,
    confirm,
    async run() {
      if (await ask(call(), { cover: true, done })) await after();
    },
  });
  const publish = () => exams.publishExam({ published: true, exam: key });
  // Somebody who then publishes the exam again with the same message wants to tell the students once more.
  const takeBack = () => exams.publishExam({ published: false, exam: key }, { effect: 'takesBack' });
  const setResults = () => exams.publishResults({ published: !results, exam: key });
  const setRechecks = () => exams.allowRechecks({ allowed: !rechecks, exam: key });
  const hideMarks = () => exams.hideMarks({ hidden: !marksHidden, exam: key });
  const resultsItem = results
    ? item('Unpublish Result', setResults)
    : item('Publish Result', setResults, { confirm: isRunning ? sureThoughRunning : sure });
  const notify = { run: () => writeMessage(exam, isDraft, reload) };
  showMenu(
    [
      mayChange && { label: 'Edit', run: () => changeExam(exam, showDraft) },
      writes &&
        item('Duplicate', () => exams.copyExam({ exam: key }, unwritten), { after: () => showDraft(exam.startDay) }),
      mayChange && {
        label: 'Add/Edit Participant',
        run: () => openParticipants(key, goesOn => (goesOn ? showPaper(key) : reload())),
      },
      writes && { label: 'Preview', run: () => openPreview(exam) },
      { label: 'Info', run: () => showInfo(exam) },
      isDraft && publishes && item('Publish & Lock', publish),
      !isDraft && publishes && item('UnPublish', takeBack),
      isDraft && publishes && { label: 'Publish & Notify', ...notify },
      !isDraft && publishes && resultsItem,
      !isDraft && publishes && item(rechecks ? 'Dis-allow Recheck' : 'Allow Recheck', setRechecks),
      !isDraft && { label: 'Notify', ...notify },
      mayChange && item(marksHidden ? 'Unhide Marks' : 'Hide Marks', hideMarks),
      mayChange &&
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
  // The first message publishes a draft; another one is only sent.
  let publishes = isDraft;
  go(
    formScreen({
      title: 'Notify',
      purpose: () => (publishes ? 'Publishes the exam and tells its students' : 'Tells the students of the exam'),
      form: message,
      keepsDraft: true,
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
  go(formScreen({ title: titleOf(exam), form: facts, keepsDraft: true, save: async () => true, actions: () => [] }));
}
