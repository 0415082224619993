/** What an institute's file says of each branch: its people, whom it holds back, and the folders of its drive. */
import { rupees } from '../../contract/money.ts';
import { accessText, tokensOf } from '../../contract/rights.ts';
import type { Institute } from '../institute-file.ts';
import { store } from '../store/store.ts';
import { now } from './clock.ts';
import { fullNameSql } from './names.ts';
import { keepPerson, personOf } from './persons.ts';
import { isStaffSql } from './roles.ts';
import { type Place, type Report, type Row, settle } from './settling.ts';

/** First administrators: the app looks after them later, and only what changed in the file is done. */
export function appoint({ branches }: Institute, { id, head, report }: Place) {
  const gone: string[] = [];
  for (const { name: branchName, value } of branches) {
    const branch = store.one<{ id: number; administrators: string; sms_bought: number } & Holding>(
      `select b.id, b.held_from, b.held_after, i.administrators, i.sms_bought from branch b join institute_branch i on i.branch = b.id
       where b.organisation = ? and i.name = ?`,
      id,
      branchName,
    )!;
    const wanted = value.administrators.map(({ name, value: phone }) => `${phone} ${name}`);
    const before = branch.administrators.split('\n').filter(Boolean);
    for (const one of wanted.filter(one => !before.includes(one))) {
      const came = admit(branch.id, one);
      if (came) report.push(`${nameIn(one)} is an administrator of ${branchName}${came === 'back' ? ' again' : ''}.`);
      if (branch.id === head) {
        for (const added of unnamed(id)) admit(added.id, one);
      }
    }
    for (const one of before.filter(one => !wanted.includes(one))) {
      const known = dismiss(branch.id, one);
      gone.push(one);
      report.push(
        known
          ? `${nameIn(one)} is no administrator of ${branchName} any more.`
          : `${nameIn(one)} has another name or number in ${branchName} by now. The app says who is an administrator there.`,
      );
    }
    const bought = value['sms bought'];
    if (bought !== branch.sms_bought) {
      const more = bought - branch.sms_bought;
      store.run('update branch set sms_left = sms_left + ? where id = ?', more, branch.id);
      report.push(`${branchName} has ${Math.abs(more)} ${more > 0 ? 'more' : 'fewer'} SMS.`);
    }
    hold(branch, branchName, value['hold back'], report);
    store.run(
      'update institute_branch set administrators = ?, sms_bought = ? where branch = ?',
      wanted.join('\n'),
      bought,
      branch.id,
    );
  }
  for (const one of gone) {
    if (!runsAny(id, one)) {
      for (const added of unnamed(id)) dismiss(added.id, one);
    }
  }
}
interface Holding {
  id: number;
  held_from: number | null;
  held_after: number;
}
function hold(before: Holding, name: string, rule: { owes: number; for: number } | undefined, report: Report) {
  const from = rule?.owes ?? null;
  const after = rule?.for ?? 0;
  if (from === before.held_from && after === before.held_after) return;
  store.run('update branch set held_from = ?, held_after = ? where id = ?', from, after, before.id);
  report.push(
    from ? `${name} holds back who owes ${rupees(from)} for ${after} days.` : `${name} holds back nobody any more.`,
  );
}

/**
 * Folders of the first level only come, since the app looks after them; those within also go, once they are empty.
 */
export function shelve({ branches }: Institute, { id, report, follows }: Place) {
  for (const { name, value } of branches) {
    const { branch } = store.one<{ branch: number }>(
      'select i.branch from institute_branch i join branch b on b.id = i.branch where b.organisation = ? and i.name = ?',
      id,
      name,
    )!;
    for (const folder of value['drive folders']) {
      const known = store.one<{ id: number }>(
        'select id from drive_folder where branch = ? and parent is null and lower(name) = lower(?)',
        branch,
        folder.name,
      )?.id;
      if (!known && follows) continue;
      if (!known) report.push(`${name} has the folder ${folder.name}.`);
      fill(
        branch,
        known ?? store.insert("insert into drive_folder(branch, name, access) values (?, ?, 'A')", branch, folder.name),
        folder.value,
        report,
      );
    }
  }
}
function fill(
  branch: number,
  parent: number,
  folders: Institute['branches'][number]['value']['drive folders'],
  report: Report,
) {
  settle(
    { table: 'drive_folder', where: { branch, parent }, what: 'the folder' },
    folders.map(({ name }) => ({ name, access: 'A' })),
    report,
    id =>
      !store.one(
        'select 1 from drive_file where folder = ? union all select 1 from drive_folder where parent = ?',
        id,
        id,
      ),
  );
  for (const { name, value } of folders) {
    const { id } = store.one<Row>('select id, name from drive_folder where parent = ? and name = ?', parent, name)!;
    fill(branch, id, value, report);
  }
}

/** Rights that no screen gives. Who comes later has them from the first day. */
const trusts = {
  'bus managers': { token: 'chlTrkBtn', does: 'looks after the buses' },
  'website editors': { token: 'websiteBtn', does: 'fills in the website' },
  'exam publishers': { token: 'exmGrpBtn', does: 'publishes the exams' },
} as const;
export const trusted = Object.keys(trusts) as (keyof typeof trusts)[];
export function entrust({ branches }: Institute, { id, report, follows }: Place) {
  for (const { name: branch, value } of branches) {
    const staff = store.all<{ id: number; access: string | null; phone: string; name: string }>(
      `select a.id, a.access, p.phone, ${fullNameSql} name from account a join person p on p.id = a.person
         join institute_branch i on i.branch = a.branch join branch b on b.id = a.branch
       where b.organisation = ? and i.name = ? and ${isStaffSql('a')} order by a.id`,
      id,
      branch,
    );
    for (const kind of trusted) {
      const { token, does } = trusts[kind];
      const named = value[kind].map(({ name, value: phone }) => `${phone} ${name}`.toLowerCase());
      for (const one of staff) {
        const held = tokensOf(one.access);
        const isNamed = named.includes(`${one.phone} ${one.name}`.toLowerCase());
        if (held.includes(token) === isNamed || (follows && !isNamed)) continue;
        one.access = accessText(isNamed ? [...held, token] : held.filter(other => other !== token));
        store.run('update account set access = ? where id = ?', one.access, one.id);
        report.push(`${one.name} ${does} of ${branch}${isNamed ? '' : ' no more'}.`);
      }
    }
  }
}

const nameIn = (one: string) => one.slice(one.indexOf(' ') + 1);
export const partsOf = (one: string) => {
  const [phone = '', first = '', ...rest] = one.split(' ');
  return { phone, first, last: rest.join(' ') };
};
/** The account of somebody who is an administrator of a branch, or was. */
const administrator = (branch: number, one: string) =>
  store.one<{ id: number }>(
    "select id from account where person = ? and branch = ? and role = 'A'",
    personOf(partsOf(one)) ?? 0,
    branch,
  )?.id;
/** Answers how somebody came who did not run the branch until now. */
function admit(branch: number, one: string) {
  const known = administrator(branch, one);
  if (known) return store.run('update account set active = 1 where id = ? and active = 0', known) ? 'back' : undefined;
  const person = keepPerson(partsOf(one));
  store.insert("insert into account(person, branch, role, since) values (?, ?, 'A', ?)", person, branch, now());
  return 'new';
}
function dismiss(branch: number, one: string) {
  const known = administrator(branch, one);
  if (known) store.run('update account set active = 0 where id = ?', known);
  return known;
}
/**
 * Branches that were added in the app, and that the file does not name: who comes to the head branch runs them too, and
 * who runs no other branch any more leaves them.
 */
const unnamed = (organisation: number) =>
  store.all<{ id: number }>(
    'select id from branch where organisation = ? and id not in (select branch from institute_branch)',
    organisation,
  );
const runsAny = (organisation: number, one: string) =>
  !!store.one(
    `select 1 from account a join branch b on b.id = a.branch join institute_branch i on i.branch = b.id
     where a.person = ? and a.role = 'A' and a.active = 1 and b.organisation = ?`,
    personOf(partsOf(one)) ?? 0,
    organisation,
  );
