/**
 * Opens an exam for a student, ends it when the time is over, and opens its result later. Only the first opening needs
 * a network: the phone then keeps the paper until the exam ends.
 */
import { html } from 'lit-html';
import { readStoredList } from '../../../../contract/attachments.ts';
import { commonCodes, learningCodes } from '../../../../contract/codes.ts';
import { limits } from '../../../../contract/paper.ts';
import {
  allMonths,
  type GivenExam,
  type SittingQuestion,
  sittingService,
} from '../../../../contract/services/exams.ts';
import { device } from '../../../device/device.ts';
import { connection } from '../../../frame/server.ts';
import { ownName } from '../../../frame/session.ts';
import { ask, quietly } from '../../../kit/ask.ts';
import { dateText, hourText, serverTime } from '../../../kit/dates.ts';
import { store, wait } from '../../../kit/draw.ts';
import { fetchAhead } from '../../../kit/files/received.ts';
import { say, texts } from '../../../kit/messages.ts';
import { askSure, closeScreen, go, showConfirm, showOverlay } from '../../../kit/screens.ts';
import { coverPage, uncoverPage } from '../../../kit/waiting.ts';
import {
  examServer,
  onAnswerInOtherWindow,
  onRefusals,
  onSaved,
  outbox,
  saveAnswer,
  sendAll,
} from '../answering/answers.ts';
import { clock } from '../answering/clock.ts';
import { countdown, keptText, savedText } from '../answering/countdown.ts';
import { keep } from '../answering/kept.ts';
import { allAnswersOfPhone, keepChangedPaper, keepPaper, keptPaper } from '../answering/papers.ts';
import { type GivenAnswer, readUnsent } from '../answering/stored-answers.ts';
import { classIn } from '../courses/subjects.ts';
import { stats } from '../home/stats.ts';
import { moduleTexts } from '../texts.ts';
import { endOf, startOf, toDeviceTime } from '../times.ts';
import { listName } from './given.ts';
import {
  answerableRows,
  answerTo,
  attemptedText,
  changeAnswer,
  changePaper,
  currentRow,
  fillPaper,
  isAnswered,
  type PaperSettings,
  paper,
  sheetKeyOf,
  takeAnswer,
} from './paper.ts';
import {
  addToStoredAnswer,
  followPhotos,
  forgetUploadedPhotos,
  photosOf,
  questionsWithPhotosLeft,
  retryPhotos,
} from './photos.ts';
import { sheet } from './sheet.ts';

type Reply = Awaited<ReturnType<typeof examServer.openPaper>>;
const state = store({
  exam: {} as GivenExam,
  /** Whether the student waits in the server's queue for the paper. */
  queued: false,
  /** Whether the exam was still hidden when its time was over, because its author is changing it. */
  isBeingChanged: false,
});
/** Whether the student has a paper open to answer it, also after the time is over. */
let isPaperOpen = false;
/** Whether an exam is open on this phone and still takes answers. */
let isRunning = false;
/** The version of the paper that is open. Undefined if an earlier version of the app has kept it. */
let paperVersion: string | undefined;
/** Loads the list of exams again, after an exam was closed or when the list turns out to be old. */
let reloadList = () => {};

/* Opening an exam */

const queueText = 'Please wait you are in queue';
let closeQueue = () => {};
function showQueue() {
  const view = () => html`<p class="ask" role="status">${queueText}</p>`;
  // The back key closes the overlay. A student who still waits in the queue sees it again.
  const onDismiss = () => {
    if (state.queued) showQueue();
  };
  closeQueue = showOverlay(queueText, view, { ignoresTapsBeside: true, onDismiss });
}
/** Loads the paper. While the server has the student wait in a queue, it is asked again and again. */
async function askForPaper(listedExam: GivenExam, mode: 'sit' | 'read') {
  const exam = listedExam.key;
  async function sayNotYet() {
    // The list may be older than the exam's times.
    const newestExam = (await askForNewestExam(listedExam)) ?? listedExam;
    const start = toDeviceTime(`${newestExam.startDay} ${newestExam.startTime}:00`);
    say(`${moduleTexts.examNotYet}. It opens on ${dateText(start, 'dd-Mmm')} at ${hourText(start)}.`);
    if (startOf(newestExam) !== startOf(listedExam)) reloadList();
  }
  try {
    // Thousands may open an exam at one moment: a phone that waits for long asks less often.
    for (let pauseMs = 1000; ; pauseMs = Math.min(2 * pauseMs, 6000)) {
      let isInQueue = false;
      const began = performance.now();
      const { uuid, model } = device.info;
      const call = examServer.openPaper({ exam, mode, device: uuid, model }, { silent: state.queued });
      const reply = await ask(call, {
        coversPage: true,
        onErrorCode: {
          [learningCodes.crowded]: () => {
            isInQueue = true;
          },
          [learningCodes.examNotYet]: () => {
            void sayNotYet();
          },
        },
      });
      if (reply) clock.sync(reply.time, performance.now() - began);
      if (!isInQueue) return reply;
      if (!state.queued) showQueue();
      state.queued = true;
      await wait(pauseMs);
    }
  } finally {
    state.queued = false;
    closeQueue();
  }
}

/** Returns the paper and its answers as the phone keeps them, for a student without a network. */
async function paperOnPhone(exam: GivenExam) {
  const reply = await keptPaper(sittingService.methods.openPaper.reply, exam.id, endOf(exam));
  return reply && withAnswers(reply, await allAnswersOfPhone(reply.questions.map(({ id }) => id)));
}
/** Puts the phone's own answers into a paper, because they are newer than the server's. */
const withAnswers = (reply: Reply, phoneAnswers: ReadonlyMap<string, GivenAnswer>): Reply => ({
  ...reply,
  questions: reply.questions.map(question => {
    const latest = phoneAnswers.get(question.id);
    // If the sheets differ, the exam was started anew or on another phone since, and this answer no longer counts.
    if (latest?.sheet !== sheetKeyOf(question)) return question;
    return {
      ...question,
      answer: latest.answer ?? question.answer,
      answerFiles: latest.files ?? question.answerFiles,
      review: latest.review ?? question.review,
    };
  }),
});

/**
 * Opens an exam so that the student answers it ("sit") or reads its result ("read"). `reload` loads the list of exams
 * again.
 */
export async function openExam(exam: GivenExam, mode: 'sit' | 'read', reload: () => void) {
  if (state.queued) return say(queueText);
  reloadList = reload;
  const reply = await askForPaper(exam, mode);
  if (mode === 'sit') return startAnswering(exam, reply);
  if (reply) showResult(exam, reply);
}
/** What the paper shows about the exam itself, both while it is answered and with the result. */
const coverOf = (exam: GivenExam) =>
  ({
    heading: `${exam.title} - ${exam.subject}`,
    facts: [
      ['Student', ownName],
      ['Class', classIn(exam.subject)],
      ['Admission ID', stats.reply?.registration ?? ''],
    ],
    instructions: exam.instructions,
    marksHidden: exam.marksHidden,
  }) satisfies Partial<PaperSettings>;
function showResult(exam: GivenExam, reply: Reply) {
  fillPaper({ ...coverOf(exam), mode: 'result', askForRecheck: exam.rechecks ? askForRecheck : undefined }, reply);
  go(sheet);
}
/** Without a network there is no `reply`, and the exam goes on with the paper that the phone keeps. */
async function startAnswering(exam: GivenExam, reply: Reply | undefined) {
  const cover = coverOf(exam);
  if (reply) {
    void keepPaper(exam.id, cover.heading, reply);
    fetchAhead(reply.questions.flatMap(({ files }) => readStoredList(files)));
  }
  const openedPaper = reply ? withAnswers(reply, await readUnsent()) : await paperOnPhone(exam);
  if (!openedPaper) return;
  state.exam = exam;
  // Photos that were uploaded earlier come with the paper, so the phone's own list of them is not needed any more.
  forgetUploadedPhotos();
  fillPaper({ ...cover, ...whileAnswering }, openedPaper);
  paperVersion = openedPaper.version;
  // `photosFor` continues the uploads that were not finished when the page was closed.
  const withPhotosLeft = new Set(questionsWithPhotosLeft());
  for (const { question } of answerableRows()) {
    if (withPhotosLeft.has(question.id)) photosFor(question);
  }
  startClock();
  isPaperOpen = true;
  go(sheet);
  // The author may have moved the end since the list was loaded.
  if (!reply?.ends || serverTime(reply.ends).getTime() === endOf(exam)) return;
  const newestExam = await askForNewestExam();
  if (newestExam && isRunning && state.exam === exam) changeEnd(newestExam);
}
async function askForRecheck(question: SittingQuestion) {
  if (!(await askSure('Ask for a recheck'))) return;
  const call = examServer.askForRecheck({ sheet: sheetKeyOf(question), question: question.id });
  if (await ask(call, { successText: texts.updated })) question.recheck = true;
}

/* While the exam runs */

const photosFor = (question: SittingQuestion) =>
  photosOf(question.id, answerTo(question).files, (files, changedAt) => {
    // An upload can end after the student has opened another exam.
    const isOnView = paper.rows.some(row => row.question === question);
    const isTyping = false;
    if (isOnView) changeAnswer(question, { files }, isTyping, changedAt);
    else void addToStoredAnswer(question.id, files);
  });
onAnswerInOtherWindow(answer => {
  takeAnswer(answer);
  // Without this, the next photo that is added here would replace those of the other window.
  if (answer.files !== undefined) followPhotos(answer.question, answer.files);
});
/** The number of this exam's answers that have photos which are not uploaded yet. */
function photosLeft() {
  const ids = questionsWithPhotosLeft();
  return answerableRows().filter(({ question }) => ids.includes(question.id)).length;
}
/**
 * Saves a change. Only photos can change after the end, when their upload took long: they count as given at the end.
 */
const saveChange: NonNullable<PaperSettings['onChange']> = (question, part, isTyping, changedAt = clock.now()) => {
  const given = Math.min(changedAt, endOf(state.exam));
  saveAnswer({ ...part, question: question.id, sheet: sheetKeyOf(question), given }, isTyping);
};

const whileAnswering = {
  mode: 'answer',
  time: { label: 'Time', text: countdown.text },
  note: () => savedText(photosLeft()),
  onChange: saveChange,
  photosView: (question: SittingQuestion) => photosFor(question).view(),
  mayLeaveQuestion(question: SittingQuestion, way: 'on' | 'back') {
    if (question.type === 'options') return true;
    const photos = photosFor(question);
    const hasTooMany = photos.files.length > limits.files;
    // The student waits only for uploads that make progress. Photos that a bad connection has stopped arrive later. Nobody
    // waits on the way back to the paper: there the student can answer other questions while a slow upload goes on.
    const hasToWait = way === 'on' && photos.isUploading;
    if (hasToWait) say('Please wait. Upload in progress');
    else if (hasTooMany) say(`Maximum ${limits.files} files allowed`);
    return !hasToWait && !hasTooMany;
  },
  endExam,
  mayLeave: () => askSure(`Leave the exam: ${attemptedText()} answered`),
  afterLeaving() {
    isPaperOpen = false;
    stop();
  },
} satisfies Partial<PaperSettings>;

function stop() {
  isRunning = false;
  countdown.stop();
}
function startClock() {
  isRunning = true;
  countdown.start({
    endsAt: endOf(state.exam),
    afterEnd: timeOver,
    askForTime() {
      // The countdown asks when the phone is online again, and then stopped uploads can go on too.
      retryPhotos();
      void askForNewestExam();
    },
  });
}
/** Takes over the server's time, and returns the open exam as the server has it now. Undefined once it is over. */
async function askForNewestExam({ id: examId } = state.exam) {
  const began = performance.now();
  const reply = await quietly(examServer.givenExams, { over: false, month: allMonths });
  if (!reply) return undefined;
  clock.sync(reply.time, performance.now() - began);
  // If the page is opened again without a network, the exam has to end when it ends now, not when it did before.
  void keep(listName(false, allMonths), reply.exams);
  return reply.exams.find(({ id }) => id === examId);
}
/** Counts down to the exam's new end, and tells the student. */
function changeEnd(newestExam: GivenExam) {
  const hasMoreTime = endOf(newestExam) > endOf(state.exam);
  state.exam = newestExam;
  startClock();
  const { endDay, endTime } = newestExam;
  const end = hourText(toDeviceTime(`${endDay} ${endTime}:00`));
  say(hasMoreTime ? `You have more time, until ${end}.` : `This exam ends earlier now, at ${end}.`, 'note');
}
/**
 * Loads the paper again if its author has changed it since the student opened it. Otherwise the student would answer the
 * old words, miss questions that count, and count on time that there isn't.
 */
async function loadChanges(version?: string) {
  const [firstRow] = paper.rows;
  if (!isRunning || !firstRow || version === paperVersion) return;
  const sheetKey = sheetKeyOf(firstRow.question);
  const reply = await quietly(examServer.changedPaper, { sheet: sheetKey });
  const isStillOpen = isRunning && paper.rows[0] === firstRow;
  if (!reply || !isStillOpen || reply.version === paperVersion) return;
  void keepChangedPaper(state.exam.id, paper.settings.heading, reply);
  fetchAhead(reply.questions.flatMap(({ files }) => readStoredList(files)));
  const labels = changePaper(reply);
  if (labels.length) say(`Your teacher has changed the paper. Please read again: ${labels.join(', ')}`, 'note');
  const newestExam = await askForNewestExam();
  // Without an answer, the phone asks for both again after the next save.
  if (!newestExam || !isRunning) return;
  paperVersion = reply.version;
  if (endOf(newestExam) !== endOf(state.exam)) changeEnd(newestExam);
}
onSaved((sheet, version) => {
  const [firstRow] = paper.rows;
  if (firstRow && sheet === sheetKeyOf(firstRow.question)) void loadChanges(version);
});
/** The texts for the error codes with which the server refuses all further answers from this device. */
const endings: Record<number, string> = {
  [learningCodes.otherDevice]:
    "This exam was started anew or on another device. Answers from here don't count any more.",
  [learningCodes.examOver]: 'This exam is over. No more answers are taken.',
};
// Ends the exam on this phone once the server has refused an answer because no more of them count.
onRefusals(refusals => {
  const [firstRow] = paper.rows;
  if (!isRunning || !firstRow) return;
  const sheetKey = sheetKeyOf(firstRow.question);
  const endingRefusal = refusals.find(({ sheet, code }) => sheet === sheetKey && code in endings);
  if (!endingRefusal) return;
  stop();
  showEnd(endings[endingRefusal.code]!, 'Close');
});

/* Ending an exam */

async function close() {
  if (await closeScreen(sheet)) reloadList();
}
/**
 * Shows that the exam has ended, and returns the function that takes this back. `savedLine` returns the line that says
 * whether the answers are saved.
 */
function showEnd(text: string, button: string, savedLine = () => '') {
  const closeOverlay = showOverlay(
    text,
    () => html`${savedLine() ? html`<p class="of-what" role="status">${savedLine()}</p>` : ''}<p class="ask">${text}</p>
      <div class="answers"><button class="main" data-focus @click=${leave}>${button}</button></div>`,
    { ignoresTapsBeside: true, onDismiss: close },
  );
  function leave() {
    closeOverlay();
    return close();
  }
  return closeOverlay;
}
const areAllSaved = () => !outbox.waitingCount && !photosLeft();
const sendingText = 'Your answers are being sent. This phone keeps them until then.';
function answersText() {
  if (areAllSaved()) return `Your answers are saved: ${attemptedText()}.`;
  return connection.online ? sendingText : keptText;
}
const changingText = 'Please wait: your teacher is changing this exam.';
const textAtEnd = () => (state.isBeingChanged ? `${answersText()} ${changingText}` : answersText());
/** Asks whether an exam whose time is over here is "over" for good or "changing". Undefined if no answer came. */
async function stateAfterEnd() {
  let answer: 'over' | 'changing' | undefined;
  const take = (newAnswer: typeof answer) => () => {
    answer = newAnswer;
  };
  const sheetKey = sheetKeyOf(paper.rows[0]!.question);
  await ask(examServer.changedPaper({ sheet: sheetKey }, { silent: true }), {
    quiet: true,
    onErrorCode: {
      [learningCodes.examOver]: take('over'),
      [learningCodes.otherDevice]: take('over'),
      // The exam was put off. The student opens it again from the list.
      [learningCodes.examNotYet]: take('over'),
      // The exam is hidden while its author changes it.
      [commonCodes.notAllowed]: take('changing'),
    },
  });
  return answer;
}
/** How often the phone asks for more time, while the student still has the paper open. */
const askForMoreTimeEveryMs = 10_000;
async function timeOver() {
  isRunning = false;
  state.isBeingChanged = false;
  const { exam } = state;
  const takeBackEnd = showEnd('Exam time over. Thank you for Appearing.', 'Submit', textAtEnd);
  const isStillAtEnd = () => isPaperOpen && !isRunning && state.exam === exam;
  // A teacher may have given the students more time since they opened the paper, or may be doing so now.
  while (isStillAtEnd()) {
    const newestExam = await askForNewestExam();
    if (!isStillAtEnd()) return;
    const hasBegun = newestExam && startOf(newestExam) <= clock.now();
    if (hasBegun && endOf(newestExam) > endOf(exam)) {
      takeBackEnd();
      return changeEnd(newestExam);
    }
    const answer = await stateAfterEnd();
    state.isBeingChanged = answer === 'changing';
    if (answer === 'over') return;
    await wait(askForMoreTimeEveryMs);
  }
}
async function endExam() {
  if (!whileAnswering.mayLeaveQuestion(currentRow()!.question, 'on')) return;
  // Nobody should leave without a question that was added last. On a slow line the student needn't wait for that. A second
  // tap on "Exit" meanwhile would ask twice.
  coverPage();
  await Promise.race([loadChanges(), wait(1000)]).finally(uncoverPage);
  const isComplete = answerableRows().every(({ question }) => isAnswered(question));
  const warning = isComplete ? 'Are You Sure?' : 'All questions are not completed. still exit the exam?';
  if (!(await showConfirm(warning, { about: `Answered: ${attemptedText()}` }))) return;
  await sendAll();
  stop();
  showEnd('Thank you for Appearing.', 'Close', answersText);
}
