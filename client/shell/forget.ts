/** Log Out: whoever has the phone next finds nothing of the accounts that were open on it. */
import { answers, colourings, keptReplies, outgoing } from '../../contract/tables.ts';
import { names, remove } from '../device/files.ts';
import * as keys from '../device/keys.ts';
import { mediaRoot } from '../device/media.ts';
import { storage } from '../device/storage.ts';
import { runSql } from './database.ts';

/** What stays: all that belongs to the device and its installation, and the numbers that sign in with their PIN. */
const keptKeys = new Set<string>([
  keys.device,
  keys.heldTopics,
  keys.androidPackage,
  keys.iosPackage,
  keys.root,
  keys.appRoot,
  keys.installedStamp,
  keys.moduleTable,
  keys.mediaIsCleared,
  keys.databaseFailures,
  keys.edition,
  keys.deployment,
  keys.knownNumbers,
  keys.signInMark,
  keys.isLeaving,
  keys.signedInNumber,
  keys.isForgetting,
]);
/**
 * What was not sent is not lost: messages and exam answers go out when their writer signs in again, and worksheets can be
 * handed in then.
 */
const isUnsent = (key: string) => /^(cht|exm|clr)out|^wsHwDta$/.test(key);
const { account, name } = keptReplies.columns;
const unsentTables = [outgoing, answers, colourings].map(({ name }) => name);

/** Photos of exam answers that were not uploaded, as `photos.ts` leaves them, with the answer that each belongs to. */
const photosOf = /^draft (\d+) exam answer (.+) files$/;
interface Photo {
  path: string;
}
const unsentPhotos = () =>
  storage.keys().flatMap(key => {
    const [, account, question] = photosOf.exec(key) ?? [];
    return account && question
      ? [{ account, answer: `answer ${question}`, files: storage.read<Photo[]>(key) ?? [] }]
      : [];
  });

/**
 * Whoever closes the app during a Log Out has logged out all the same: the next start clears the rest. On a shared computer
 * the mark stays until somebody signs in, because windows that were open there may still have written something.
 */
export const finishForgetting = async () => {
  if (storage.get(keys.isForgetting) && !storage.get(keys.signedInNumber)) await forgetAccounts();
};
export const endForgetting = () => storage.remove(keys.isForgetting);

/** Worksheets that were not handed in, by the names under which their stars and colourings are kept. */
const begunWorksheets = () =>
  new Set([
    ...Object.keys(storage.read<object>(keys.worksheetStars) ?? {}),
    ...storage.keys().flatMap(key => /^clrout(.+)/.exec(key)?.[1] ?? []),
  ]).size;
/** Texts, forms and files that somebody began to write; a draft can have its text and its files. */
function begunDrafts() {
  const names = storage
    .keys()
    .filter(key => key.startsWith('draft ') && !photosOf.test(key) && !/^(|\[\]|{})$/.test(storage.get(key)!));
  return new Set(names.map(name => name.replace(/ files$/, ''))).size;
}
/** Pages with something that would end with them: each says so when it is asked whether it can go. */
const unsavedPages = () =>
  [...document.querySelectorAll<HTMLIFrameElement>('.frame iframe')].filter(
    ({ contentWindow: page }) => !(page?.dispatchEvent(new Event('beforeunload', { cancelable: true })) ?? true),
  ).length;
const entriesIn = (kind: RegExp) =>
  storage
    .keys()
    .reduce((sum, key) => sum + (kind.test(key) ? Object.keys(storage.read<object>(key) ?? {}).length : 0), 0);
/**
 * What people may not have sent yet. On a phone messages, answers and worksheets go out at the next sign-in, and only a draft
 * is lost (`isLost`). On a shared computer everything is.
 */
const unsentKinds: { what: string; isLost?: true; count(): number }[] = [
  { what: 'message', count: () => entriesIn(/^chtout/) },
  { what: 'answer', count: () => entriesIn(/^exmout/) + unsentPhotos().length },
  { what: 'worksheet', count: begunWorksheets },
  { what: 'draft', isLost: true, count: () => begunDrafts() + unsavedPages() },
];
/** What a Log Out here would throw away, in words; empty when there is nothing. */
export const unsentHere = () =>
  new Intl.ListFormat('en-IN').format(
    unsentKinds
      .filter(({ isLost }) => WEB || isLost)
      .map(({ what, count }) => ({ what, number: count() }))
      .flatMap(({ what, number }) => (number ? [`${number} ${what}${number === 1 ? '' : 's'}`] : [])),
  );

/** Others use the computer too: there nothing waits until its writer comes back, and no number signs in with a PIN. */
async function forgetAll() {
  storage.set(keys.isForgetting, '1');
  for (const key of storage.keys()) {
    if (!keptKeys.has(key) || key === keys.knownNumbers) storage.remove(key);
  }
  await remove(mediaRoot).catch(() => {});
}

export async function forgetAccounts() {
  if (WEB) return forgetAll();
  storage.set(keys.isForgetting, '1');
  const photos = unsentPhotos();
  const theirAnswers = new Set(photos.map(({ account, answer }) => `exmkept${account} ${answer}`));
  for (const key of storage.keys()) {
    if (!keptKeys.has(key) && !isUnsent(key) && !photosOf.test(key) && !theirAnswers.has(key)) storage.remove(key);
  }
  const keptTables = [...unsentTables, ...(photos.length ? [keptReplies.name] : [])];
  const [found] = await runSql([
    { sql: "SELECT name FROM sqlite_master WHERE type='table' AND name NOT LIKE 'sqlite_%'" },
  ]);
  const tables = found!.rows.map(({ name }) => String(name));
  await runSql(tables.filter(name => !keptTables.includes(name)).map(name => ({ sql: `DROP TABLE "${name}"` })));
  // The browser may have cleared the database away, but not the drafts.
  if (photos.length && tables.includes(keptReplies.name)) {
    const isTheirAnswerSql = photos.map(() => `(${account} = ? AND ${name} = ?)`).join(' OR ');
    await runSql([
      {
        sql: `DELETE FROM ${keptReplies.name} WHERE NOT (${isTheirAnswerSql})`,
        values: photos.flatMap(({ account, answer }) => [account, answer]),
      },
    ]);
  }
  const paths = new Set(photos.flatMap(({ files }) => files.map(({ path }) => path)));
  for (const folder of await names(mediaRoot)) {
    for (const name of await names(`${mediaRoot}/${folder}`)) {
      const path = `${mediaRoot}/${folder}/${name}`;
      if (!paths.has(path)) await remove(path);
    }
  }
  endForgetting();
}
