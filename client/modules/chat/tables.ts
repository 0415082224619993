/** The chat's tables in the device's database. */
import type { Statement } from '../../device/database.ts';
import { rows, sql } from '../../kit/cache.ts';

/** Name and type of every column, as separately installed pages know them; a cached row belongs to the account `ovid`. */
const tables: Record<string, string> = {
  Cht_Grp:
    'id integer primary key autoincrement,gname char(30),gid char(30),uid char(30),gdid char(50),oid char(30),' +
    'otype char(5),apptype char(5)',
  Cht_Act_Grp: 'id integer primary key,gid char(30),tme char(30)',
  Cht_Msg:
    'id integer primary key autoincrement,msgid integer(30),byid char(30),by char(50),msg char(500),gid char(30),' +
    'gdid char(30),mdt char(30),role char(1),attch char(1100),sync char(1),deviceid char(50),toid char(50),' +
    'toname char(50),ovid char(30)',
  Cht_Sync: 'id integer primary key autoincrement,gid char(30),syncFlg char(1),ovid char(30)',
  Cht_Grp_Tme: 'id integer primary key,gid char(30),tme char(30)',
  Cht_Out:
    'id integer primary key autoincrement,localid char(50) unique,accountid char(30),gid integer,gname char(50),' +
    'msg text,attch text,toid char(30),toname char(50),tme integer,state char(1)',
};
const indexes = ['CREATE INDEX IF NOT EXISTS Cht_Msg_In ON Cht_Msg(ovid,gid,msgid)'];

/** Tables of earlier versions gain the columns that they lack. */
async function missingColumns(): Promise<Statement[]> {
  const added: Statement[] = [];
  for (const [table, columns] of Object.entries(tables)) {
    const known = await rows<{ name: string }>('SELECT name FROM pragma_table_info(?)', table);
    if (!known.length) continue;
    for (const column of columns.split(/,(?![^(]*\))/))
      if (!known.some(({ name }) => name === column.split(' ')[0]))
        added.push({ sql: `ALTER TABLE ${table} ADD COLUMN ${column}` });
  }
  return added;
}

export async function prepareTables() {
  await sql([
    ...(await missingColumns()),
    ...Object.entries(tables).map(([table, columns]) => ({ sql: `CREATE TABLE IF NOT EXISTS ${table}(${columns})` })),
    ...indexes.map(index => ({ sql: index })),
    { sql: "INSERT OR IGNORE INTO Cht_Act_Grp(id,tme) VALUES (1,'2017-01-01 10:00:00')" },
  ]);
}
