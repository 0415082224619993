/** Enquiries: people who ask a branch about joining a class, and the office's remarks on each call with them. */
import { letterOf } from '../../contract/kinds.ts';
import { allClasses } from '../../contract/services/classes.ts';
import {
  type Level,
  levelKind,
  mostClosedEnquiries,
  type Source,
  sourceKind,
} from '../../contract/services/enquiries.ts';
import { newsTitle } from '../../contract/services/feed.ts';
import { store } from '../store/store.ts';
import type { Caller } from './accounts.ts';
import type { Named } from './classes.ts';
import { now, timeOf, today } from './clock.ts';
import { tellOffice } from './news.ts';

/** What the office has written down about the person who asks. */
export interface EnquiryDetails {
  name: string;
  phone: string;
  /** The second phone number. */
  alternate: string;
  address: string;
  /** The day on which the office should call. */
  reminder: string;
}
export interface Enquiry extends EnquiryDetails {
  id: number;
  /** How interested the person is: a letter of `levelKind`. */
  level: string;
  /** Where the person heard of the institute: a digit of `sourceKind`. */
  source: string;
  open: number;
}
export const enquiryOf = ({ branch }: Caller, id: string) =>
  store.one<Enquiry>('select * from enquiry where id = ? and branch = ?', id, branch);
/** The classes that the enquiry `e` is linked to: the one that was asked about, and renamed ones of other years. */
const linkedClassesSql = '(select e.class union select class from enquiry_class where enquiry = e.id)';
const hasSameNameSql = 'l.name = c.name and l.branch = c.branch';
/**
 * SQL condition: the class `c` lists the enquiry `e`. Each academic session has classes of its own, so whoever asked about
 * "Class 5" last year is listed under this year's "Class 5". A class that has got the name of another one doesn't take
 * over its enquiries: within a year, the link counts and not the name. For the many enquiries without a renamed class,
 * comparing the names is enough, and much faster.
 */
export const isListedSql = `case when e.id in (select enquiry from enquiry_class) then
    c.id in ${linkedClassesSql} or (
      exists (select 1 from class l where l.id in ${linkedClassesSql} and ${hasSameNameSql})
      and not exists (select 1 from class l where l.id in ${linkedClassesSql} and l.academic_session = c.academic_session))
  else exists (select 1 from class l where l.id = e.class and ${hasSameNameSql}) end`;
/**
 * Has to run before a class is renamed. An enquiry about "Class 7" is listed under the classes of all years with this
 * name. Before one of them becomes "Class VII", this links the enquiry to it, and also to the class of another year.
 * That one stands for all that keep the name. A year in which the enquiry has a class already gets no second one.
 */
export const linkEnquiriesToClass = ({ id }: Pick<Named, 'id'>) =>
  store.run(
    `with listed as (
       select e.id, e.class, c.id renamed, (
         select min(id) from class n where name = c.name and branch = c.branch and id <> c.id and not exists (
           select 1 from class l where l.id in ${linkedClassesSql} and l.academic_session = n.academic_session)) namesake
       from class c join branch head on head.id = c.branch join branch b on b.organisation = head.organisation
         join enquiry e on e.branch = b.id and ${isListedSql}
       where c.id = :id)
     insert into enquiry_class(enquiry, class)
     select id, renamed from listed where renamed <> class
     union all select id, namesake from listed where namesake <> class on conflict do nothing`,
    { id },
  );
/** The enquiries about a class, or with `allClasses` about all of them, ordered by the day of the next call. */
export function enquiriesOf({ branch }: Caller, classId: string) {
  const isAboutClassSql = `exists (select 1 from class c where c.id = :classId and ${isListedSql})`;
  return store.all<Enquiry>(
    `select * from (
       select e.*, row_number() over (partition by open order by id desc) row_number from enquiry e
       where branch = :branch and ${classId === allClasses ? 'true' : isAboutClassSql}) found
     where open = 1 or row_number <= ${mostClosedEnquiries} order by reminder, id`,
    { branch, classId },
  );
}

type NewEnquiry = EnquiryDetails & { level: Level; source: Source; note: string };
export const addEnquiry = (caller: Caller, { id: classId }: Named, enquiry: NewEnquiry) =>
  store.transaction(() => {
    const id = store.add('enquiry', {
      branch: caller.branch,
      class: classId,
      name: enquiry.name,
      phone: enquiry.phone,
      alternate: enquiry.alternate,
      address: enquiry.address,
      reminder: enquiry.reminder,
      level: letterOf(levelKind, enquiry.level),
      source: letterOf(sourceKind, enquiry.source),
    });
    if (enquiry.note) addRemark(caller, { id }, enquiry.note);
  });
export const changeEnquiry = ({ id }: Enquiry, { name, phone, alternate, address, reminder }: EnquiryDetails) =>
  store.change('enquiry', id, { name, phone, alternate, address, reminder });
export const closeEnquiry = ({ id }: Enquiry) => store.change('enquiry', id, { open: 0 });

export const remarksOn = ({ id }: Enquiry) =>
  store.all<{ text: string; time: number }>('select text, time from enquiry_remark where enquiry = ? order by id', id);
export const addRemark = ({ account }: Caller, { id }: Pick<Enquiry, 'id'>, text: string) =>
  store.addWithoutId('enquiry_remark', { enquiry: id, text, time: now(), author: account });

/** Sends the office of a branch the list of people to call on a day, unless another server has sent it already. */
function tellWhomToCall(branch: number, day: string) {
  // The news has a title of its own for each branch and day: "Enquiry@3-2027-04-01".
  const record = `${branch}-${day}`;
  const wasSent = store.one('select 1 from feed_item where title = ?', newsTitle('Enquiry', record));
  if (wasSent) return;
  const due = store.all<Pick<Enquiry, 'name' | 'phone'>>(
    'select name, phone from enquiry where branch = ? and open = 1 and reminder = ? order by lower(name), id',
    branch,
    day,
  );
  if (!due.length) return;
  const text = ['Due today:', ...due.map(({ name, phone }) => `${name}, ${phone}`)].join('\n');
  tellOffice('Enquiry', branch, { text, record });
}
/** The time at which offices are reminded of the day's calls. */
const morning = '08:00';
let remindedOn = '';
/** Every server calls this regularly. The first call after `morning` sends the reminders; later calls do nothing. */
export function remindOfEnquiries() {
  const day = today();
  if (day === remindedOn || timeOf(now()) < morning) return;
  const waiting = store.all<{ branch: number; organisation: number }>(
    `select distinct e.branch, b.organisation from enquiry e join branch b on b.id = e.branch
     where e.open = 1 and e.reminder = ? order by e.branch`,
    day,
  );
  for (const { branch, organisation } of waiting) store.transaction(() => tellWhomToCall(branch, day), organisation);
  remindedOn = day;
}
