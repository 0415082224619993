/** The suggestions of students to their branch. */
import type { PageRequest } from '../../contract/pages.ts';
import { orgTypes } from '../../contract/records.ts';
import { store } from '../store/store.ts';
import type { Caller } from './accounts.ts';
import { type AcademicSession, neighboursOf } from './classes.ts';
import { momentOf, now } from './clock.ts';
import { fullNameSql } from './names.ts';
import { tellOffice } from './news.ts';
import { pageOf } from './pages.ts';
import { newestEnrolmentSql } from './places.ts';

interface Suggestion {
  id: number;
  title: string;
  text: string;
  time: number;
  sender: string;
  /** The sender's class and section, "7 B". */
  class: string;
}
/**
 * The SQL condition for the suggestions that an office can read, with its values. A school reads those of one academic
 * session and of the holidays before and after it. A coaching institute, or a school without a session, reads them all.
 */
function conditionFor(caller: Caller, session: AcademicSession | undefined) {
  const { branch } = caller;
  if (caller.type === orgTypes.coaching || !session) return { conditionSql: 's.branch = :branch', values: { branch } };
  const { previousEnd, nextStart } = neighboursOf(caller, session);
  const from = previousEnd ? momentOf(previousEnd, '24:00') : 0;
  const until = nextStart ? momentOf(nextStart) : Number.MAX_SAFE_INTEGER;
  return {
    conditionSql: 's.branch = :branch and s.time >= :from and s.time < :until',
    values: { branch, from, until },
  };
}
export function countSuggestions(caller: Caller, session: AcademicSession | undefined) {
  const { conditionSql, values } = conditionFor(caller, session);
  return store.one<{ count: number }>(`select count(*) count from suggestion s where ${conditionSql}`, values)!.count;
}
/** SQL for a sender's enrolment in the session `:session`. Senders without one have their newest enrolment instead. */
const senderEnrolmentSql = `coalesce(
  (select id from enrolment where account = s.account and academic_session = :session),
  ${newestEnrolmentSql('s.account')})`;
/** SQL for the class and section of a suggestion's sender, as "7 B". */
const senderClassSql = `coalesce((
  select c.name || coalesce(' ' || section.name, '') from enrolment e join class c on c.id = e.class
  left join section on section.id = e.section where e.id = ${senderEnrolmentSql}), '')`;
export function suggestionsTo(caller: Caller, session: AcademicSession | undefined, page: PageRequest) {
  const { conditionSql, values } = conditionFor(caller, session);
  const query = `select s.id, s.title, s.text, s.time, ${fullNameSql} sender, ${senderClassSql} class
    from suggestion s join account a on a.id = s.account join person p on p.id = a.person where ${conditionSql}`;
  return pageOf<Suggestion>(
    query,
    { ...values, session: session?.id },
    { table: 'suggestion s', orderBy: 's.id' },
    page,
  );
}
export const suggestionsBy = ({ account }: Caller) =>
  store.all<Pick<Suggestion, 'title' | 'text' | 'time'>>(
    'select title, text, time from suggestion where account = ? order by id desc',
    account,
  );
export function suggest(
  { branch, account, name }: Pick<Caller, 'branch' | 'account' | 'name'>,
  title: string,
  text: string,
) {
  store.add('suggestion', { branch, account, title, text, time: now() });
  tellOffice('Suggestion Box', branch, { text: `${name}: ${title}\n${text}` });
}
