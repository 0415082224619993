/**
 * Brings an institute in line with its file. What the app's screens make is left alone; prices, exams, grades and polls are
 * as the file says, in each class that the running or a coming academic session has.
 */
import { dirname, join } from 'node:path';
import { rupees } from '../../contract/money.ts';
import { accessText, tokensOf } from '../../contract/rights.ts';
import { FileFaults, type Institute, type Rules, readInstitute, rulesIn } from '../institute-file.ts';
import { log } from '../log.ts';
import { store } from '../store/store.ts';
import { insertBranch } from './branches.ts';
import { turn } from './budget.ts';
import { now, today } from './clock.ts';
import { keepInstitutePage } from './community.ts';
import { keepLogo, readLogo } from './logo.ts';
import type { Grade } from './marks.ts';
import { fullName } from './names.ts';
import { addMissingGroups } from './places.ts';
import { readRules } from './rules.ts';

/** What was done, in words. */
type Report = string[];
interface Place {
  id: number;
  head: number;
  report: Report;
  /** The file says the same as before, so what it doesn't name has got another name in the app, and keeps what it has. */
  follows?: boolean;
}
interface Row {
  id: number;
  name: string;
}

/** Whether none of its administrators is in the file: then it was written for another institute, and kept the number. */
function isOther(id: number, branches: Institute['branches']) {
  const before = store
    .all<{ administrators: string }>(
      'select i.administrators from institute_branch i join branch b on b.id = i.branch where b.organisation = ?',
      id,
    )
    .flatMap(({ administrators }) => administrators.split('\n').filter(Boolean));
  const listed = branches.flatMap(({ value }) => value.administrators.map(({ value: phone }) => phone));
  return before.length > 0 && !before.some(one => listed.includes(partsOf(one).phone));
}

/** Makes the institute with its branches, or changes them. The name of a branch is changed in the app. */
function found(institute: Institute, report: Report): Place {
  const { number, name, kind, worksheets, merchant, branches } = institute;
  const id = number.value;
  const before = store.one<{ name: string; type: string; worksheets: number; merchant: string | null }>(
    'select name, type, worksheets, merchant from organisation where id = ?',
    id,
  );
  if (before && before.type !== kind.value)
    throw new FileFaults([
      `Line ${kind.line}: ${before.name} is a ${before.type === 'S' ? 'school' : 'coaching institute'}, and stays one. Another institute has another number.`,
    ]);
  if (before && before.name !== name && isOther(id, branches))
    throw new FileFaults([
      `Line ${number.line}: ${id} is the number of ${before.name}, which has other administrators. Another institute has another number; to rename this one, leave an administrator as before.`,
    ]);
  if (!before) report.push(`Made the institute ${name}.`);
  else if (before.name !== name) report.push(`${before.name} is called ${name} now.`);
  if (before && before.worksheets !== Number(worksheets))
    report.push(`It has ${worksheets ? '' : 'no '}worksheets${worksheets ? '' : ' any more'}.`);
  if (before && (before.merchant ?? '') !== merchant)
    report.push(merchant ? `People pay online to ${merchant}.` : 'Nobody pays online any more.');
  store.run(
    `insert into organisation(id, name, type, worksheets, merchant) values (?, ?, ?, ?, ?)
     on conflict(id) do update set name = excluded.name, worksheets = excluded.worksheets, merchant = excluded.merchant`,
    ...[id, name, kind.value, Number(worksheets), merchant || null],
  );
  keepInstitutePage(id, name);
  rule(id, rulesIn(institute), report);
  const known = store.all<Row>(
    `select b.id, coalesce(i.name, b.name) name from branch b left join institute_branch i on i.branch = b.id
     where b.organisation = ? order by b.id`,
    id,
  );
  for (const { name, line } of branches) {
    let branch = known.find(one => one.name === name)?.id;
    if (!branch) {
      const left = known.filter(one => !branches.some(({ name }) => name === one.name));
      const isListed = left.find(one => store.one('select 1 from institute_branch where branch = ?', one.id));
      if (isListed)
        throw new FileFaults([
          `Line ${line}: The branch "${isListed.name}" is missing and "${name}" is new. Branches get another name in the app; here the old one stays.`,
        ]);
      const head = Number(!store.one('select 1 from branch where organisation = ?', id));
      branch = insertBranch(id, name, head);
      report.push(`Made the branch ${name}.`);
    }
    store.run('insert into institute_branch(branch, name) values (?, ?) on conflict do nothing', branch, name);
  }
  const listed = store.all<{ name: string }>(
    'select i.name from institute_branch i join branch b on b.id = i.branch where b.organisation = ? order by b.id',
    id,
  );
  for (const { name } of listed.filter(one => !branches.some(({ name }) => name === one.name)))
    report.push(`The branch ${name} is not in the file any more. It stays as it is, with its administrators.`);
  addMissingGroups(id);
  const { id: head } = store.one<{ id: number }>(
    'select id from branch where organisation = ? order by head desc, id limit 1',
    id,
  )!;
  return { id, head, report };
}

/** Lines are of the file alone. */
const asText = (said: unknown) => JSON.stringify(said, (name, value) => (name === 'line' ? undefined : value));
function rule(id: number, rules: Rules, report: Report) {
  const { before } = store.one<{ before: string }>('select rules before from organisation where id = ?', id)!;
  const known = readRules(before);
  const changed = (Object.keys(rules) as (keyof Rules)[]).filter(name => asText(rules[name]) !== asText(known[name]));
  if (!changed.length) return;
  store.run('update organisation set rules = ? where id = ?', asText(rules), id);
  report.push(`As the file says from now on: ${changed.join(', ')}.`);
}

/** First administrators: the app looks after them later, and only what changed in the file is done. */
function appoint({ branches }: Institute, { id, report }: Place) {
  for (const { name: branchName, value } of branches) {
    const branch = store.one<{ id: number; administrators: string; sms_bought: number } & Holding>(
      `select b.id, b.held_from, b.held_after, i.administrators, i.sms_bought from branch b join institute_branch i on i.branch = b.id
       where b.organisation = ? and i.name = ?`,
      ...[id, branchName],
    )!;
    const wanted = value.administrators.map(({ name, value: phone }) => `${phone} ${name}`);
    const before = branch.administrators.split('\n').filter(Boolean);
    for (const one of wanted.filter(one => !before.includes(one))) {
      const known = administrator(branch.id, one);
      const isBack = known && store.run('update account set active = 1 where id = ? and active = 0', known);
      if (!known) addAdministrator(branch.id, one);
      if (!known || isBack)
        report.push(`${nameIn(one)} is an administrator of ${branchName}${isBack ? ' again' : ''}.`);
    }
    for (const one of before.filter(one => !wanted.includes(one))) {
      const known = administrator(branch.id, one);
      if (known) store.run('update account set active = 0 where id = ?', known);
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
      ...[wanted.join('\n'), bought, branch.id],
    );
  }
}
interface Holding {
  id: number;
  held_from: number | null;
  held_after: number;
}
function hold(before: Holding, name: string, rule: { owes: number; for: number } | undefined, report: Report) {
  const [from, after] = [rule?.owes ?? null, rule?.for ?? 0];
  if (from === before.held_from && after === before.held_after) return;
  store.run('update branch set held_from = ?, held_after = ? where id = ?', from, after, before.id);
  report.push(
    from ? `${name} holds back who owes ${rupees(from)} for ${after} days.` : `${name} holds back nobody any more.`,
  );
}

/** Those of the first level are the app's: they only come. The ones within go as well, once they are empty. */
function shelve({ branches }: Institute, { id, report }: Place) {
  for (const { name, value } of branches) {
    const { branch } = store.one<{ branch: number }>(
      'select i.branch from institute_branch i join branch b on b.id = i.branch where b.organisation = ? and i.name = ?',
      ...[id, name],
    )!;
    for (const folder of value['drive folders']) {
      const known = store.one<{ id: number }>(
        'select id from drive_folder where branch = ? and parent is null and lower(name) = lower(?)',
        ...[branch, folder.name],
      )?.id;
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
} as const;
const trusted = Object.keys(trusts) as (keyof typeof trusts)[];
function entrust({ branches }: Institute, { id, report, follows }: Place) {
  for (const { name: branch, value } of branches) {
    const staff = store.all<{ id: number; access: string | null; phone: string; name: string }>(
      `select a.id, a.access, p.phone, ${fullName} name from account a join person p on p.id = a.person
         join institute_branch i on i.branch = a.branch join branch b on b.id = a.branch
       where b.organisation = ? and i.name = ? and a.role not in ('S', 'I') order by a.id`,
      ...[id, branch],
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
const partsOf = (one: string) => {
  const [phone = '', first = '', ...rest] = one.split(' ');
  return { phone, first, last: rest.join(' ') };
};
const personOf = ({ phone, first, last }: ReturnType<typeof partsOf>) =>
  store.one<{ id: number }>(
    `select id from person where phone = ? and lower(first_name) = lower(?) and lower(coalesce(last_name, '')) = lower(?)`,
    ...[phone, first, last],
  )?.id;
/** The account of somebody who is an administrator of a branch, or was. */
const administrator = (branch: number, one: string) =>
  store.one<{ id: number }>(
    "select id from account where person = ? and branch = ? and role = 'A'",
    ...[personOf(partsOf(one)) ?? 0, branch],
  )?.id;
function addAdministrator(branch: number, one: string) {
  const parts = partsOf(one);
  const { phone, first, last } = parts;
  store.run('insert into phone(number) values (?) on conflict do nothing', phone);
  const person =
    personOf(parts) ??
    store.insert('insert into person(phone, first_name, last_name) values (?, ?, ?)', phone, first, last || null);
  store.insert("insert into account(person, branch, role, since) values (?, ?, 'A', ?)", person, branch, now());
}

/** Rows of a table as they should be: those that are known by the same name are changed, the others come and go. */
function settle(
  { table, where, what }: { table: string; where: Record<string, number>; what: string },
  wanted: readonly Record<string, string | number>[],
  report: Report,
  mayGo: (id: number) => boolean = () => true,
) {
  const place = Object.entries(where);
  const condition = place.map(([column]) => `${column} = ?`).join(' and ');
  const values = place.map(([, value]) => value);
  const before = store.all<Record<string, string | number> & Row>(
    `select * from ${table} where ${condition} order by id`,
    ...values,
  );
  for (const row of wanted) {
    const known = before.find(({ name }) => name === row.name);
    const columns = Object.keys(row).filter(column => known?.[column] !== row[column]);
    if (!columns.length) continue;
    const given = columns.map(column => row[column]!);
    if (known)
      store.run(
        `update ${table} set ${columns.map(column => `${column} = ?`).join(', ')} where id = ?`,
        ...given,
        known.id,
      );
    else
      store.insert(
        `insert into ${table}(${[...Object.keys(where), ...columns].join(', ')})
         values (${[...values, ...given].map(() => '?').join(', ')})`,
        ...[...values, ...given],
      );
    report.push(`${known ? 'Changed' : 'Added'} ${what} ${row.name}.`);
  }
  for (const { id, name } of before.filter(({ name }) => !wanted.some(row => row.name === name))) {
    if (mayGo(id)) store.run(`delete from ${table} where id = ?`, id);
    report.push(mayGo(id) ? `Removed ${what} ${name}.` : `${what} ${name} is in use and stays.`);
  }
}

const running = '(select id from running_session where branch = c.branch)';
/** The classes of the running academic session and of later ones; a coaching institute's courses always. */
const classesOf = (head: number) =>
  store.all<Row & { runs: number }>(
    `select c.id, c.name, case when y.id is null or y.id = ${running} then 1 else 0 end runs
     from class c left join academic_session y on y.id = c.academic_session
     where c.branch = ? and (y.id is null or y.id = ${running} or y.starts > ?) order by y.starts, c.position, c.id`,
    ...[head, today()],
  );
const isFor = (chosen: readonly string[], { name }: Row) => !chosen.length || chosen.includes(name);

function price({ 'fee names': names, 'class prices': prices }: Institute, { head, report, follows }: Place) {
  settle(
    { table: 'fee_component', where: { branch: head }, what: 'the fee name' },
    names.map(name => ({ name })),
    report,
  );
  for (const of of classesOf(head)) {
    const own = prices.filter(({ classes }) => isFor(classes, of));
    if (follows && !own.length) continue;
    const wanted = own.flatMap(one =>
      (['new students', 'every year'] as const).flatMap(kind =>
        one[kind].map(({ name, value: amount }) => ({ name, amount, once: Number(kind === 'new students') })),
      ),
    );
    settle({ table: 'class_fee', where: { class: of.id }, what: `for ${of.name} the price` }, wanted, report);
  }
}

/** Somebody's marks that would be more than the file allows. */
function beyond({ id }: Row, { name, value }: Institute['term exams'][number]) {
  const marked = store.all<Row & { highest: number }>(
    `select s.id, s.name, max(m.marks) highest from term_exam x join mark m on m.exam = x.id
       join subject s on s.id = m.subject
     where x.class = ? and x.name = ? and s.graded = 0 and m.marks is not null group by s.id, s.name order by s.id`,
    ...[id, name],
  );
  const most = (subject: string) =>
    value['other maximum'].find(one => one.name === subject)?.value ?? value.marks + value.practical;
  return marked.find(subject => subject.highest > most(subject.name));
}
/** Who was given a grade keeps it when it counts other points: in graded subjects marks are those of the grade. */
function keepGrades(head: number, bands: readonly Pick<Grade, 'name' | 'point'>[]) {
  const before = store.all<Pick<Grade, 'name' | 'point'>>('select name, point from grade where branch = ?', head);
  const moved = before.flatMap(({ name, point }) => {
    const now = bands.find(band => band.name === name)?.point ?? point;
    const isSure = before.filter(other => other.point === point).length === 1;
    return now !== point && isSure ? [[point, now]] : [];
  });
  if (moved.length)
    store.run(
      `update mark set marks = case marks ${moved.map(() => 'when ? then ?').join(' ')} else marks end where subject in (
         select s.id from subject s join class c on c.id = s.class where c.branch = ? and s.graded = 1)`,
      ...[...moved.flat(), head],
    );
}
const isRatedBy = (area: number) =>
  !!store.one(
    'select 1 from session_area where area = ? union all select 1 from rating where area = ? limit 1',
    area,
    area,
  );
const hasMarks = (exam: number) => !!store.one('select 1 from mark where exam = ? limit 1', exam);
function examine(
  { 'graded subjects': graded, grades, 'term exams': exams, 'rating areas': areas }: Institute,
  { head, report, follows }: Place,
) {
  const bands = grades.map(({ name, value: { from, to, point, remark } }) => ({
    ...{ name, point, remark },
    ...{ lowest: from, highest: to },
  }));
  keepGrades(head, bands);
  settle({ table: 'grade', where: { branch: head }, what: 'the grade' }, bands, report);
  settle(
    { table: 'rating_area', where: { branch: head }, what: 'the rating area' },
    areas.value.map(name => ({ name })),
    report,
    id => !isRatedBy(id),
  );
  for (const of of classesOf(head).filter(({ runs }) => runs)) {
    for (const subject of store.all<Row & { graded: number }>(
      'select id, name, graded from subject where class = ?',
      of.id,
    )) {
      const isGraded = Number(graded.includes(subject.name));
      if (isGraded === subject.graded || (follows && !isGraded)) continue;
      if (store.one('select 1 from mark where subject = ? limit 1', subject.id)) {
        report.push(`${subject.name} of ${of.name} has marks and stays as it is.`);
        continue;
      }
      store.run('update subject set graded = ? where id = ?', isGraded, subject.id);
      report.push(`${subject.name} of ${of.name} is marked in ${isGraded ? 'grades' : 'numbers'}.`);
    }
    const own = exams.filter(({ value }) => isFor(value.classes, of));
    if (follows && !own.length) continue;
    const kept = new Set<string>();
    for (const exam of own) {
      const found = beyond(of, exam);
      if (!found) continue;
      kept.add(exam.name);
      report.push(
        `${found.name} of ${of.name} has a mark of ${found.highest} in ${exam.name}: its maximum marks stay as they are.`,
      );
    }
    const wanted = own.map(({ name, value }) => ({
      name,
      ...(!kept.has(name) && { theory: value.marks, practical: value.practical }),
      active: Number(value['teachers enter marks']),
      published: Number(value['students see results']),
    }));
    // A class has one exam whose marks are entered: the one before makes room.
    const active = wanted.find(({ active }) => active)?.name ?? '';
    const closed = store.one<Row>(
      'select id, name from term_exam where class = ? and active = 1 and name <> ?',
      ...[of.id, active],
    );
    if (closed) {
      store.run('update term_exam set active = 0 where id = ?', closed.id);
      report.push(`Teachers enter no more marks of ${of.name} for ${closed.name}.`);
    }
    settle(
      { table: 'term_exam', where: { class: of.id }, what: `for ${of.name} the exam` },
      wanted,
      report,
      id => !hasMarks(id),
    );
    for (const { name, value } of own.filter(({ name }) => !kept.has(name))) {
      const { id } = store.one<Row>('select id, name from term_exam where class = ? and name = ?', of.id, name)!;
      for (const { name: subject, value: maximum } of value['other maximum']) {
        const { id: at } =
          store.one<Row>('select id, name from subject where class = ? and name = ?', of.id, subject) ?? {};
        if (!at) continue;
        const isNew = store.run(
          `insert into term_maximum(exam, subject, maximum) values (?, ?, ?)
           on conflict(exam, subject) do update set maximum = excluded.maximum where term_maximum.maximum <> excluded.maximum`,
          ...[id, at, maximum],
        );
        if (isNew) report.push(`${subject} of ${of.name} has ${maximum} marks in ${name}.`);
      }
      const gone = store
        .all<Row>('select s.id, s.name from term_maximum m join subject s on s.id = m.subject where m.exam = ?', id)
        .filter(one => !value['other maximum'].some(({ name }) => name === one.name));
      for (const subject of gone) {
        store.run('delete from term_maximum where exam = ? and subject = ?', id, subject.id);
        report.push(`${subject.name} of ${of.name} has as many marks in ${name} as the others.`);
      }
    }
  }
}

/** A poll is known by its text; one that is not in the file any more is closed, and its answers stay. */
function ask({ polls, branches }: Institute, { id, head, report, follows }: Place) {
  const classes = classesOf(head).filter(({ runs }) => runs);
  const open: number[] = [];
  for (const poll of polls) {
    const of = classes.find(({ name }) => name === poll.class);
    if (!poll.open || (poll.class && !of)) continue;
    for (const { name } of branches.filter(({ name }) => [name, ''].includes(poll.branch.value))) {
      const branch = store.one<{ branch: number }>(
        `select i.branch from institute_branch i join branch b on b.id = i.branch where b.organisation = ? and i.name = ?`,
        ...[id, name],
      )!.branch;
      const known = store.one<Row>(
        'select id from poll where branch = ? and class is ? and text = ?',
        ...[branch, of?.id ?? null, poll.text.value],
      );
      const found =
        known?.id ??
        store.insert('insert into poll(branch, class, text) values (?, ?, ?)', branch, of?.id ?? null, poll.text.value);
      open.push(found);
      const asked = poll.questions.map(({ name: text, value }) => [
        text,
        ...['', '', '', '', ''].map((_, at) => value[at] ?? null),
      ]);
      const before = store.all<{ id: number } & Record<string, string | null>>(
        'select id, text, a, b, c, d, e from poll_question where poll = ? order by id',
        found,
      );
      let isSame = before.length === asked.length;
      for (const [at, question] of asked.entries()) {
        const { id, ...row } = before[at] ?? {};
        if (id && Object.values(row).every((value, at) => value === question[at])) continue;
        isSame = false;
        if (!id) {
          store.run(
            'insert into poll_question(poll, text, a, b, c, d, e) values (?, ?, ?, ?, ?, ?, ?)',
            ...[found, ...question],
          );
          continue;
        }
        // Answers belong to the question as it was; those to the others stay.
        store.run('delete from poll_answer where question = ?', id);
        store.run(
          'update poll_question set text = ?, a = ?, b = ?, c = ?, d = ?, e = ? where id = ?',
          ...[...question, id],
        );
      }
      for (const { id } of before.slice(asked.length)) store.run('delete from poll_question where id = ?', id);
      if (isSame) continue;
      report.push(`${known ? 'Changed' : 'Asks'} in ${name}: ${poll.text.value}`);
    }
  }
  const all = store.all<{ id: number; open: number; text: string }>(
    'select p.id, p.open, p.text from poll p join branch b on b.id = p.branch where b.organisation = ?',
    id,
  );
  for (const poll of all) {
    const isOpen = Number(open.includes(poll.id));
    if (isOpen === poll.open || (follows && !isOpen)) continue;
    store.run('update poll set open = ? where id = ?', isOpen, poll.id);
    report.push(`${isOpen ? 'Opened' : 'Closed'} the poll: ${poll.text}`);
  }
}

/** What waits for classes and subjects, which the app's screens make. */
function notes(
  { 'class prices': prices, 'term exams': exams, 'graded subjects': graded, polls, branches }: Institute,
  { head, report }: Place,
) {
  const classes = classesOf(head);
  const waiting = [...exams.map(({ name }) => `the exam ${name}`), ...(prices.length ? ['the class prices'] : [])];
  if (!classes.length && waiting.length)
    report.push(`There are no classes yet. They get ${waiting.join(', ')} as soon as the app has them.`);
  const subjects = store.all<Row>(
    'select s.id, s.name from subject s join class c on c.id = s.class where c.branch = ?',
    head,
  );
  const missing = (known: readonly Row[], names: readonly string[]) =>
    [...new Set(names)].filter(name => name && !known.some(one => one.name === name));
  const awaited = [
    ...missing(classes, [
      ...prices.flatMap(({ classes }) => classes),
      ...exams.flatMap(({ value }) => value.classes),
      ...polls.map(one => one.class),
    ]).map(name => `class ${name}`),
    ...missing(subjects, [
      ...graded,
      ...exams.flatMap(({ value }) => value['other maximum'].map(({ name }) => name)),
    ]).map(name => `subject ${name}`),
  ];
  for (const { value } of branches)
    for (const { name, value: phone } of trusted.flatMap(kind => value[kind]))
      if (!personOf(partsOf(`${phone} ${name}`))) awaited.push(name);
  if (awaited.length)
    report.push(`Not there yet: ${awaited.join(', ')}. What the file says of them follows once they are.`);
}

const parts = { shelve, appoint, entrust, price, examine, ask };
/** What the file says for each part that deals with classes, wherever it stands there. */
const sayings = ({ polls, grades, branches, ...file }: Institute) => {
  const said = {
    shelve: '',
    appoint: '',
    entrust: branches,
    price: [file['fee names'], file['class prices']],
    examine: [file['graded subjects'], grades, file['term exams']],
    ask: polls,
  };
  return (part: keyof typeof parts) => asText(said[part]);
};
const textBefore = (organisation: number) =>
  store.one<{ text: string }>('select text from institute_file where organisation = ?', organisation)?.text;
/** Tells of each part whether the file says the same as the one before. */
function comparedWithLast(institute: Institute, text: string): (part: keyof typeof parts) => boolean {
  const before = textBefore(institute.number.value);
  if (before === text) return () => true;
  try {
    const [old, own] = [sayings(readInstitute(before ?? '', false)), sayings(institute)];
    return part => old(part) === own(part);
  } catch {
    // There is none, or it is of an earlier version.
    return () => false;
  }
}
/** Applies a file, and answers what was done. Nothing is when it has a fault. */
export function applyInstitute(
  text: string,
  only: readonly (keyof typeof parts)[] = ['shelve', 'appoint', 'entrust', 'price', 'examine', 'ask'],
  isNew = true,
) {
  const institute = readInstitute(text, isNew);
  return store.transaction(() => {
    const report: Report = [];
    const isSame = comparedWithLast(institute, text);
    const place = found(institute, report);
    for (const part of only) parts[part](institute, { ...place, follows: isSame(part) });
    notes(institute, place);
    store.run(
      `insert into institute_file(organisation, text) values (?, ?)
       on conflict(organisation) do update set text = excluded.text`,
      ...[institute.number.value, text],
    );
    // Classes of the next year have the same names.
    return [...new Set(report)];
  }, institute.number.value);
}

/** The same for the file at a path, with the logo that lies beside it. */
export function applyFile(path: string, text: string, only?: readonly (keyof typeof parts)[]) {
  const { number, logo } = readInstitute(text);
  const picture = logo.value && readLogo(join(dirname(path), logo.value));
  if (picture === undefined)
    throw new FileFaults([
      `Line ${logo.line}: "${logo.value}" is no picture beside this file, PNG, JPEG or WebP with up to 200 KB.`,
    ]);
  return store.transaction(() => {
    const report = applyInstitute(text, only);
    if (keepLogo(number.value, picture)) report.push(picture ? 'Its logo is new.' : 'It has no logo any more.');
    return report;
  }, number.value);
}

/** Classes, subjects and sessions come by the app: what the file says of them follows at once. */
export function followFile(organisation: number) {
  const text = textBefore(organisation);
  try {
    if (text) applyInstitute(text, ['entrust', 'price', 'examine', 'ask'], false);
  } catch (error) {
    // A later version may ask for more than it did then: the command tells it.
    if (!(error instanceof FileFaults)) throw error;
    log('refused', { where: 'institute file', organisation });
  }
}
/** A year may have begun while no server ran. Whoever calls meanwhile gets a turn after each institute. */
export async function followFiles() {
  for (const { id } of store.all<{ id: number }>('select organisation id from institute_file')) {
    await turn('institutes');
    followFile(id);
  }
}

export const hasWorksheets = (id: string) =>
  !!store.one('select 1 from organisation where id = ? and worksheets = 1', id);
