/** Applies what an institute's file says about its polls. */
import type { Institute } from '../institute-file.ts';
import { store } from '../store/store.ts';
import { findBranch } from './institute-branches.ts';
import { classesToSet } from './institute-classes.ts';
import type { InstituteInWork, NamedRow } from './institute-rows.ts';

/** `text` and `branch` are read together with their lines in the file, so the texts themselves are in `value`. */
type Poll = Institute['polls'][number];

/** Opens, changes and closes polls, which are found by their texts. A closed poll keeps its answers. */
export function savePolls({ polls, branches }: Institute, inWork: InstituteInWork) {
  const runningClasses = classesToSet(inWork.headBranch).filter(({ runs }) => runs);
  const openPollIds: number[] = [];
  const textsForMissingClasses: string[] = [];
  for (const poll of polls.filter(({ open }) => open)) {
    const schoolClass = runningClasses.find(({ name }) => name === poll.class);
    const isClassMissing = poll.class && !schoolClass;
    if (isClassMissing) {
      textsForMissingClasses.push(poll.text.value);
      continue;
    }
    // A poll without a branch is for all branches.
    const branchesOfPoll = branches.filter(({ name }) => !poll.branch.value || poll.branch.value === name);
    for (const { name } of branchesOfPoll) {
      const branch = { id: findBranch(inWork.id, name).id, name };
      openPollIds.push(savePoll(poll, branch, schoolClass?.id ?? null, inWork));
    }
  }
  openOnly(openPollIds, textsForMissingClasses, inWork);
}
/** Saves a poll and its questions for one branch, or for one class there. Returns the poll's id. */
function savePoll(
  { text: { value: text }, questions }: Poll,
  branch: NamedRow,
  classId: number | null,
  { report }: InstituteInWork,
) {
  const storedPoll = store.one<{ id: number }>(
    'select id from poll where branch = ? and class is ? and text = ?',
    branch.id,
    classId,
    text,
  );
  const id = storedPoll?.id ?? store.add('poll', { branch: branch.id, class: classId, text });
  const isChanged = saveQuestions(id, questions);
  if (isChanged) report.push(`${storedPoll ? 'Changed' : 'Asks'} in ${branch.name}: ${text}`);
  return id;
}
/** Opens these polls and closes all others of the institute, except those with a text in `keptTexts`. */
function openOnly(
  openPollIds: readonly number[],
  keptTexts: readonly string[],
  { id: institute, report, isUnchanged }: InstituteInWork,
) {
  const allPolls = store.all<{ id: number; open: number; text: string }>(
    'select p.id, p.open, p.text from poll p join branch b on b.id = p.branch where b.organisation = ?',
    institute,
  );
  for (const poll of allPolls) {
    const isOpen = Number(openPollIds.includes(poll.id));
    if (isOpen === poll.open) continue;
    // Polls are closed only when the file has other polls than the last time. Even then, a poll stays open if the file
    // has it for a class that doesn't exist: the office may have renamed that class in the app.
    if (poll.open && (isUnchanged || keptTexts.includes(poll.text))) continue;
    store.run('update poll set open = ? where id = ?', isOpen, poll.id);
    report.push(`${isOpen ? 'Opened' : 'Closed'} the poll: ${poll.text}`);
  }
}

/** A question of a poll with its options, of which it can have up to five. The others are null. */
type QuestionRow = Record<(typeof questionColumns)[number], string | null>;
const questionColumns = ['text', 'a', 'b', 'c', 'd', 'e'] as const;
function toRow({ name: text, value: options }: Poll['questions'][number]): QuestionRow {
  const [a = null, b = null, c = null, d = null, e = null] = options;
  return { text, a, b, c, d, e };
}
const isSameQuestion = (one: QuestionRow, other: QuestionRow | undefined) =>
  questionColumns.every(column => one[column] === other?.[column]);
/**
 * Makes the questions of a poll the same as in the file. Returns false if they were the same already. A question that
 * has changed loses its answers, because people have answered the old one.
 */
function saveQuestions(poll: number, questions: Poll['questions']) {
  const wantedRows = questions.map(toRow);
  const storedRows = store.all<QuestionRow & { id: number }>(
    'select id, text, a, b, c, d, e from poll_question where poll = ? order by id',
    poll,
  );
  const areSame =
    storedRows.length === wantedRows.length && storedRows.every((row, index) => isSameQuestion(row, wantedRows[index]));
  if (areSame) return false;

  // The questions are shown in the order of their ids. So all get new rows, which take over the answers of the old ones.
  for (const wanted of wantedRows) {
    const id = store.add('poll_question', { poll, ...wanted });
    const stored = storedRows.find(row => isSameQuestion(row, wanted));
    if (stored) store.run('update poll_answer set question = ? where question = ?', id, stored.id);
  }
  for (const { id } of storedRows) store.run('delete from poll_question where id = ?', id);
  return true;
}
