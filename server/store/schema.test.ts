import assert from 'node:assert/strict';
import { readdirSync, readFileSync } from 'node:fs';
import { test } from 'node:test';
import { steps } from './schema.ts';
import { SqliteDatabase } from './sqlite.ts';

function build() {
  const database = new SqliteDatabase();
  for (const step of Object.values(steps)) database.build(step);
  const tables = database.all("select name from sqlite_master where type = 'table'", []) as { name: string }[];
  return { database, tables: tables.map(({ name }) => name).filter(name => !name.startsWith('sqlite_')) };
}

test('whatever refers to a record is found by an index, however large its table is', () => {
  const { database, tables } = build();
  const references = tables.flatMap(name => database.references(name));
  assert.ok(references.length > 200);
  const searched = references.filter(({ name, column }) => {
    const [plan] = database.all(`explain query plan select 1 from ${name} where ${column} = ?`, [1]);
    return !(plan as { detail: string }).detail.startsWith('SEARCH');
  });
  assert.deepEqual(searched, []);
  database.close();
});

/** What the server's statements write, beside those of its demo: tables with their columns, as the source has them. */
function writings() {
  const server = new URL('..', import.meta.url);
  const files = (readdirSync(server, { recursive: true }) as string[]).filter(
    name => name.endsWith('.ts') && !/^demo\/|\.test\.ts$|^(testing|trying)\.ts$/.test(name),
  );
  return files.flatMap(name => {
    const source = readFileSync(new URL(name, server), 'utf8');
    const written = [
      ...source.matchAll(/store\.(?:add|put)\('(\w+)', \{(.*?)\}\)/gs),
      ...source.matchAll(/insert into ([\w${}]+)\s*\(([^)]*)\)/g),
      ...source.matchAll(/update ([\w${}]+)(?: as \w+)? set ([^;`]*?)(?: where |[`;]|',\n)/g),
      // Whole rows are brought in line with an institute's file.
      ...source.matchAll(/settle\(\s*\{ table: '(\w+)'/g),
    ];
    return written.map(([, table = '', columns = '$']) => ({ table, columns, source }));
  });
}
const names = (text: string, name: string) => new RegExp(`(\\b|_)${name}\\b`).test(text);

test('an institute can have whatever the demo has: no column is written by the demo alone', () => {
  const { database, tables } = build();
  const written = writings();
  const lonely = tables.flatMap(table => {
    const own = written.filter(one => {
      const form = one.table.replace(/\$\{\w+\}/, '\\w+');
      // A name that stands in a variable is one that the file knows.
      return new RegExp(`^${form}$`).test(table) && (form !== '\\w+' || one.source.includes(`'${table}'`));
    });
    const columns = database.all(`pragma table_info(${table})`, []) as { name: string }[];
    const isWritten = ({ name }: { name: string }) =>
      own.some(({ columns, source }) => names(columns.includes('$') ? source : columns, name));
    return columns.filter(one => one.name !== 'id' && !isWritten(one)).map(({ name }) => `${table}.${name}`);
  });
  assert.deepEqual(lonely, []);
  database.close();
});

test('a branch that was added before anybody could open it gets administrators', () => {
  const database = new SqliteDatabase();
  database.build(steps.tables!);
  database.build(`
    insert into organisation(id, name, type) values (9, 'Hill School', 'S');
    insert into branch(id, organisation, name, head) values (1, 9, 'Main', 1), (2, 9, 'Added', 0), (3, 9, 'Of the file', 0);
    insert into institute_branch(branch, name) values (1, 'Main'), (3, 'Of the file');
    insert into phone(number) values ('9000000001');
    insert into person(id, phone, first_name) values (7, '9000000001', 'Rita');
    insert into account(person, branch, role) values (7, 1, 'A'), (7, 1, 'S');`);
  database.build(steps.openBranches!);
  assert.deepEqual(
    database.all('select branch, role from account where branch > 1', []).map(one => ({ ...(one as object) })),
    [{ branch: 2, role: 'A' }],
  );
  database.close();
});
