/** The drive of a branch: folders on the top level, the folders and files in them, and who can see them. */
import { type Attachment, readStoredList, toNameAndSize, toStoredList } from '../../contract/attachments.ts';
import { holds } from '../../contract/rights.ts';
import type { Refusal } from '../../contract/service.ts';
import type { DriveFile, DriveFolder } from '../../contract/services/feed.ts';
import { type Audience, topicOf } from '../../contract/topics.ts';
import { store } from '../store/store.ts';
import type { Caller } from './accounts.ts';
import type { Named } from './classes.ts';
import { addFeedItem, changeAudience } from './feed.ts';
import { duplicate } from './names.ts';
import { classGroupsOf } from './places.ts';
import { notify } from './push.ts';
import { nobodyChosen } from './refusals.ts';
import { idOfKey, signedKey } from './secrets.ts';

/** Who can see a folder: everybody, the staff, the students of the chosen classes, or its owner alone. */
type Access = 'everybody' | 'staff' | 'classes' | 'owner';
/** The letter that the database has for each access. */
export const accessLetters = { everybody: 'A', staff: 'T', classes: 'S', owner: 'F' } as const;
interface FolderRow {
  id: number;
  branch: number;
  parent: number | null;
  name: string;
  access: Access;
  owner: number | null;
  fileCount: number;
}
/** The classes that a folder is for. Each year has new classes, so a folder for class 7 is for each class named "7". */
const classesSql = `
  select distinct c.id from drive_class d join class chosen on chosen.id = d.class
    join class c on c.name = chosen.name and c.branch = chosen.branch
  where d.folder = ?`;
type ClassRecord = Pick<Named, 'id'>;
/**
 * Has to run before a class is renamed. A folder for class 7 is for the classes of all years that are named "7". Before
 * this year's becomes "7 Science", this links the folder to it, and also to the class of another year. That one stands
 * for all that keep the name.
 */
export const linkFoldersToClass = ({ id }: ClassRecord) =>
  store.run(
    `with namesake as (
       select c.id from class renamed join class c on c.name = renamed.name and c.branch = renamed.branch
       where renamed.id = :id)
     insert into drive_class(folder, class)
     select distinct d.folder, linked.id from drive_class d join namesake on namesake.id = d.class
       join namesake linked on linked.id = :id or linked.id = (select min(id) from namesake where id <> :id)
     where true on conflict do nothing`,
    { id },
  );
const folderSql = `
  select f.id, f.branch, f.parent, f.name, f.owner,
    (select count(*) from drive_file where folder = f.id) fileCount,
    case f.access when 'A' then 'everybody' when 'T' then 'staff' when 'S' then 'classes' else 'owner' end access
  from drive_folder f`;

function canSee(caller: Caller, { id, branch, access, owner }: FolderRow) {
  if (branch !== caller.branch) return false;
  if (owner === caller.account || access === 'everybody') return true;
  if (access === 'staff') return !caller.student;
  if (access === 'owner') return false;
  // People who manage the drive see the folders of all classes. Otherwise they couldn't tell why a name is taken.
  if (holds(caller, 'drive')) return true;
  // A coaching student can take several courses, and `caller.class` is only the newest.
  return !!store.one(`${classesSql} and c.id in (select class from belongs where account = ?)`, id, caller.account);
}

const toDriveFolder = ({ id, parent, name, fileCount }: FolderRow): DriveFolder => ({
  id,
  key: signedKey('folder', id),
  parent,
  name,
  fileCount,
});

export const topFolders = (caller: Caller) =>
  store
    .all<FolderRow>(`${folderSql} where f.branch = ? and f.parent is null order by lower(f.name), f.id`, caller.branch)
    .filter(folder => canSee(caller, folder))
    .map(toDriveFolder);

/** A folder, the one around it and so on, up to the folder on the top level. */
function pathFrom(id: number | string): FolderRow[] {
  const folder = store.one<FolderRow>(`${folderSql} where f.id = ?`, id);
  return folder ? [folder, ...(folder.parent ? pathFrom(folder.parent) : [])] : [];
}
/**
 * The folder on the top level around a folder, or the folder itself. Folders inside others are for everybody, so only
 * this one decides who can see the files.
 */
const topFolderAround = (id: number) => pathFrom(id).at(-1)!;
/** Finds a folder of any level, if the caller can see it. */
export function anyFolderOf(caller: Caller, id: number | string) {
  const path = pathFrom(id);
  const topFolder = path.at(-1);
  return topFolder && canSee(caller, topFolder) ? path[0] : undefined;
}
/** The folders and files in a folder, or undefined if the caller can't see it. */
export function openFolder(caller: Caller, key: string): { folders: DriveFolder[]; files: DriveFile[] } | undefined {
  const id = idOfKey('folder', key);
  const folder = id ? anyFolderOf(caller, id) : undefined;
  if (!folder) return undefined;
  const subfolders = store.all<FolderRow>(
    `${folderSql} where f.branch = ? and f.parent = ? order by lower(f.name), f.id`,
    folder.branch,
    folder.id,
  );
  const files = store.all<FolderFile>(`${filesSql} where d.folder = ? order by d.id`, folder.id);
  return {
    folders: subfolders.map(toDriveFolder),
    files: files.map(row => ({
      id: row.file,
      key: signedKey('file', row.file),
      name: toNameAndSize({ name: row.name, size: row.size, duration: '' }),
      mayRemove: mayRemove(caller, row),
    })),
  };
}

export interface Folder {
  id: number;
  name: string;
  access: Access;
}
/** Finds a folder that can be edited: one on the top level that the caller can see. */
export function folderOf(caller: Caller, id: string): Folder | undefined {
  const folder = store.one<FolderRow>(`${folderSql} where f.id = ? and f.parent is null`, id);
  return folder && canSee(caller, folder) ? folder : undefined;
}
/** The classes of the current session that a folder is for. */
export const classesOf = ({ academicSession: session }: Caller, { id }: Folder) =>
  store.all<ClassRecord>(`${classesSql} and c.academic_session is ?`, id, session);

/**
 * Why a folder can't be saved, or undefined if it can. Two folders on the top level can't have the same name, but the
 * private folders of other people don't count.
 */
function refusalOf({ account, branch }: Caller, { id, name, access }: Folder, classes?: readonly ClassRecord[]) {
  // Without `classes`, the folder keeps those that it has.
  if (access === 'classes' && classes?.length === 0) return nobodyChosen;
  const folderWithSameName = store.one(
    `select 1 from drive_folder where branch = ? and parent is null and id <> ? and lower(name) = lower(?)
       and (access <> '${accessLetters.owner}' or owner = ?)`,
    branch,
    id,
    name,
    account,
  );
  return folderWithSameName ? duplicate : undefined;
}

/**
 * Saves a changed folder, or a new one, whose id is 0. Without `classes` the folder keeps its classes. Returns the id
 * of the folder, or why it can't be saved.
 */
export function saveFolder(caller: Caller, folder: Folder, classes?: readonly ClassRecord[]): number | Refusal {
  const refusal = refusalOf(caller, folder, classes);
  if (refusal) return refusal;
  const { account, branch, type } = caller;
  const { id: existingId, name, access } = folder;
  const audienceBefore = existingId
    ? audienceOf(caller, store.one<FolderRow>(`${folderSql} where f.id = ?`, existingId)!)
    : [];
  const id = existingId || store.add('drive_folder', { branch, name, owner: account });
  store.change('drive_folder', id, { name, access: accessLetters[access] });
  // A folder for its owner alone belongs to the person who saves it as such.
  if (access === 'owner') store.change('drive_folder', id, { owner: account });
  if (classes) {
    store.run('delete from drive_class where folder = ?', id);
    const chosenClasses = access === 'classes' ? classes : [];
    for (const classId of new Set(chosenClasses.map(chosen => chosen.id)))
      store.addWithoutId('drive_class', { folder: id, class: classId });
  }
  if (existingId) limitNews(caller, { id, name, access });
  // People who could see the folder before are told as well, so that it leaves their lists. The staff are told because
  // those who manage the drive see the folders of all classes.
  const staff: Audience = { branch, who: 'staff' };
  const topics = [...audienceBefore, ...audienceOf(caller, { id, name, access }), staff].map(group =>
    topicOf(type, group),
  );
  notify(topics, 'summary');
  return id;
}
/**
 * The groups that can see a folder. A folder for its owner alone has none. One for class 7 is for this year's class, and
 * in the first days of a year also for those who still wait in last year's to be promoted.
 */
function audienceOf({ academicSession, branch }: Caller, { id: folder, access }: Folder): Audience[] {
  if (access === 'owner') return [];
  if (access !== 'classes') return [{ branch, who: access }];
  const classes = store.all<ClassRecord>(
    `${classesSql} and (c.academic_session is ? or exists (select 1 from belongs where class = c.id))`,
    folder,
    academicSession,
  );
  return classes.flatMap(({ id }) => classGroupsOf(branch, id));
}

/**
 * Leaves the news about a folder's files to those who can see the folder now. Somebody may have added the questions of
 * an exam to a folder for everybody, and then made it a folder for the staff.
 */
function limitNews(caller: Caller, folder: Folder) {
  const news = store.all<{ record: string }>(
    `with recursive inside(id) as (
       select cast(? as integer) union all select f.id from drive_folder f join inside on f.parent = inside.id)
     select distinct u.record from inside join drive_file d on d.folder = inside.id join file_use u on u.file = d.file
     where u.record like 'feed_item %'`,
    folder.id,
  );
  // A `record` is the name of a table and the id of a row, "feed_item 12".
  for (const { record } of news) {
    changeAudience(Number(record.split(' ')[1]), caller.type, audienceOf(caller, folder));
  }
}

/**
 * Adds files to a folder, with news for the people who can see it. Files that are in the folder already are skipped:
 * after a lost reply, people may save the same files again together with others.
 */
export function addFiles(caller: Caller, folder: Folder, sentFiles: readonly Attachment[]) {
  const files = sentFiles.filter(
    ({ id }) => !store.one('select 1 from drive_file where folder = ? and file = ?', folder.id, id),
  );
  if (!files.length) return;
  for (const { id, name, size } of files) store.add('drive_file', { folder: folder.id, file: id, name, size });
  const audience = audienceOf(caller, topFolderAround(folder.id));
  if (!audience.length) return;
  addFeedItem({
    type: caller.type,
    kind: 'Drive',
    text: `New in the folder ${folder.name}`,
    files,
    author: caller.account,
    mailedBy: caller.branch,
    audience,
  });
}

/** A file in a folder. */
export interface FolderFile {
  /** The id of the row in `drive_file`, not that of the uploaded file. */
  id: number;
  folder: number;
  /** The id of the uploaded file. */
  file: string;
  name: string;
  size: number;
  /** The account that added the file, with its role and rights. `active` is 0 for somebody who has left. */
  sender: number;
  role: string;
  access: string | null;
  active: number;
}
const filesSql = `
  select d.id, d.folder, d.file, d.name, d.size, sender.id sender, sender.role, sender.access, sender.active
  from drive_file d left join file upload on upload.id = d.file left join account sender on sender.id = upload.account`;
/**
 * People remove the files that they have added. If the sender has left, or no longer manages the drive, everybody who
 * does can remove the file: otherwise it would stay for ever.
 */
const mayRemove = (caller: Caller, { sender, role, access, active }: FolderFile) =>
  sender === caller.account || (holds(caller, 'drive') && !(active && holds({ role, access }, 'drive')));
/** Finds a file that the caller may remove. */
export function removableFileOf(caller: Caller, key: string) {
  const file = store.one<FolderFile>(`${filesSql} where d.file = ?`, idOfKey('file', key));
  if (!file || !mayRemove(caller, file)) return undefined;
  return file.sender === caller.account || canSee(caller, topFolderAround(file.folder)) ? file : undefined;
}
/**
 * Takes a deleted file out of the news about its folder: somebody may have added it by mistake, and nobody should read it
 * there either. News that have no other file are deleted.
 */
function removeFromNews(file: string) {
  // A `record` is the name of a table and the id of a row, "feed_item 12".
  const uses = store.all<{ record: string }>('select record from file_use where file = ?', file);
  for (const { record } of uses) {
    const [table, rowId] = record.split(' ');
    if (table !== 'feed_item') continue;
    const id = Number(rowId);
    const { files } = store.one<{ files: string }>('select files from feed_item where id = ?', id)!;
    const others = readStoredList(files).filter(other => other.id !== file);
    if (others.length) store.change('feed_item', id, { files: toStoredList(others) });
    else store.run('delete from feed_item where id = ?', id);
  }
}
export function removeFile(caller: Caller, { id, folder, file }: FolderFile) {
  store.run('delete from drive_file where id = ?', id);
  removeFromNews(file);
  const audience = audienceOf(caller, topFolderAround(folder));
  notify(
    audience.map(group => topicOf(caller.type, group)),
    'summary',
  );
}
