/** The institute's drive: who sees a folder sees what lies in it. */
import { type Attachment, toNameAndSize } from '../../contract/attachments.ts';
import { holds } from '../../contract/rights.ts';
import type { Refusal } from '../../contract/service.ts';
import type { DriveFile, DriveFolder } from '../../contract/services/feed.ts';
import { type Audience, topicOf } from '../../contract/topics.ts';
import { store } from '../store/store.ts';
import type { Caller } from './accounts.ts';
import type { Named } from './classes.ts';
import { addFeedItem } from './feed.ts';
import { duplicate } from './names.ts';
import { classGroupsOf } from './places.ts';
import { notify } from './push.ts';
import { nobodyChosen } from './refusals.ts';
import { opaque, reveal } from './secrets.ts';

/** Who sees a folder: everybody, staff, students of the chosen classes, or its owner alone. */
type Access = 'everybody' | 'staff' | 'classes' | 'owner';
/** How the table keeps it. */
const accessLetters = { everybody: 'A', staff: 'T', classes: 'S', owner: 'F' } as const;
interface FolderRow {
  id: number;
  branch: number;
  parent: number | null;
  name: string;
  access: Access;
  owner: number | null;
  files: number;
}
/** Every year has classes of its own: a folder knows those that it is for by their names. */
const classesSql = `
  select c.id from drive_class d join class k on k.id = d.class join class c on c.name = k.name and c.branch = k.branch
  where d.folder = ?`;
const folderSql = `
  select f.id, f.branch, f.parent, f.name, f.owner, (select count(*) from drive_file d where d.folder = f.id) files,
    case f.access when 'A' then 'everybody' when 'T' then 'staff' when 'S' then 'classes' else 'owner' end access
  from drive_folder f`;

function sees(caller: Caller, { id, branch, access, owner }: FolderRow) {
  if (branch !== caller.branch) return false;
  if (owner === caller.account || access === 'everybody') return true;
  if (access === 'staff') return !caller.student;
  if (access === 'owner') return false;
  // Who looks after the drive could not tell otherwise why a name is taken.
  return holds(caller, 'drive') || !!store.one(`${classesSql} and c.id = ?`, id, caller.class);
}

const asFolder = ({ id, parent, name, files }: FolderRow): DriveFolder => ({
  id,
  key: opaque('folder', id),
  parent,
  name,
  files,
});

export const topFolders = (caller: Caller) =>
  store
    .all<FolderRow>(`${folderSql} where f.branch = ? and f.parent is null order by f.name, f.id`, caller.branch)
    .filter(folder => sees(caller, folder))
    .map(asFolder);

/** From a folder to the one of the first level around it. */
function pathFrom(id: number | string): FolderRow[] {
  const folder = store.one<FolderRow>(`${folderSql} where f.id = ?`, id);
  return folder ? [folder, ...(folder.parent ? pathFrom(folder.parent) : [])] : [];
}
/** A folder of any level, or nothing when it or one around it is not for the caller. */
export function anyFolderOf(caller: Caller, id: number | string) {
  const path = pathFrom(id);
  return path.every(folder => sees(caller, folder)) ? path[0] : undefined;
}
/** What lies in a folder that the caller sees. */
export function openFolder(caller: Caller, key: string): { folders: DriveFolder[]; files: DriveFile[] } | undefined {
  const folder = anyFolderOf(caller, reveal('folder', key) ?? 0);
  if (!folder) return undefined;
  const inside = store.all<FolderRow>(
    `${folderSql} where f.branch = ? and f.parent = ? order by f.name, f.id`,
    folder.branch,
    folder.id,
  );
  const files = store.all<{ file: string; name: string; size: number; own: number }>(
    `select d.file, d.name, d.size, coalesce(f.account, 0) = ? own from drive_file d left join file f on f.id = d.file
     where d.folder = ? order by d.id`,
    caller.account,
    folder.id,
  );
  return {
    folders: inside.filter(one => sees(caller, one)).map(asFolder),
    files: files.map(({ file, name, size, own }) => ({
      id: file,
      key: opaque('file', file),
      name: toNameAndSize({ name, size, duration: '' }),
      own: !!own,
    })),
  };
}

export interface Folder {
  id: number;
  name: string;
  access: Access;
}
/** A folder of the first level that the caller sees, for those who look after the drive. */
export function folderOf(caller: Caller, id: string): Folder | undefined {
  const folder = store.one<FolderRow>(`${folderSql} where f.id = ? and f.parent is null`, id);
  return folder && sees(caller, folder) ? folder : undefined;
}
type Seen = Pick<Named, 'id'>;
/** A class gets another name: folders that know it by the one of another year's stay with it. */
export const keepFolders = ({ id }: Seen) =>
  store.run(
    `insert into drive_class(folder, class)
     select distinct d.folder, c.id from class c join class k on k.name = c.name and k.branch = c.branch
       join drive_class d on d.class = k.id where c.id = ? on conflict do nothing`,
    id,
  );
/** Those of the session that runs. */
export const classesOf = ({ academicSession: session }: Caller, { id }: Folder) =>
  store.all<Seen>(`${classesSql} and c.academic_session is ?`, id, session);

/** Why a folder can't be so, or nothing when it can. Somebody's own folders are in nobody's way. */
function refusalOf({ account, branch }: Caller, { id, name, access }: Folder, classes?: readonly Seen[]) {
  if (access === 'classes' && classes?.length === 0) return nobodyChosen;
  const other = store.one(
    `select 1 from drive_folder where branch = ? and parent is null and id <> ? and lower(name) = lower(?)
       and (access <> 'F' or owner = ?)`,
    branch,
    id,
    name,
    account,
  );
  return other ? duplicate : undefined;
}

/**
 * Saves a new folder, whose id is 0, or a changed one; where no classes are given, it stays with those that it is for.
 * Answers its id, or why it can't be so.
 */
export function saveFolder(caller: Caller, folder: Folder, classes?: readonly Seen[]): number | Refusal {
  const refusal = refusalOf(caller, folder, classes);
  if (refusal) return refusal;
  const { account, branch, type } = caller;
  const { id: old, name, access } = folder;
  const before = old ? audienceOf(caller, store.one<FolderRow>(`${folderSql} where f.id = ?`, old)!) : [];
  const id = store.transaction(() => {
    const id = old || store.add('drive_folder', { branch, name, owner: account });
    store.change('drive_folder', id, { name, access: accessLetters[access] });
    // Whoever keeps a folder for themselves takes it over.
    if (access === 'owner') store.change('drive_folder', id, { owner: account });
    if (!classes) return id;
    store.run('delete from drive_class where folder = ?', id);
    if (access === 'classes') {
      for (const one of new Set(classes.map(({ id }) => id)))
        store.addWithoutId('drive_class', { folder: id, class: one });
    }
    return id;
  });
  const topics = [...before, ...audienceOf(caller, { id, name, access })].map(group => topicOf(type, group));
  notify(topics, 'summary');
  return id;
}
function audienceOf(caller: Caller, folder: Folder): Audience[] {
  const { branch } = caller;
  if (folder.access === 'classes') return classesOf(caller, folder).flatMap(({ id }) => classGroupsOf(branch, id));
  if (folder.access === 'owner') return [];
  return [{ branch, who: folder.access }];
}

/** Puts files into a folder and tells those who see it. */
export function addFiles(caller: Caller, folder: Folder, files: readonly Attachment[]) {
  store.transaction(() => {
    for (const { id, name, size } of files) store.add('drive_file', { folder: folder.id, file: id, name, size });
  });
  // Who sees the folder of the first level sees what lies in it.
  const audience = audienceOf(caller, pathFrom(folder.id).at(-1)!);
  const { type, account: author, branch: mailedFrom } = caller;
  const news = { kind: 'Drive', text: `New in the folder ${folder.name}`, files, author, mailedFrom };
  if (audience.length) addFeedItem({ type, ...news, audience });
}

export interface StoredFile {
  id: number;
  folder: number;
}
/** A file that the caller has put into a folder. */
export const ownFileOf = ({ account }: Caller, key: string) =>
  store.one<StoredFile>(
    'select d.id, d.folder from drive_file d join file f on f.id = d.file where d.file = ? and f.account = ?',
    reveal('file', key),
    account,
  );
export function removeFile(caller: Caller, { id, folder }: StoredFile) {
  store.run('delete from drive_file where id = ?', id);
  const audience = audienceOf(caller, pathFrom(folder).at(-1)!);
  notify(
    audience.map(group => topicOf(caller.type, group)),
    'summary',
  );
}
