import assert from 'node:assert/strict';
import { readdirSync, readFileSync } from 'node:fs';
import { test } from 'node:test';
import { PostgresDatabase } from './postgres.ts';
import { steps } from './schema.ts';
import { SqliteDatabase } from './sqlite.ts';
import { newDatabase } from './testing.ts';

/** Returns a new database and the names of its tables. */
function newSqliteDatabase() {
  const database = new SqliteDatabase();
  for (const step of Object.values(steps)) database.runSchemaStep(step);
  const tables = database.all("select name from sqlite_master where type = 'table'", []) as { name: string }[];
  return { database, tables: tables.map(({ name }) => name).filter(name => !name.startsWith('sqlite_')) };
}

test('whatever refers to a record is found by an index, however large its table is', () => {
  const { database, tables } = newSqliteDatabase();
  const references = tables.flatMap(name => database.referencesTo(name));
  // If `referencesTo` found nothing, this test would check nothing.
  assert.ok(references.length > 200);
  const withoutIndex = references.filter(({ table, column }) => {
    const [plan] = database.all(`explain query plan select 1 from ${table} where ${column} = ?`, [1]);
    return !(plan as { detail: string }).detail.startsWith('SEARCH');
  });
  assert.deepEqual(withoutIndex, []);
  database.close();
});

/** A statement that writes to a table. */
interface WritingStatement {
  /** The table's name as it stands in the source: it can be computed, as "${table}" or "${table}_like". */
  table: string;
  /** A text that has the names of the written columns. */
  textWithColumns: string;
  /** The whole file. */
  source: string;
}
/** The first group of each pattern is the name of the table, and the second one the text with the columns. */
const writingPatterns = [
  // store.add('notice', { branch, text })
  /store\.(?:add|addWithoutId|addIfMissing)\('(\w+)', \{(.*?)\}\)/gs,
  // store.change('notice', id, { text });
  /store\.(?:change|upsert)\(\s*'(\w+)',(.*?)\);?\n/gs,
  // insert into notice(branch, text) values (?, ?)
  /insert into ([\w${}]+)\s*\(([^)]*)\)/g,
  // update notice set text = ? where id = ?
  // Without "where", the columns end with the statement.
  /update ([\w${}]+)(?: as \w+)? set ([^;`]*?)(?: where |[`;]|',\n)/g,
];
/** Finds the writing statements in the server's source, without those of the demo and of tests. */
function findWritingStatements(): WritingStatement[] {
  const server = new URL('..', import.meta.url);
  const files = (readdirSync(server, { recursive: true }) as string[]).filter(
    name => name.endsWith('.ts') && !/^demo\/|\.test\.ts$|^(testing|trying)\.ts$/.test(name),
  );
  return files.flatMap(name => {
    const source = readFileSync(new URL(name, server), 'utf8');
    const matches = writingPatterns.flatMap(pattern => [...source.matchAll(pattern)]);
    const statements = matches.map(([, table = '', columns = '']) => {
      // Columns that come from a variable or a function are named somewhere else in the same file.
      const areComputed = /\$|\w\(|\.{3}/.test(columns);
      return { table, textWithColumns: areComputed ? source : columns, source };
    });
    // `syncRows` gets whole rows, whose columns are also named elsewhere. It finds them by a table and a condition.
    const synced = [...source.matchAll(/\{\s*table: '(\w+)',\s*where\b/g)];
    return [...statements, ...synced.map(([, table = '']) => ({ table, textWithColumns: source, source }))];
  });
}
function writesTo(statement: WritingStatement, table: string) {
  // For "update ${table} set name = ?", these are all tables that the same file mentions, as 'section'.
  if (/^\$\{\w+\}$/.test(statement.table)) return statement.source.includes(`'${table}'`);
  // For "insert into ${table}_like", these are `question_like` and the like.
  const pattern = statement.table.replace(/\$\{\w+\}/, '\\w+');
  return new RegExp(`^${pattern}$`).test(table);
}
const mentions = (text: string, name: string) => new RegExp(`\\b${name}\\b`).test(text);

test('an institute can have whatever the demo has: no column is written by the demo alone', () => {
  const { database, tables } = newSqliteDatabase();
  const statements = findWritingStatements();
  const writtenByDemoAlone = tables.flatMap(table => {
    const statementsOfTable = statements.filter(statement => writesTo(statement, table));
    const columns = database.all(`pragma table_info(${table})`, []) as { name: string }[];
    const isWritten = ({ name }: { name: string }) =>
      statementsOfTable.some(({ textWithColumns }) => mentions(textWithColumns, name));
    return columns.filter(column => column.name !== 'id' && !isWritten(column)).map(({ name }) => `${table}.${name}`);
  });
  assert.deepEqual(writtenByDemoAlone, []);
  database.close();
});

/** Reads rows as texts, such as "2 A" for branch 2 and role "A". */
const readRows = (database: SqliteDatabase | PostgresDatabase, sql: string) =>
  (database.all(sql, []) as object[]).map(row => Object.values(row).join(' '));

/** A database as it was before this step: only the earlier steps have run. */
function databaseBefore(step: string) {
  const postgresAddress = newDatabase();
  const database = postgresAddress ? new PostgresDatabase(postgresAddress) : new SqliteDatabase();
  const names = Object.keys(steps);
  for (const name of names.slice(0, names.indexOf(step))) database.runSchemaStep(steps[name]!);
  return database;
}

test('a branch that was added before anybody could open it gets administrators', () => {
  const database = databaseBefore('openBranches');
  // Branch 2 was added in the app, and branch 3 by the institute's file. Rita has two accounts in the head branch, as
  // an administrator and as a student. Only the first one is copied, and only to branch 2.
  database.runSchemaStep(`
    insert into organisation(id, name, type) values (9, 'Hill School', 'S');
    insert into branch(id, organisation, name, head) values
      (1, 9, 'Main', 1), (2, 9, 'Added', 0), (3, 9, 'Of the file', 0);
    insert into institute_branch(branch, name) values (1, 'Main'), (3, 'Of the file');
    insert into phone(number) values ('9000000001');
    insert into person(id, phone, first_name) values (7, '9000000001', 'Rita');
    insert into account(person, branch, role) values (7, 1, 'A'), (7, 1, 'S');`);
  database.runSchemaStep(steps.openBranches!);
  assert.deepEqual(readRows(database, 'select branch, role from account where branch > 1'), ['2 A']);
  database.close();
});

test('attendance of a course goes to each batch of a student, or to the last one of a student who has left', () => {
  const database = databaseBefore('attendanceOfBatches');
  // Physics 11 has a batch in the morning and one in the evening. Physics 12 has one at the weekend, and no attendance.
  database.runSchemaStep(`
    insert into organisation(id, name, type) values (9, 'Hill Classes', 'C');
    insert into branch(id, organisation, name, head) values (1, 9, 'Main', 1);
    insert into phone(number) values ('9000000001');
    insert into person(id, phone, first_name) values (7, '9000000001', 'Rita');
    insert into account(id, person, branch, role) values (1, 7, 1, 'S'), (2, 7, 1, 'S'), (3, 7, 1, 'S');
    insert into class(id, branch, name) values (11, 1, 'Physics 11'), (12, 1, 'Physics 12');
    insert into section(id, class, branch, name) values
      (1, 11, 1, 'Morning'), (2, 11, 1, 'Evening'), (3, 12, 1, 'Weekend');
    insert into subject(id, branch, class, name) values (1, 1, 11, 'Physics');`);
  /** Adds a student's enrolment in a batch. `ended` is 1 if the student has left it. */
  const enrol = (account: number, section: number, since: string, ended = 0) =>
    database.runSchemaStep(`
      insert into enrolment(account, class, section, since, ended)
        select ${account}, class, id, '${since}', ${ended} from section where id = ${section};`);
  const [morning, evening, weekend] = [1, 2, 3] as const;
  const [inAllBatches, leftMorning, leftBoth] = [1, 2, 3] as const;
  enrol(inAllBatches, morning, '2026-04-01');
  enrol(inAllBatches, evening, '2026-05-01');
  enrol(inAllBatches, weekend, '2026-06-01');
  enrol(leftMorning, evening, '2026-04-01');
  enrol(leftMorning, morning, '2026-05-01', 1);
  enrol(leftBoth, morning, '2026-05-01', 1);
  enrol(leftBoth, evening, '2026-04-01', 1);
  database.runSchemaStep(`
    insert into lesson_attendance(account, subject, year, days) values
      (${inAllBatches}, 1, 2025, 'XA'), (${inAllBatches}, 1, 2026, 'XP'),
      (${leftMorning}, 1, 2026, 'AX'), (${leftBoth}, 1, 2026, 'LX');`);
  database.runSchemaStep(steps.attendanceOfBatches!);
  const attendanceOf = (account: number) =>
    readRows(
      database,
      `select s.name, b.year, b.days from batch_attendance b join enrolment e on e.id = b.enrolment
         join section s on s.id = e.section where e.account = ${account} order by s.id, b.year`,
    );
  assert.deepEqual(attendanceOf(inAllBatches), [
    'Morning 2025 XA',
    'Morning 2026 XP',
    'Evening 2025 XA',
    'Evening 2026 XP',
  ]);
  assert.deepEqual(attendanceOf(leftMorning), ['Evening 2026 AX']);
  // This student came to the morning batch last.
  assert.deepEqual(attendanceOf(leftBoth), ['Morning 2026 LX']);
  database.close();
});

test('copies of a test get the test that they come from, and so do their questions', () => {
  const database = databaseBefore('originsOfTests');
  // Tests 2 and 3 are copies of test 1. The id of a question begins with the test's. Questions 11 and 12 have the same
  // text, so 21 comes from the first and 22 from the second. Test 1 has no question "Gone", so 32 gets no origin.
  database.runSchemaStep(`
    insert into organisation(id, name, type) values (9, 'Hill Classes', 'C');
    insert into branch(id, organisation, name, head) values (1, 9, 'Main', 1);
    insert into learning_subject(id, branch, name, colour) values (1, 1, 'Physics', 'blue');
    insert into test(id, learning_subject, type, title, text, options, master) values
      (1, 1, 'O', 'Light', '', 4, null), (2, 1, 'O', 'Light', '', 4, 1), (3, 1, 'O', 'Light', '', 4, 1);
    insert into test_question(id, test, text) values
      (11, 1, ''), (12, 1, ''), (13, 1, 'Why?'), (21, 2, ''), (22, 2, ''), (31, 3, 'Why?'), (32, 3, 'Gone');`);
  database.runSchemaStep(steps.originsOfTests!);
  const origins = (table: string) =>
    readRows(database, `select id, origin from ${table} where origin is not null order by id`);
  assert.deepEqual(
    [origins('test'), origins('test_question')],
    [
      ['2 1', '3 1'],
      ['21 11', '22 12', '31 13'],
    ],
  );
  database.close();
});
