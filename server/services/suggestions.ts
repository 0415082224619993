/** The suggestions of a branch's students, as its office reads them. */
import { coachingBox, suggestionBox, suggestionService } from '../../contract/services/suggestions.ts';
import type { Caller } from '../domain/accounts.ts';
import type { AcademicSession } from '../domain/classes.ts';
import { now, wireTime } from '../domain/clock.ts';
import { pageOf } from '../domain/pages.ts';
import { newestPlace } from '../domain/places.ts';
import { invalid, serve } from '../remoting.ts';
import { store } from '../store/store.ts';

interface Suggestion {
  id: number;
  title: string;
  text: string;
  time: number;
  sender: string;
  class: string;
}
/** A coaching institute reads them all, a school those of one session. */
function asked({ branch, type }: Caller, session: AcademicSession | undefined) {
  const values = [branch];
  if (type !== 'S' || !session) return { where: 's.branch = ?', values };
  const from = Date.parse(`${session.starts}T00:00+05:30`);
  const until = Date.parse(`${session.ends}T24:00+05:30`);
  return { where: 's.branch = ? and s.time >= ? and s.time < ?', values: [...values, from, until] };
}

serve(suggestionService, {
  count(caller, { session }) {
    const { where, values } = asked(caller, session);
    return { count: store.one<{ n: number }>(`select count(*) n from suggestion s where ${where}`, ...values)!.n };
  },
  suggestions(caller, { session, ...page }) {
    const { where, values } = asked(caller, session);
    const query = `select s.id, s.title, s.text, s.time, trim(p.first_name || ' ' || coalesce(p.last_name, '')) sender,
        coalesce((select c.name || coalesce(' ' || z.name, '') from enrolment e join class c on c.id = e.class
          left join section z on z.id = e.section where e.id = coalesce((
            select id from enrolment where account = s.account and academic_session = ${session?.id ?? null}),
            ${newestPlace('s.account')})), '') class
      from suggestion s join account a on a.id = s.account join person p on p.id = a.person where ${where}`;
    return {
      rows: pageOf<Suggestion>(query, values, { of: 'suggestion s', by: 's.id' }, page).map(({ time, ...row }) => ({
        ...row,
        id: String(row.id),
        date: wireTime(time),
      })),
    };
  },
});

const fits = (text: string, longest: number) => text.length >= 5 && text.length <= longest;
/** Who suggests it, the session says. */
function suggest({ branch, account }: Caller, { title, text }: { title: string; text: string }) {
  if (!fits(title.trim(), 120) || !fits(text.trim(), 1000)) return invalid;
  store.run(
    'insert into suggestion(branch, account, title, text, time) values (?, ?, ?, ?, ?)',
    ...[branch, account, title.trim(), text.trim(), now()],
  );
  return {};
}
serve(suggestionBox, {
  suggestions: ({ account }) => ({
    suggestions: store
      .all<Suggestion>('select title, text, time from suggestion where account = ? order by id desc', account)
      .map(({ time, ...suggestion }) => ({ ...suggestion, time: wireTime(time) })),
  }),
  addSuggestion: suggest,
});
serve(coachingBox, { addSuggestion: suggest });
