/**
 * Measures the server's methods on the large database of `test/institutes.ts`, and returns the slowest ones. Methods that
 * can be called without signing in are left out.
 */
import { readFileSync, rmSync } from 'node:fs';
import { noAnchor } from '../../contract/pages.ts';
import { payMode } from '../../contract/payment-modes.ts';
import { orgTypes } from '../../contract/records.ts';
import { allMonths } from '../../contract/services/exams.ts';
import { today } from '../../server/domain/clock.ts';
import { servedMethods } from '../../server/remoting.ts';
import { store } from '../../server/store/store.ts';
import { type ActingPerson, actAs, demoPhones } from '../../server/testing.ts';
import { tryMethod, typeWithMethod } from '../../server/trying.ts';
import { openInstitutes } from '../institutes.ts';

type Served = ReturnType<typeof servedMethods>[number];

/**
 * The time in milliseconds that the processor has spent on this thread, which handles all calls. Other programs on a
 * busy machine don't change it.
 */
const processorTime = () => Number(readFileSync('/proc/thread-self/schedstat', 'utf8').split(' ')[0]) / 1e6;

const day = today();
const thisMonth = day.slice(0, 7);
/** By the names of the parameters, values that all methods accept. `tryMethod` finds the ids of records itself. */
const commonValues = {
  day,
  starts: day,
  ends: day,
  due: day,
  startDay: day,
  endDay: day,
  startTime: '09:00',
  endTime: '10:00',
  from: `${thisMonth}-01`,
  to: `${thisMonth}-28`,
  month: allMonths,
  birth: '2015-01-01',
  oldest: '900000',
  anchor: noAnchor,
  text: 'Something',
  title: 'Something',
  name: 'Something new',
  first: 'Asha',
  last: 'Rao',
  address: 'Here',
  phone: '9000000777',
  phones: '9000000777',
  amount: '100',
  mode: payMode.cash,
  audience: 'A',
  gender: 'M',
  access: 'A',
  part: 'all',
  published: 'Y',
  website: '',
  flag: 'Y',
  reach: 'B',
  language: 'English',
  file: '',
  files: '',
  picture: '',
};
/**
 * Other parameters, such as `type`, accept different letters or words in different methods. So each method is called
 * with all these variants, and refused calls don't count.
 */
const variants = [
  { ...commonValues, type: 'S', kind: 'S', class: '0', direction: '0', keyType: 'page' },
  { ...commonValues, type: 'B', kind: 'B', direction: 'N', keyType: 'pages' },
  {
    ...commonValues,
    type: 'C',
    kind: 'A',
    state: 'D',
    status: 'A',
    keyType: 'person',
    each: 'person',
    value: 'P',
    what: 'active',
  },
  {
    ...commonValues,
    type: 'A',
    kind: 'Q',
    state: 'P',
    from: '0',
    to: '0',
    value: 'P',
    what: 'published',
    keyType: 'news',
  },
];

/** Measures a query that calls the SQL function `today()` in each of its rows, as many queries of the server do. */
function timeOfToday(rows: number) {
  const start = processorTime();
  store.one(`with recursive n(i) as (select 1 union all select i + 1 from n where i < ${rows})
    select count(*) from n where today() > ''`);
  return processorTime() - start;
}

/** The shortest of three calls with these values, or undefined when the server refuses them. */
async function timeOf(served: Served, person: ActingPerson, values: Record<string, string>) {
  const times: number[] = [];
  // The first of the four calls doesn't count, because SQL statements are prepared then.
  for (let run = 0; run < 4; run++) {
    store.run('begin');
    const start = processorTime();
    const isAnswered = await tryMethod(served, person, values).then(
      () => true,
      () => false,
    );
    times.push(processorTime() - start);
    store.run('rollback');
    if (!isAnswered) return undefined;
  }
  return Math.min(...times.slice(1));
}
/**
 * The longest time that a call of this method takes, whoever of these people makes it. Undefined when the server refuses
 * all calls.
 */
async function longestTimeOf(served: Served, people: readonly ActingPerson[]) {
  const times: number[] = [];
  for (const person of people) {
    for (const variant of variants) {
      const time = await timeOf(served, person, variant);
      if (time !== undefined) times.push(time);
    }
  }
  return times.length ? Math.max(...times) : undefined;
}

export async function bench(): Promise<[name: string, value: number, unit: string][]> {
  const folder = await openInstitutes();
  // The output of the server must not mix with the figures.
  const print = console.log;
  console.log = () => {};
  const peopleOfCoaching = [actAs(demoPhones.omar)];
  const peopleOfSchool = [
    actAs(demoPhones.asha),
    actAs(demoPhones.ravi, ({ type }) => type === orgTypes.school),
    actAs(demoPhones.nina),
  ];
  const slowest = { read: { name: '', time: 0 }, write: { name: '', time: 0 } };
  let answeredMethods = 0;
  for (const served of servedMethods()) {
    if (served.method.right === 'public') continue;
    const people = typeWithMethod(served) === orgTypes.coaching ? peopleOfCoaching : peopleOfSchool;
    const time = await longestTimeOf(served, people);
    if (time === undefined) continue;
    answeredMethods++;
    const kind = served.method.effect === 'reads' ? 'read' : 'write';
    if (time > slowest[kind].time) slowest[kind] = { name: served.method.wire, time };
  }
  console.log = print;
  const todayTime = timeOfToday(100_000);
  store.close();
  rmSync(folder, { recursive: true });
  return [
    [`slowest read among twenty institutes (${slowest.read.name})`, slowest.read.time, 'ms of processor time'],
    [`slowest write among twenty institutes (${slowest.write.name})`, slowest.write.time, 'ms of processor time'],
    ['methods measured among twenty institutes', answeredMethods, 'methods'],
    ['100,000 rows that ask SQL for the day', todayTime, 'ms of processor time'],
  ];
}
