/**
 * What an office says on its institute's website. It is stored in parts, such as a programme or an album. A part has
 * texts, each with a name. The text named `files` is the list of the part's files. Every part is saved by
 * itself, so people who work on different parts don't undo each other's changes.
 */
import { readStoredList, toStoredList } from '../../contract/attachments.ts';
import { toTicks } from '../../contract/website.ts';
import { store } from '../store/store.ts';
import type { Caller } from './accounts.ts';
import { fileOf, ownFiles, type StoredFile } from './files.ts';
import { rulesOf } from './rules.ts';
import { idOfKey, signedKey } from './secrets.ts';

export type Texts = Partial<Record<string, string>>;
/**
 * Names one part. `section` is "slide", "design" or a name from `forms` in `contract/website.ts`. The parts of a section
 * are told apart by `number`, which is 1 in a section with a single part, such as "about".
 */
export interface PartId {
  branch: number;
  section: string;
  number: number;
}
export interface Part extends PartId {
  texts: Texts;
}

/** The parts of a branch's website. A deleted part still has a row, but no texts. */
export const websiteParts = (branch: number): Part[] =>
  store
    .all<PartId & { texts: string }>(
      "select * from website_part where branch = ? and texts <> '{}' order by section, number",
      branch,
    )
    .map(part => ({ ...part, texts: JSON.parse(part.texts) }));

/** The most files that are saved in one call. */
const mostFiles = 15;
/** Every website begins with these programmes. They can be changed, but not deleted. */
const firstProgrammes = ['Play Group', 'Nursery', 'KG'];
export const isPermanent = ({ section, number }: PartId) => section === 'programme' && number <= firstProgrammes.length;

/** The parts of a section that have texts. The first programmes are included before anybody has changed them. */
export function partsOf(branch: number, section: string) {
  const stored = websiteParts(branch).filter(part => part.section === section);
  if (section !== 'programme') return stored;
  const first = firstProgrammes.map((title, index): Part => {
    const number = index + 1;
    return stored.find(part => part.number === number) ?? { branch, section, number, texts: { title } };
  });
  return [...first, ...stored.filter(part => !isPermanent(part))];
}
/** The texts of a section that has one part, or of the part with this number. */
export const textsOf = (branch: number, section: string, number = 1) =>
  partsOf(branch, section).find(part => part.number === number)?.texts ?? {};

const replaceTexts = ({ branch, section, number }: PartId, texts: Texts) =>
  store.upsert('website_part', { branch, section, number }, { texts: JSON.stringify(texts) });
/** Changes the given texts of a part and keeps its other texts. */
export const savePart = ({ branch, section, number }: PartId, texts: Texts) =>
  replaceTexts({ branch, section, number }, { ...textsOf(branch, section, number), ...texts });
export function addPart(branch: number, section: string, texts: Texts) {
  const { last } = store.one<{ last: number | null }>(
    'select max(number) "last" from website_part where branch = ? and section = ?',
    branch,
    section,
  )!;
  // Numbers 1 to 3 belong to the first programmes, which may have no rows yet. Other sections skip these numbers too.
  const part = { branch, section, number: Math.max(last ?? 0, firstProgrammes.length) + 1 };
  replaceTexts(part, texts);
  // `domain/replies.ts` needs to know which part the call has added, and `upsert` doesn't note that itself.
  store.noteAdded('website_part', `${branch} ${section} ${part.number}`);
  return part;
}
/** The row of a deleted part stays, so that no other part gets its number. */
export const erasePart = (part: PartId) => replaceTexts(part, {});

/**
 * The ticks that the editor shows at the sections which are filled in. The tick "about" is set when that section has a
 * part, and "programme.content" when one of the programmes has a text named `content`.
 */
export function ticksOf(branch: number) {
  const parts = websiteParts(branch);
  const isFilledIn = (tick: string) => {
    const [section, field] = tick.split('.');
    return parts.some(part => part.section === section && (!field || part.texts[field]));
  };
  return toTicks(isFilledIn);
}

/**
 * Turns the entries of uploaded files, as "f12@plan.pdf@2048@", into the list that a part stores. Undefined when the
 * caller hasn't uploaded one of the files, when a file has another type, or when it was uploaded elsewhere in the app:
 * a file from the chat must not become public.
 */
export function filesFor(caller: Caller, entries: readonly string[], type = /^image\//) {
  const files = ownFiles(caller, entries, mostFiles);
  if (files === undefined) return undefined;
  const isAllowed = readStoredList(files).every(({ id }) => {
    const file = fileOf(id)!;
    return file.module === 'WEBSITE' && type.test(file.type);
  });
  return isAllowed ? files : undefined;
}
/** Replaces the files of a part. An empty list removes them. */
export function replaceFiles(part: PartId, files: string) {
  const { files: _, ...texts } = textsOf(part.branch, part.section, part.number);
  replaceTexts(part, files ? { ...texts, files } : texts);
}
/** Renames uploaded files as the list says, so that visitors download them under the name that the office has typed. */
export function nameFiles(list: string) {
  for (const { id, name } of readStoredList(list)) store.change('file', id, { name });
}

export const keyOfPart = ({ branch, section, number }: PartId) =>
  signedKey('website', `${branch}.${section}.${number}`);
/** Returns the function that finds a part of this section by its key, if it belongs to the caller's branch. */
export const partByKey =
  (section: string) =>
  ({ branch }: Caller, key: string) =>
    partsOf(branch, section).find(part => keyOfPart(part) === key);

interface Picture {
  album: Part;
  /** The id of the picture's file. */
  file: string;
}
export const pictureKey = ({ album, file }: { album: PartId; file: string }) =>
  signedKey('website picture', `${keyOfPart(album)}.${file}`);
export function pictureByKey(caller: Caller, key: string): Picture | undefined {
  // There is no dot in the album's key, since a key has only letters, digits, "-" and "_".
  const [albumKey = '', file = ''] = (idOfKey('website picture', key) ?? '').split('.');
  const album = partByKey('album')(caller, albumKey);
  const hasPicture = readStoredList(album?.texts.files).some(({ id }) => id === file);
  return album && hasPicture ? { album, file } : undefined;
}
export const removePicture = ({ album, file }: Picture) =>
  replaceFiles(album, toStoredList(readStoredList(album.texts.files).filter(({ id }) => id !== file)));

/**
 * `file_use` says where a file is used: in "post 17", "notice 4" or "website_part 1 slide 2". The first number is the id
 * of the post or notice, or that of the branch whose website has the part. These queries find by it the institute whose
 * website shows the record.
 */
const instituteSql: Record<string, string> = {
  website_part: 'select organisation from branch where id = ? and active = 1',
  // A withdrawn page takes its posts off the website.
  post: `select post.organisation from post join community_page page on page.id = post.page
    where post.id = ? and post.website = 1 and page.active = 1
      and exists (select 1 from branch where organisation = post.organisation and active = 1
        and branch.id = coalesce(post.branch, branch.id))`,
  notice: `select organisation from notice n join branch b on b.id = n.branch
    where n.id = ? and website = 1 and b.active = 1`,
};
/** Whether the website of the file's institute shows the file. Then everybody may read it. */
export const isOnWebsite = ({ id, organisation }: StoredFile) =>
  rulesOf(organisation).website &&
  store.all<{ record: string }>('select record from file_use where file = ?', id).some(({ record }) => {
    const [table = '', firstNumber = ''] = record.split(' ');
    const sql = instituteSql[table];
    if (!sql) return false;
    return store.one<{ organisation: number }>(sql, Number(firstNumber))?.organisation === organisation;
  });
