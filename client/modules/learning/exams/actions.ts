/**
 * The menu of an exam. The author can change the exam while it is a draft. Colleagues who publish exams also publish
 * the results, and everybody who writes exams can copy one.
 */
import { text } from '../../../../contract/rules.ts';
import type { ExamRow } from '../../../../contract/services/exams.ts';
import { ask } from '../../../kit/ask.ts';
import { dateText } from '../../../kit/dates.ts';
import { createForm } from '../../../kit/form.ts';
import { formScreen } from '../../../kit/form-screen.ts';
import { texts } from '../../../kit/messages.ts';
import { go, type MenuItem, showMenu } from '../../../kit/screens.ts';
import { type Call, unwritten } from '../../../remote/client.ts';
import { moduleTexts } from '../texts.ts';
import { endOf } from '../times.ts';
import { changeExam } from './form.ts';
import { openParticipants } from './participants.ts';
import { openPreview } from './preview.ts';
import { exams, isAuthor, serverClock, titleOf } from './staff.ts';

/** The list of exams from which the menu is opened. */
interface ExamList {
  /** Whether the list shows drafts, not published exams. */
  isDraft: boolean;
  /**
   * Whether this account may write new exams. Somebody who is no longer an author of any subject can still change old
   * drafts, but not delete them.
   */
  mayWrite: boolean;
  /** Whether this account may publish exams. */
  mayPublish: boolean;
  reload(): unknown;
  /** Reloads the list and opens the paper of the exam with this key. */
  showPaper(exam: string): unknown;
  /** Shows the drafts of the month in which a day lies. */
  showDraftsOfMonth(day: string): unknown;
}
/** Anybody may publish a practice. */
const mayPublish = (exam: ExamRow, list: ExamList) => list.mayPublish || exam.kind === 'practice';

const areYouSure = 'Are you sure ?';
const areYouSureBeforeEnd =
  'The exam is not over. Nobody can answer any more once its results are published. Are you sure ?';
/** A menu entry that asks for confirmation, sends the call and then calls `afterSuccess`. */
const confirmedItem = (
  label: string,
  call: () => Call<unknown>,
  afterSuccess: () => unknown,
  { successText = texts.updated, confirm = areYouSure }: { successText?: string; confirm?: string } = {},
): MenuItem => ({
  label,
  confirm,
  async run() {
    if (await ask(call(), { coversPage: true, successText })) await afterSuccess();
  },
});

export function openOptions(exam: ExamRow, list: ExamList) {
  const { isDraft, mayWrite, reload, showPaper, showDraftsOfMonth } = list;
  const { key, marksHidden } = exam;
  const mayChange = isDraft && isAuthor(exam);
  // An exam is locked once it has been published, even if it has become a draft again.
  const mayDelete = mayChange && mayWrite && !exam.locked;
  const copy = () => exams.copyExam({ exam: key }, unwritten);
  const toggleMarks = () => exams.hideMarks({ hidden: !marksHidden, exam: key });
  const remove = () => exams.deleteExam({ exam: key });
  showMenu(
    [
      mayChange && { label: 'Edit', run: () => changeExam(exam, showDraftsOfMonth) },
      mayWrite && confirmedItem('Duplicate', copy, () => showDraftsOfMonth(exam.startDay)),
      mayChange && {
        label: 'Add/Edit Participant',
        // The screen of the participants has a button that leads on to the exam's questions.
        run: () => openParticipants(key, writesQuestions => (writesQuestions ? showPaper(key) : reload())),
      },
      mayWrite && { label: 'Preview', run: () => openPreview(exam) },
      { label: 'Info', run: () => showInfo(exam) },
      ...(isDraft ? itemsOfDraft(exam, list) : itemsOfPublished(exam, list)),
      mayChange && confirmedItem(marksHidden ? 'Unhide Marks' : 'Hide Marks', toggleMarks, reload),
      mayDelete && { ...confirmedItem('Delete', remove, reload, { successText: texts.deleted }), danger: true },
    ],
    exam.title,
  );
}
/** The menu entries that publish a draft. */
function itemsOfDraft(exam: ExamRow, list: ExamList): MenuItem[] {
  if (!mayPublish(exam, list)) return [];
  const publish = () => exams.publishExam({ published: true, exam: exam.key });
  return [
    confirmedItem('Publish & Lock', publish, list.reload),
    { label: 'Publish & Notify', run: () => writeMessage(exam, list) },
  ];
}
/** The menu entries for what students see of a published exam. */
function itemsOfPublished(exam: ExamRow, list: ExamList): MenuItem[] {
  const { key, results, rechecks } = exam;
  const notifyItem = { label: 'Notify', run: () => writeMessage(exam, list) };
  if (!mayPublish(exam, list)) return [notifyItem];
  // If the exam is published again later with the same message, the students have to get the message again. Without
  // `takesBack` the server would think that the phone had sent the first call twice, and ignore the second one.
  const takeBack = () => exams.publishExam({ published: false, exam: key }, { effect: 'takesBack' });
  const toggleResults = () => exams.publishResults({ published: !results, exam: key });
  const toggleRechecks = () => exams.allowRechecks({ allowed: !rechecks, exam: key });
  // Published results end an exam for all students, but not a practice.
  const endsExam = !results && exam.kind === 'exam' && serverClock.now() < endOf(exam);
  return [
    confirmedItem('UnPublish', takeBack, list.reload),
    confirmedItem(results ? 'Unpublish Result' : 'Publish Result', toggleResults, list.reload, {
      confirm: endsExam ? areYouSureBeforeEnd : areYouSure,
    }),
    confirmedItem(rechecks ? 'Dis-allow Recheck' : 'Allow Recheck', toggleRechecks, list.reload),
    notifyItem,
  ];
}

const messageForm = createForm([
  { name: 'text', label: 'Message', kind: 'area', placeholder: 'Enter your message here...', rule: text(1, 1000) },
]);
function writeMessage({ key, id }: ExamRow, { isDraft, reload }: ExamList) {
  messageForm.openDraft(`exam ${id} message`);
  // The first message about a draft also publishes it. All later ones are only sent.
  let publishes = isDraft;
  go(
    formScreen({
      title: 'Notify',
      subtitle: () => (publishes ? 'Publishes the exam and tells its students' : 'Tells the students of the exam'),
      form: messageForm,
      keepsDraft: true,
      async save({ text }) {
        const sent = await ask(exams.announceExam({ publishes, text, exam: key }, messageForm), {
          successText: moduleTexts.sent,
        });
        if (sent && publishes) {
          publishes = false;
          void reload();
        }
        return sent;
      },
    }),
  );
}

const infoForm = createForm([
  { name: 'author', label: 'Created By', kind: 'fixed' },
  { name: 'created', label: 'Created Date', kind: 'fixed' },
  { name: 'registration', label: 'Reg. No.', kind: 'fixed' },
  { name: 'code', label: 'Exam Code', kind: 'fixed' },
]);
async function showInfo(exam: ExamRow) {
  const [details] = (await ask(exams.about({ exam: exam.key }), { coversPage: true }))?.exams ?? [];
  if (!details) return;
  infoForm.fill({ ...details, created: dateText(details.created), code: exam.id });
  // Nothing in this form can be changed, so it has no button to save, and nobody is asked before leaving it.
  go(formScreen({ title: titleOf(exam), form: infoForm, keepsDraft: true, save: async () => true, actions: () => [] }));
}
