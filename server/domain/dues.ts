/** Who owes fees, and reminding them. */

import { rupees } from '../../contract/money.ts';
import type { OrgType } from '../../contract/records.ts';
import { topicOf } from '../../contract/topics.ts';
import { store } from '../store/store.ts';
import type { Caller } from './accounts.ts';
import type { AcademicSession } from './classes.ts';
import { addFeedItem } from './feed.ts';
import { balanceOf, nameOrNumber, owed } from './fees.ts';
import { reachAccounts, sendEach } from './messages.ts';
import type { Member } from './people.ts';
import type { Place } from './places.ts';
import { notify } from './push.ts';

export interface Owing {
  id: number;
  name: string;
  balance: number;
  phones: string;
  place: string;
}
const owing = `
  select a.id, ${nameOrNumber} name, ${owed('e')} balance,
    p.phone || coalesce(',' || d.other, '') phones, c.name || coalesce(' - ' || s.name, '') place,
    e.ended = 1 or a.active = 0 ended
  from enrolment e join account a on a.id = e.account join person p on p.id = a.person join class c on c.id = e.class
    left join section s on s.id = e.section left join details d on d.account = a.id
  where a.branch = ?`;

/** Who has left the batch or the school stays to be found there until everything is paid. */
export const balancesIn = ({ branch }: Caller, { class: of, section }: Place) =>
  store.all<Owing>(
    `select * from (${owing} and e.class = ? and e.section is ?) e where not ended or balance <> 0
     order by ended, lower(name)`,
    ...[branch, of, section],
  );

/**
 * A coaching institute has no academic sessions: its students are listed once, with the newest of their batches, and
 * those who have left all of them with the last one.
 */
export const duesOf = ({ branch, type }: Caller, session: AcademicSession | undefined) =>
  store.all<Owing>(
    `select * from (${owing} and e.id = (
       select id from enrolment where account = a.id and academic_session is ? order by ended, id desc limit 1)) e
     where balance > 0 order by lower(name)`,
    ...[branch, type === 'S' ? session?.id : null],
  );

/** Reminds those who owe something: in the app, and by SMS if wished. Answers why nobody was reminded. */
export const remind = ({ branch }: Caller, students: readonly Member[], bySms: boolean) =>
  store.transaction(() => {
    const { place } = store.one<{ place: string }>(
      'select o.name place from branch b join organisation o on o.id = b.organisation where b.id = ?',
      branch,
    )!;
    const letters = [...new Set(students.map(({ id }) => id))].flatMap(id => {
      const balance = balanceOf(id);
      const [person] = reachAccounts([id]);
      const name = store.one<{ name: string | null }>(
        'select first_name name from person p join account a on a.person = p.id where a.id = ?',
        id,
      )!.name;
      const text = `Fees of Rs. ${rupees(balance)} are due${name ? ` for ${name}` : ''}. ${place}`;
      return balance > 0 ? [{ id, numbers: [person!.phone], text }] : [];
    });
    if (!letters.length) return { errorCode: 21 };
    const refusal = bySms ? sendEach(branch, letters) : undefined;
    if (refusal) return refusal;
    for (const { id, text } of letters) tellOfFees(id, 'Outstanding Fees', text);
    return undefined;
  });

/** Puts it into the feed of the student, whose page then looks for the new balance. */
export function tellOfFees(student: number, title: string, text: string) {
  const { type } = store.one<{ type: OrgType }>(
    `select o.type from account a join branch b on b.id = a.branch join organisation o on o.id = b.organisation
     where a.id = ?`,
    student,
  )!;
  addFeedItem({ type, title, text, audience: [{ account: student }] });
}
export const tellOfReceipt = (student: number, amount: number, how = '') =>
  tellOfFees(student, 'Fee Receipt Generated', `Rs. ${rupees(amount)} received${how}. Thank you.`);

/** Without a word of its own: the page of a coaching student looks for the new balance and lessons. */
export const refreshHome = (student: number) => notify([topicOf('C', { account: student })], 'summary');
