/** What the file server knows about each file; the bytes lie in the data folder. */
export const files = `
create table file(
  id text primary key, account integer not null references account, organisation integer not null references organisation,
  module text not null, name text not null, type text not null, size integer not null, preview integer not null,
  time integer not null) without rowid;
`;

/** What a table's rows use: a text that names files, where `new` is the row. */
interface Holder {
  table: string;
  text: string;
  /** Tells its rows apart. */
  key?: string;
}
/** Those of the time of this step. A table that comes later says `watchFiles({...})` in its own. */
const holders: Holder[] = [
  ...['notice', 'homework', 'chat_message', 'feed_item', 'question', 'answer', 'submission', 'exam_question'].map(
    table => ({ table, text: 'new.files' }),
  ),
  { table: 'exam_version', text: 'new.files' },
  { table: 'exam_answer', text: 'new.files', key: "new.sheet || ' ' || new.question" },
  // What the student sent stays as long as a drawing on it.
  { table: 'exam_photo', text: "case when new.original <> new.file then new.original else '' end", key: 'new.file' },
  { table: 'post', text: "coalesce(new.files, '')" },
  { table: 'drive_file', text: 'new.file' },
  { table: 'document', text: 'new.file', key: 'new.file' },
  { table: 'account', text: "coalesce(new.photo, '')" },
  { table: 'person', text: "coalesce(new.photo, '')" },
  { table: 'promotion', text: 'new.pictures' },
  { table: 'website_part', text: 'new.texts', key: "new.branch || ' ' || new.section || ' ' || new.number" },
  { table: 'material', text: "case when new.kind = 'F' and new.removed = 0 then new.link else '' end" },
  // It was handed out: it stays when its chapter has it no more.
  { table: 'assignment', text: '(select link from material where id = new.material)' },
];

const recordOf = ({ table, key = 'new.id' }: Holder) => `'${table} ' || ${key}`;
/** Notes the files of texts: lists, also within a record of texts. */
const note = (texts: string) => `
insert into file_use(file, record) select file, record from (
  with recursive entry(record, item, rest) as (
    ${texts}
    union all
    select record, substr(rest, 1, instr(rest, ',') - 1), substr(rest, instr(rest, ',') + 1) from entry where rest <> '')
  select f.id file, e.record from entry e join file f on f.id = substr(e.item, 1, instr(e.item || '@', '@') - 1)
) found where true on conflict do nothing;`;
const entries = (holder: Holder) => `select ${recordOf(holder)}, '', replace(${holder.text}, '"', ',') || ','`;

/** The database itself keeps up which record uses which file, however a record comes, changes or goes. */
export const watchFiles = (holder: Holder) => {
  const { table, text } = holder;
  const before = (part: string) => part.replaceAll('new.', 'old.');
  const forget = `delete from file_use where record = ${before(recordOf(holder))};`;
  const changes = text.startsWith('(select')
    ? ''
    : `create trigger ${table}_files_changed after update on ${table} for each row when (${text} <> ${before(text)}) begin
${forget}${note(entries(holder))}
end;`;
  return `${note(`${entries(holder)} from ${table} new`)}
create trigger ${table}_files_added after insert on ${table} for each row begin${note(entries(holder))}
end;
${changes}
create trigger ${table}_files_gone after delete on ${table} for each row begin
${forget}
end;`;
};

export const fileUses = `
-- Which record uses which file, as "notice 12". What somebody stores is the sum of the files of their accounts.
create table file_use(
  file text not null references file on delete cascade, record text not null, primary key (file, record)) without rowid;
create index file_used_by on file_use(record);
create index file_by on file(account);
-- A record used it, and let go of it.
alter table file add column freed integer not null default 0;
create index file_freed on file(freed) where freed = 1;
create trigger file_use_gone after delete on file_use for each row begin
update file set freed = 1 where id = old.file;
end;
create trigger file_use_added after insert on file_use for each row begin
update file set freed = 0 where id = new.file and freed = 1;
end;
create trigger file_gone after delete on file for each row begin
delete from exam_photo where file = old.id;
end;
${holders.map(watchFiles).join('\n')}
`;

export const uploadNames = `
-- What its sender calls an upload: one whose reply was lost comes again under the same name.
alter table file add column sent text;
create unique index file_sent on file(account, sent) where sent is not null;
`;

export const newFiles = `
-- 2: no record has come to use it yet. Those that wait too long are found among the others.
update file set freed = 2 where freed = 0 and not exists (select 1 from file_use where file = file.id);
create index file_new on file(time) where freed = 2;
create trigger file_added after insert on file for each row begin
update file set freed = 2 where id = new.id;
end;
create trigger file_first_used after insert on file_use for each row begin
update file set freed = 0 where id = new.file and freed = 2;
end;
`;
