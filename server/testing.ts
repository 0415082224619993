/**
 * For tests in process: opens the demo in memory and lets a test call the server's methods as one of its people. A call
 * goes through the client's functions, `remoting.ts` and the handler, but not over a network. The clock begins at noon
 * of 15 June 2026, an ordinary school day, so tests don't depend on when they run.
 */
import { type Client, connect, type Written } from '../client/remote/client.ts';
import type { Remote } from '../client/remote/remote.ts';
import { toStoredList } from '../contract/attachments.ts';
import { textsThatTravel } from '../contract/markup.ts';
import { payMode } from '../contract/payment-modes.ts';
import { type Account, contextOf, roles } from '../contract/records.ts';
import type { Service } from '../contract/service.ts';
import { batchService } from '../contract/services/batches.ts';
import { enrolmentService } from '../contract/services/enrolments.ts';
import { peopleService } from '../contract/services/people.ts';
import { decodeReply, encodeRequest } from '../contract/wire.ts';
import { fillDemo } from './demo/demo.ts';
import { accountsOf } from './domain/accounts.ts';
import { openAccount } from './domain/callers.ts';
import { momentOf, setClock, today } from './domain/clock.ts';
import { sessionByKey, startSession } from './domain/signin.ts';
import { answerRequest, type Sender } from './remoting.ts';
import { settings } from './settings.ts';
import { store } from './store/store.ts';
// Gives `remoting.ts` the handlers.
import './services/index.ts';

/** Stands in for the function that signs visitors in: people in tests have a session already. */
export const noSignIn = () => '';

const offsetToNoon = momentOf('2026-06-15', '12:00') - Date.now();
/** Undoes `setClock`. The clock then shows noon plus the time that the tests have taken so far. */
export const resetClock = () => setClock(Date.now() + offsetToNoon);
resetClock();

/** The phone numbers of the people in the demo whom tests act as. */
export const demoPhones = {
  /** Administrator of Greenfield School. */
  asha: '9000000001',
  /** Class teacher of 7 B at Greenfield School, and a teacher at Summit Classes, the coaching institute. */
  ravi: '9000000002',
  /** A student of 7 B. Her brother Kiran, a student of class 10, uses the same number. */
  meera: '9000000003',
  /** A student of 6 A whose name nobody has entered yet. */
  unnamed: '9000000004',
  /** A student of 8 A, who also has an account as a member of the staff. */
  dev: '9000000005',
  /** A student of 5 A, and of 7 A at Sunrise School. */
  tara: '9000000006',
  /** A student of 7 B. */
  nina: '9000000008',
  /** Administrator of Summit Classes. */
  omar: '9000000009',
  /** A student of Summit Classes. */
  lena: '9000000010',
  /** A colleague at Greenfield School who may use the chat and the community, but has no rights in the office. */
  isha: '9000000011',
  /** Administrator of Lakeside, another branch of Greenfield School. */
  leela: '9000000012',
  /** Looks after the buses of Greenfield School. */
  mohan: '9000000014',
  /** Administrator of Riverside School. */
  ella: '9000000020',
  /** Administrator of Harbour Classes, another coaching institute. */
  paul: '9000000030',
  /** A student of 7 A. */
  maya: '9000000061',
};

/** Opens a new demo and silences the log. */
export async function openDemo() {
  resetClock();
  console.log = () => {};
  settings.demo = true;
  store.open();
  await fillDemo();
}

/** A person of the demo who has signed in and opened an account. */
export interface ActingPerson {
  account: Account;
  /** The cookies and headers that travel with each call. Tests can change them. */
  sender: Sender;
  /** The methods of a service, as screens call them. Tests can leave out `written`, the form that screens pass. */
  service<M>(service: Service<M>): Client<M, [written?: Written]>;
}
/**
 * Signs in with a phone number and opens its first account for which `which` returns true. `changedContext` replaces
 * what a page sends of its account, as `{ session: '3' }` for a page on which another academic session is chosen.
 */
export function actAs(
  phone: string,
  which: (account: Account) => boolean = () => true,
  changedContext = {},
): ActingPerson {
  const account = accountsOf(phone).find(which)!;
  const session = startSession(phone, { byOtp: true });
  const sender: Sender = { session, login: openAccount(sessionByKey(session)!, account) };
  /** Sends a call to the server in this process, in place of the phone's `Remote`. The path is as "/Orvell/dwr". */
  const call = async (path: string, service: string, method: string, args: unknown[]) => {
    const firstFolder = path.split('/')[1]!;
    const isCallOfModule = firstFolder === 'Orvell';
    const { write, read } = textsThatTravel(isCallOfModule);
    const body = encodeRequest([{ service, method, args: write(args) as unknown[] }], { batchId: 0 });
    const reply = await answerRequest(body, firstFolder, sender, noSignIn);
    const [answer] = decodeReply(reply, 0).answers;
    if (answer && 'result' in answer) return read(answer.result);
    throw new Error(answer?.error.message ?? 'No answer');
  };
  const context = () => ({ ...contextOf(account), ...changedContext });
  return { account, sender, service: table => connect(table, { call } as unknown as Remote, context) };
}

/**
 * Adds a second batch, "Late", to Lena Voss's course at Summit Classes, with a physics lesson of Ravi Sen, and enrols
 * her in it too. Returns the ids of both batches and of her enrolments.
 */
export async function joinSecondBatch() {
  const office = actAs(demoPhones.omar);
  const { id: student, class: course, section: morning } = actAs(demoPhones.lena).account;
  const officeBatches = office.service(batchService);
  // `until` would be the last day on which the batch's students may sign in.
  const dates = { starts: today(), ends: '2027-03-31', until: '' };
  // With `add`, the `id` is that of the course.
  await officeBatches.saveBatch({
    ...dates,
    name: 'Late',
    id: Number(course),
    admissionFee: 0,
    monthlyFee: 0,
    change: 'add',
  });
  const { batches, teachers, subjects } = await officeBatches.batches({ course: course! });
  const late = batches.find(({ name }) => name === 'Late')!.id;
  const teacher = teachers.find(({ name }) => name === 'Ravi Sen')!.id;
  const subject = subjects.find(({ name }) => name === 'Physics')!.id;
  await officeBatches.addSlot({ batch: late, teacher, subject, weekday: '1', starts: '17:00', ends: '' });
  const noFees = { admissionFee: 0, monthlyFee: 0, paid: 0, mode: payMode.cash, note: '' };
  // The server finds the student by `student`, and ignores the name and the number that pages send too.
  const unused = { first: '', phone: '' };
  await office.service(enrolmentService).enrol({ ...noFees, ...unused, batch: late, classId: course!, student });
  const { enrolments } = await office.service(peopleService).details({ role: roles.student, member: student });
  return { student, course: course!, morning: morning!, late, enrolments };
}

interface UploadedFile {
  id: string;
  /** The kind of record for which the file was uploaded, such as "NOTICE". */
  module: string;
  name?: string;
  type?: string;
  size?: number;
}
/**
 * Adds the row of a file as if this person had uploaded it, but stores no bytes. Returns the file as calls send it:
 * "f1@a.jpg@1@,".
 */
export function addUpload(
  { account }: ActingPerson,
  { id, module, name = 'a.jpg', type = 'image/jpeg', size = 1 }: UploadedFile,
) {
  store.addWithoutId('file', {
    id,
    account: Number(account.id),
    organisation: Number(account.organisation),
    module,
    name,
    type,
    size,
    preview: 0,
    time: 0,
  });
  return toStoredList([{ id, name, size, duration: '' }]);
}

/** The error of a refused call, for `assert.rejects`. */
export const refused = (code: number) => ({ name: 'Refused', code });
