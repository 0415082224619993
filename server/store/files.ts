/** The tables of uploaded files and of the records that use them. The bytes of the files are in the data folder. */

/** A table whose rows have attached files. The SQL in `filesIn` and `rowKey` reads the columns of a row as `new.files`. */
interface TableWithFiles {
  table: string;
  /** SQL for the text that lists the ids of the files. */
  filesIn?: string;
  /** SQL for the value that identifies a row within the table. */
  rowKey?: string;
}

/**
 * Makes the triggers that keep `file_use` right whenever a row of a table is added, changed or deleted. Write it below
 * each table whose rows have attached files.
 *
 * For example, the notice 12 with the files "f7@plan.pdf@2048@,f8@cup.jpg@512@," has two rows in `file_use`: "f7" is
 * used by "notice 12", and so is "f8".
 */
export const watchFiles = ({ table, filesIn = 'new.files', rowKey = 'new.id' }: TableWithFiles) => {
  /** The same SQL for the row as it was before a change or deletion. */
  const ofOldRow = (sql: string) => sql.replaceAll('new.', 'old.');
  const record = `'${table} ' || ${rowKey}`;
  // Each step of the recursion cuts one `item` off the list, up to the next ",", and leaves the `rest`. The id of the
  // file is what stands before the first "@" of an item. The list can also be within JSON, so quotes count as commas.
  // The "where true" is for SQLite, which can't read an "on conflict" after a query without a "where".
  const addUses = `insert into file_use(file, record) select file, record from (
  with recursive entry(record, item, rest) as (
    select ${record}, '', replace(${filesIn}, '"', ',') || ','
    union all
    select record, substr(rest, 1, instr(rest, ',') - 1), substr(rest, instr(rest, ',') + 1) from entry where rest <> '')
  select f.id file, e.record from entry e join file f on f.id = substr(e.item, 1, instr(e.item || '@', '@') - 1)
) found where true on conflict do nothing;`;
  const deleteUses = `delete from file_use where record = ${ofOldRow(record)};`;

  const trigger = (name: string, event: string, statements: string) =>
    `create trigger ${table}_files_${name} after ${event} begin\n${statements}\nend;`;
  const added = trigger('added', `insert on ${table} for each row`, addUses);
  const gone = trigger('gone', `delete on ${table} for each row`, deleteUses);
  // Files that are read from another table don't change with the row.
  const areInOtherTable = filesIn.startsWith('(select');
  if (areInOtherTable) return `${added}\n${gone}`;
  const haveChanged = `${filesIn} <> ${ofOldRow(filesIn)}`;
  const changed = trigger(
    'changed',
    `update on ${table} for each row when (${haveChanged})`,
    `${deleteUses}\n${addUses}`,
  );
  return `${added}\n${changed}\n${gone}`;
};

/**
 * In the table `file`, `module` is the part of the app in which a file was attached. `preview` is 1 if a preview is
 * stored beside the file.
 */
export const files = `
-- "sent" is the device's name for an upload. When the reply was lost, the device sends the file again under this name.
-- "freed" is 2 when no record has ever used the file, 0 once one uses it, and 1 once one has stopped using it. Other
-- records may still use it then: "file_use" tells.
create table file(
  id text primary key, account integer not null references account, organisation integer not null references organisation,
  module text not null, name text not null, type text not null, size integer not null, preview integer not null,
  time integer not null, freed integer not null default 2, sent text) without rowid;
create index file_by on file(account);
create index file_freed on file(freed) where freed = 1;
create index file_new on file(time) where freed = 2;
create unique index file_sent on file(account, sent) where sent is not null;
create index file_by_organisation on file(organisation);

-- Which record uses which file. "record" has its table and id, as "notice 12".
create table file_use(
  file text not null references file on delete cascade, record text not null, primary key (file, record)) without rowid;
create index file_used_by on file_use(record);
create trigger file_use_gone after delete on file_use for each row begin
update file set freed = 1 where id = old.file;
end;
create trigger file_use_added after insert on file_use for each row begin
update file set freed = 0 where id = new.file and freed <> 0;
end;
`;
