/**
 * For tests: the demo in memory, and its people as callers, in milliseconds and along the whole way of a call. Whenever
 * they run, it is noon of an ordinary school day; a test of another day sets the clock.
 */
import { type Client, connect, type Written } from '../client/remote/client.ts';
import type { Remote } from '../client/remote/remote.ts';
import { textsThatTravel } from '../contract/markup.ts';
import { payMode } from '../contract/payment-modes.ts';
import { type Account, contextOf } from '../contract/records.ts';
import type { Service } from '../contract/service.ts';
import { batchService } from '../contract/services/batches.ts';
import { enrolmentService } from '../contract/services/enrolments.ts';
import { peopleService } from '../contract/services/people.ts';
import { decodeReply, encodeRequest } from '../contract/wire.ts';
import { fillDemo } from './demo/demo.ts';
import { accountsOf } from './domain/accounts.ts';
import { momentOf, setClock, today } from './domain/clock.ts';
import { sessionByKey, startSession } from './domain/signin.ts';
import { answerRequest, type Sender } from './remoting.ts';
import './services/index.ts';
import { openAccount } from './domain/callers.ts';
import { settings } from './settings.ts';
import { store } from './store/store.ts';

const ahead = momentOf('2026-06-15', '12:00') - Date.now();
/** Time goes on meanwhile, so what is newer stays newer. */
export const resetClock = () => setClock(Date.now() + ahead);
resetClock();

/** A fresh demo. The log keeps quiet. */
export async function openDemo() {
  resetClock();
  console.log = () => {};
  settings.demo = true;
  store.open();
  await fillDemo();
}

export interface ActingPerson {
  account: Account;
  /** What travels beside the body of each call; tests may change it. */
  sender: Sender;
  service<M>(service: Service<M>): Client<M, [written?: Written]>;
}
/** Somebody with an open account: the number's first, or the one that `which` chooses. */
export function actAs(phone: string, which: (account: Account) => boolean = () => true, supplied = {}): ActingPerson {
  const account = accountsOf(phone).find(which)!;
  const session = startSession(phone, true);
  const { type, role, loginId: id, loginKey: key } = account;
  const sender: Sender = { session, login: openAccount(sessionByKey(session)!, { type, role, id, key }) };
  const call = async (path: string, service: string, method: string, args: unknown[]) => {
    const { write, read } = textsThatTravel(path.startsWith('/Orvell/'));
    const body = encodeRequest([{ service, method, args: write(args) as unknown[] }], { batchId: 0 });
    const text = await answerRequest(body, path.split('/')[1]!, sender, () => '');
    const [answer] = decodeReply(text, 0).answers;
    if (answer && 'result' in answer) return read(answer.result);
    throw new Error(answer?.error.message ?? 'No answer');
  };
  const context = () => ({ ...contextOf(account), ...supplied });
  return { account, sender, service: table => connect(table, { call } as unknown as Remote, context) };
}

/**
 * The office of Summit Classes opens a second batch of a course, "Late", with a physics lesson of Ravi Sen, and Lena Voss
 * joins it. Answers the ids of both batches and of her enrolments.
 */
export async function joinSecondBatch() {
  const office = actAs('9000000009');
  const { id: student, class: course, section: morning } = actAs('9000000010').account;
  const work = office.service(batchService);
  const span = { starts: today(), ends: '2027-03-31', until: '' };
  await work.saveBatch({ ...span, name: 'Late', id: Number(course), admissionFee: 0, monthlyFee: 0, change: 'add' });
  const { batches, teachers, subjects } = await work.batches({ course: course! });
  const late = batches.find(({ name }) => name === 'Late')!.id;
  const [teacher, subject] = [teachers, subjects].map(
    all => all.find(({ name }) => ['Ravi Sen', 'Physics'].includes(name))!.id,
  );
  await work.addSlot({ batch: late, teacher, subject, weekday: '1', starts: '17:00', ends: '' });
  const paid = { registration: 0, fee: 0, paid: 0, mode: payMode.cash, note: '', first: '', phone: '' };
  await office.service(enrolmentService).enrol({ ...paid, batch: late, classId: course!, student });
  const { enrolments } = await office.service(peopleService).details({ role: 'S', member: student });
  return { student, course: course!, morning: morning!, late, enrolments };
}

/** What a call ends in that the server refuses. */
export const refused = (code: number) => ({ name: 'Refused', code });
