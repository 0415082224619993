/** What the file server knows about each file, and which record uses it; the bytes lie in the data folder. */

/** A table whose rows name files. In both texts `new` is the row. */
interface Holder {
  table: string;
  /** SQL for the text that names the files. */
  text?: string;
  /** SQL for what tells the rows apart. */
  key?: string;
}

/**
 * Stands below a table whose rows name files. The database itself keeps up which record uses which file, however a record
 * comes, changes or goes.
 */
export const watchFiles = ({ table, text = 'new.files', key = 'new.id' }: Holder) => {
  const ofOldRow = (sql: string) => sql.replaceAll('new.', 'old.');
  const record = `'${table} ' || ${key}`;
  // Texts are lists, also within a record of texts.
  const added = `
insert into file_use(file, record) select file, record from (
  with recursive entry(record, item, rest) as (
    select ${record}, '', replace(${text}, '"', ',') || ','
    union all
    select record, substr(rest, 1, instr(rest, ',') - 1), substr(rest, instr(rest, ',') + 1) from entry where rest <> '')
  select f.id file, e.record from entry e join file f on f.id = substr(e.item, 1, instr(e.item || '@', '@') - 1)
) found where true on conflict do nothing;`;
  const forget = `delete from file_use where record = ${ofOldRow(record)};`;
  const changes = text.startsWith('(select')
    ? ''
    : `
create trigger ${table}_files_changed after update on ${table} for each row when (${text} <> ${ofOldRow(text)}) begin
${forget}${added}
end;`;
  return `create trigger ${table}_files_added after insert on ${table} for each row begin${added}
end;${changes}
create trigger ${table}_files_gone after delete on ${table} for each row begin
${forget}
end;`;
};

export const files = `
-- "sent" is what its sender calls an upload: one whose reply was lost comes again under the same name. "freed" is 1 when
-- a record used it and let go of it, 2 when none has come to use it yet.
create table file(
  id text primary key, account integer not null references account, organisation integer not null references organisation,
  module text not null, name text not null, type text not null, size integer not null, preview integer not null,
  time integer not null, freed integer not null default 2, sent text) without rowid;
create index file_by on file(account);
create index file_freed on file(freed) where freed = 1;
create index file_new on file(time) where freed = 2;
create unique index file_sent on file(account, sent) where sent is not null;
create index file_by_organisation on file(organisation);

-- Which record uses which file, as "notice 12". What somebody stores is the sum of the files of their accounts.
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
