/**
 * 300 students sit an exam. All start within one minute and give an answer every 5 seconds. In the middle the server is
 * killed and started again. At the end the server must have the last answers of each student.
 */
import { randomUUID } from 'node:crypto';
import { setTimeout as wait } from 'node:timers/promises';
import { connect, Refused } from '../../client/remote/client.ts';
import type { Remote } from '../../client/remote/remote.ts';
import { learningCodes } from '../../contract/codes.ts';
import { roles } from '../../contract/records.ts';
import { sittingService } from '../../contract/services/exams.ts';
import { callKey, decodeReply, encodeRequest } from '../../contract/wire.ts';
import { accountsOf } from '../../server/domain/accounts.ts';
import { openAccount } from '../../server/domain/callers.ts';
import { signedKey } from '../../server/domain/secrets.ts';
import { sessionByKey, startSession } from '../../server/domain/signin.ts';
import { store } from '../../server/store/store.ts';
import { people, startServer } from '../fixture.ts';

const students = 300;
/** All students start within so many milliseconds. */
const startsWithin = 60_000;
/** Milliseconds from one answer of a student to the next. */
const answerInterval = 5000;
/** The length of the exam in milliseconds. */
const examLength = 90_000;

/**
 * Adds students to 7 B, signs them in and gives them the demo's practice exam. Returns the exam's key, and for each
 * student the keys of the session and of the opened account, which calls send as cookies.
 */
function enrolAll(data: string) {
  store.open(data);
  const { id: exam, part } = store.one<{ id: number; part: number }>(
    `select exam.id, exam_part.id part from exam join exam_part on exam_part.exam = exam.id
     where exam.title = 'Plants, practice'`,
  )!;
  // The new students get the branch and the section of Nina, who is in 7 B.
  const nina = store.one<{ id: number }>(
    'select account.id from account join person on person.id = account.person where person.phone = ?',
    people.nina.number,
  )!.id;
  const signIns = store.transaction(() =>
    Array.from({ length: students }, (_, index) => {
      const phone = String(8_000_000_000 + index);
      store.run('insert into phone(number) values (?)', phone);
      const person = store.insert('insert into person(phone, first_name) values (?, ?)', phone, `Student ${index}`);
      const account = store.insert(
        `insert into account(person, branch, role, since)
         select ?, branch, '${roles.student}', 0 from account where id = ?`,
        person,
        nina,
      );
      store.run(
        `insert into enrolment(account, academic_session, class, section)
         select ?, academic_session, class, section from enrolment where account = ?`,
        account,
        nina,
      );
      store.run('insert into exam_student(part, account) values (?, ?)', part, account);
      const session = startSession(phone, { byOtp: true });
      const [ownAccount] = accountsOf(phone);
      return { session, accountKey: openAccount(sessionByKey(session)!, ownAccount!)! };
    }),
  );
  const key = signedKey('exam', exam);
  store.close();
  return { key, signIns };
}

/** What the bench measures while all students write. */
interface Figures {
  /** How long the server took to save each answer, in milliseconds. Answers that were sent again don't count. */
  saveTimes: number[];
  /** How many answers had to be sent again. */
  repeated: number;
  /** How many of the students' last answers the server doesn't have at the end. */
  lost: number;
}
type SignIn = ReturnType<typeof enrolAll>['signIns'][number];

/** Sends a call once, and returns the result from the server's answer. */
async function send(address: string, request: { headers: Record<string, string>; body: string }) {
  const reply = await fetch(address, { ...request, method: 'POST', signal: AbortSignal.timeout(20_000) });
  const [answer] = decodeReply(await reply.text(), 0).answers;
  if (!answer || !('result' in answer)) throw new Error(answer?.error.message);
  return answer.result;
}
/** Makes the calls of one student's phone: it sends the same call with the same key until the server answers. */
function connectPhone(url: string, { session, accountKey }: SignIn, figures: Figures) {
  async function call(path: string, service: string, method: string, args: unknown[]) {
    const address = `${url}${path}/call/plaincall/${service}.${method}.dwr`;
    const headers = {
      'Content-Type': 'text/plain',
      Cookie: `ovSession=${session}; ovUserLoginKey=${accountKey}`,
      [callKey]: randomUUID(),
    };
    const body = encodeRequest([{ service, method, args }], { batchId: 0 });
    for (let tries = 0; ; tries++) {
      try {
        const began = performance.now();
        const result = await send(address, { headers, body });
        if (method === sittingService.methods.saveAnswer.wire) {
          if (tries) figures.repeated++;
          else figures.saveTimes.push(performance.now() - began);
        }
        return result;
      } catch (error) {
        // The restart takes a few seconds. After half a minute something else must be wrong.
        if (tries > 60) throw error;
        await wait(500);
      }
    }
  }
  return connect(sittingService, { call } as unknown as Remote);
}
type Phone = ReturnType<typeof connectPhone>;
type Question = Awaited<ReturnType<Phone['openPaper']>>['questions'][number];

/** Opens the exam. While too many students start at once, the server asks to try again a little later. */
async function openPaper(phone: Phone, exam: string, device: string, pause = 1000): Promise<Question[]> {
  try {
    return (await phone.openPaper({ exam, mode: 'sit', device, model: 'Bench' })).questions;
  } catch (error) {
    if (!(error instanceof Refused && error.code === learningCodes.crowded)) throw error;
    await wait(pause);
    return openPaper(phone, exam, device, Math.min(2 * pause, 6000));
  }
}
/** Answers one question after another until the `end`. Returns the last answer to each question, by its id. */
async function answerUntil(end: number, phone: Phone, questions: readonly Question[], student: number) {
  const lastAnswers = new Map<string, string>();
  for (let turn = 0; Date.now() < end; turn++) {
    // The `key` of a question is that of the student's answer sheet.
    const { id, key: sheet, type } = questions[turn % questions.length]!;
    // For a question with options, the answer is the index of the chosen option.
    const answer = type === 'options' ? String(turn % 2) : `Answer ${turn} of student ${student}`;
    const began = Date.now();
    await phone.saveAnswer({ answer, files: '', review: false, sheet, question: id, givenAt: began });
    lastAnswers.set(id, answer);
    await wait(Math.max(answerInterval - (Date.now() - began), 0));
  }
  return lastAnswers;
}

export async function bench(): Promise<[name: string, value: number, unit: string][]> {
  const server = await startServer();
  const { key: exam, signIns } = enrolAll(server.data);
  const figures: Figures = { saveTimes: [], repeated: 0, lost: 0 };
  async function sit(signIn: SignIn, index: number) {
    const phone = connectPhone(server.url, signIn, figures);
    const device = `phone ${index}`;
    const end = Date.now() + examLength;
    await wait((index / students) * startsWithin);
    const questions = await openPaper(phone, exam, device);
    const lastAnswers = await answerUntil(end, phone, questions, index);
    const storedQuestions = await openPaper(phone, exam, device);
    figures.lost += storedQuestions.filter(
      ({ id, answer }) => lastAnswers.has(id) && lastAnswers.get(id) !== answer,
    ).length;
  }
  const restart = wait(examLength / 2).then(async () => {
    await server.stop();
    await server.start();
  });
  await Promise.all([restart, ...signIns.map(sit)]);
  await server.remove();
  const saveTimes = figures.saveTimes.sort((a, b) => a - b);
  return [
    ['exam of 300 students: slowest saves (99 of 100)', saveTimes[Math.floor(saveTimes.length * 0.99)]!, 'ms'],
    ['exam of 300 students: answers saved at once', saveTimes.length, 'answers'],
    ['exam of 300 students: answers sent again after the server was killed', figures.repeated, 'answers'],
    ['exam of 300 students: answers lost', figures.lost, 'answers'],
  ];
}
