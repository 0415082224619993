/** Whether calls stay quick where many institutes have used one database for two years: every method, by several people. */
import { readFileSync, rmSync } from 'node:fs';
import { today } from '../../server/domain/clock.ts';
import { servedMethods } from '../../server/remoting.ts';
import { store } from '../../server/store/store.ts';
import { actAs } from '../../server/testing.ts';
import { tryMethod } from '../../server/trying.ts';
import { openInstitutes } from '../institutes.ts';

/** Milliseconds that the processor has worked for this thread, which serves everybody; busy neighbours don't count. */
const worked = () => Number(readFileSync('/proc/thread-self/schedstat', 'utf8').split(' ')[0]) / 1e6;

const day = today();
const month = day.slice(0, 7);
/** What pages send under these names. Types and kinds have a letter each: all of those are tried. */
const values = {
  day,
  starts: day,
  ends: day,
  due: day,
  startDay: day,
  endDay: day,
  startTime: '09:00',
  endTime: '10:00',
  from: `${month}-01`,
  to: `${month}-28`,
  month: '-1',
  birth: '2015-01-01',
  oldest: '900000',
  anchor: '0',
  text: 'Something',
  title: 'Something',
  name: 'Something new',
  first: 'Asha',
  last: 'Rao',
  address: 'Here',
  phone: '9000000777',
  phones: '9000000777',
  amount: '100',
  mode: 'B',
  audience: 'A',
  gender: 'M',
  access: 'A',
  part: 'all',
  published: 'Y',
  website: 'N',
  flag: 'Y',
  reach: 'B',
  language: 'English',
  file: '',
  files: '',
  picture: '',
};
const variants = [
  { ...values, type: 'S', kind: 'S', class: '0', direction: '0', of: 'page' },
  { ...values, type: 'B', kind: 'B', direction: 'N', of: 'pages' },
  {
    ...values,
    type: 'C',
    kind: 'A',
    state: 'D',
    status: 'A',
    of: 'person',
    each: 'person',
    value: 'P',
    what: 'active',
  },
  { ...values, type: 'A', kind: 'Q', state: 'P', from: '0', to: '0', value: 'P', what: 'published', of: 'news' },
];

/** Statements ask for the day once a row. */
function askForDays(rows: number) {
  const before = worked();
  store.one(`with recursive n(i) as (select 1 union all select i + 1 from n where i < ${rows})
    select count(*) from n where today() > ''`);
  return worked() - before;
}

export async function bench(): Promise<[name: string, value: number, unit: string][]> {
  const folder = await openInstitutes();
  const print = console.log;
  console.log = () => {};
  const coaching = actAs('9000000009');
  const school = [actAs('9000000001'), actAs('9000000002', ({ type }) => type === 'S'), actAs('9000000008')];
  const slowest = { read: { name: '', time: 0 }, write: { name: '', time: 0 } };
  let answered = 0;
  for (const served of servedMethods()) {
    if (served.method.right === 'public') continue;
    const [, path = '', only] = served.address.split(' ');
    const name = path.split('.')[1]!;
    const kind = served.method.effect === 'reads' ? 'read' : 'write';
    let isAnswered = false;
    for (const person of only === 'C' ? [coaching] : school) {
      for (const variant of variants) {
        const times: number[] = [];
        // The first time counts for nothing: its statements are prepared then.
        for (let n = 0; n < 4; n++) {
          store.run('begin');
          const before = worked();
          const isRight = await tryMethod(served, { S: person, C: person }, variant).then(
            () => true,
            () => false,
          );
          times.push(worked() - before);
          store.run('rollback');
          isAnswered ||= isRight;
          if (!isRight) break;
        }
        const time = Math.min(...times.slice(1));
        if (Number.isFinite(time) && time > slowest[kind].time) slowest[kind] = { name, time };
      }
    }
    if (isAnswered) answered++;
  }
  console.log = print;
  const days = askForDays(100_000);
  store.close();
  rmSync(folder, { recursive: true });
  return [
    [`slowest read among twenty institutes (${slowest.read.name})`, slowest.read.time, 'ms of processor time'],
    [`slowest write among twenty institutes (${slowest.write.name})`, slowest.write.time, 'ms of processor time'],
    ['methods tried for that', answered, 'methods'],
    ['100,000 rows that ask SQL for the day', days, 'ms of processor time'],
  ];
}
