/** Deletes people's data at a Log Out, so that the next person on this device can't read it. */
import { answers, colourings, keptReplies, outgoingMessages, seenNews } from '../../contract/tables.ts';
import { entryNames, remove } from '../device/files.ts';
import * as keys from '../device/keys.ts';
import { mediaRoot } from '../device/media.ts';
import { storage } from '../device/storage.ts';
import { runSql } from './database.ts';

/**
 * The keys that stay at a Log Out. They belong to the device and its installation, to the numbers that can sign in here
 * with a PIN, or to the Log Out itself.
 */
const keptKeys = new Set<string>([
  keys.device,
  keys.subscribedTopics,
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
  keys.hasUnreportedLogOut,
  // Separately installed pages expect that this key exists. So `logOut` empties it, and it is not removed here.
  keys.signedInNumber,
  keys.isForgetting,
]);
/**
 * These keys only say up to which message or day each account has read the chat and the notifications. Without them, all
 * of that would be unread again after the next sign-in. A phone has the day of the notifications in the table `seenNews`.
 */
const isReadMark = (key: string) => /^(gpdta|news seen )/.test(key);
/** The keys of unsent messages, exam answers and coloured pictures begin with these words. */
const unsentKeys = { messages: 'chtout', answers: 'exmout', colourings: 'clrout' };
/** Unsent things stay too, because their writer can send them after the next sign-in. */
const isUnsent = (key: string) =>
  key === keys.worksheetStars || Object.values(unsentKeys).some(start => key.startsWith(start));
const unsentTables = [outgoingMessages, answers, colourings].map(({ name }) => name);

/** Matches the keys of an exam answer's photos that were not uploaded yet, and finds their account and question. */
const photosKey = /^draft (\d+)\S* exam answer (.+) files$/;
interface Photo {
  path: string;
}
/**
 * The exam answers whose photos were not uploaded, each with its photos. Until they are, such an answer is not in the
 * table `answers` but in `keptReplies`, which also has the papers. There its `name` is "answer 12".
 */
const answersWithPhotos = () =>
  storage.keys().flatMap(key => {
    const [, account, question] = photosKey.exec(key) ?? [];
    return account && question
      ? [{ account, name: `answer ${question}`, files: storage.read<Photo[]>(key) ?? [] }]
      : [];
  });
type AnswersWithPhotos = ReturnType<typeof answersWithPhotos>;

/**
 * Completes a Log Out during which the app was closed. In the web edition `keys.isForgetting` stays set until somebody
 * signs in: other windows that were open may have stored something after the Log Out, which has to go too.
 */
export const finishForgetting = async () => {
  if (storage.readText(keys.isForgetting) && !storage.readText(keys.signedInNumber)) await forgetAccounts();
};
export const endForgetting = () => storage.remove(keys.isForgetting);

/** Counts the worksheets that were begun and not handed in. One worksheet can have both stars and a colouring. */
function countWorksheets() {
  const withStars = Object.keys(storage.read<object>(keys.worksheetStars) ?? {});
  const colouringKeys = storage.keys().filter(key => key.startsWith(unsentKeys.colourings));
  const withColouring = colouringKeys.map(key => key.slice(unsentKeys.colourings.length));
  return new Set([...withStars, ...withColouring]).size;
}
/** Counts the drafts of texts and forms. The text and the files of one draft have a key each, and so has its record. */
function countDrafts() {
  const isEmpty = (key: string) => ['', '[]', '{}'].includes(storage.readText(key)!);
  const draftKeys = storage.keys().filter(key => key.startsWith('draft ') && !photosKey.test(key) && !isEmpty(key));
  return new Set(draftKeys.map(key => key.replace(/ (files|record)$/, ''))).size;
}
/** Counts the open pages with unsaved input: a page that has some cancels the event `beforeunload`. */
const countUnsavedPages = () =>
  [...document.querySelectorAll<HTMLIFrameElement>('.frame iframe')].filter(
    ({ contentWindow: page }) => page?.dispatchEvent(new Event('beforeunload', { cancelable: true })) === false,
  ).length;
/** Counts the unsent messages or answers of all accounts. For each kind, every account has a key of its own. */
function countEntries(keyStart: string) {
  const accountKeys = storage.keys().filter(key => key.startsWith(keyStart));
  return accountKeys.flatMap(key => Object.keys(storage.read<object>(key) ?? {})).length;
}
/**
 * The kinds of things that people may not have sent yet. A Log Out on a phone deletes only the kinds with `isLost`, and
 * the others are sent after the next sign-in. A Log Out in the web edition deletes all kinds.
 */
const unsentKinds: { what: string; isLost?: true; count(): number }[] = [
  { what: 'message', count: () => countEntries(unsentKeys.messages) },
  { what: 'answer', count: () => countEntries(unsentKeys.answers) + answersWithPhotos().length },
  { what: 'worksheet', count: countWorksheets },
  { what: 'draft', isLost: true, count: () => countDrafts() + countUnsavedPages() },
];
/** What a Log Out on this device would delete: "2 messages and 1 draft". Empty when nothing would be lost. */
export function unsentInWords() {
  const counts = unsentKinds
    .filter(({ isLost }) => WEB || isLost)
    .map(({ what, count }) => ({ what, number: count() }))
    .filter(({ number }) => number > 0)
    .map(({ what, number }) => `${number} ${what}${number === 1 ? '' : 's'}`);
  return new Intl.ListFormat('en-IN').format(counts);
}

/** The web edition's Log Out. Other people use the computer too, so it also deletes unsent data and known numbers. */
async function forgetAll() {
  storage.writeText(keys.isForgetting, '1');
  for (const key of storage.keys()) {
    const isKept = isReadMark(key) || (keptKeys.has(key) && key !== keys.knownNumbers);
    if (!isKept) storage.remove(key);
  }
  await remove(mediaRoot).catch(() => {});
}

function forgetKeys(unsentAnswers: AnswersWithPhotos) {
  // Some phones' browsers delete the database when the window closes. There these answers are in `localStorage`, as
  // "exmkept7 answer 12" for account 7.
  const answerKeys = new Set(unsentAnswers.map(({ account, name }) => `exmkept${account} ${name}`));
  for (const key of storage.keys()) {
    const isKept = keptKeys.has(key) || isReadMark(key) || isUnsent(key) || photosKey.test(key) || answerKeys.has(key);
    if (!isKept) storage.remove(key);
  }
}
async function forgetTables(unsentAnswers: AnswersWithPhotos) {
  const keptTables = [...unsentTables, seenNews.name, ...(unsentAnswers.length ? [keptReplies.name] : [])];
  const [tableNames] = await runSql([
    { sql: "SELECT name FROM sqlite_master WHERE type='table' AND name NOT LIKE 'sqlite_%'" },
  ]);
  const tables = tableNames!.rows.map(({ name }) => String(name));
  await runSql(tables.filter(name => !keptTables.includes(name)).map(name => ({ sql: `DROP TABLE "${name}"` })));
  // Papers are deleted from the table, and these answers stay. The browser may have deleted the whole table before.
  if (!unsentAnswers.length || !tables.includes(keptReplies.name)) return;
  const { columns } = keptReplies;
  const isUnsentSql = unsentAnswers.map(() => `(${columns.account} = ? AND ${columns.name} = ?)`).join(' OR ');
  await runSql([
    {
      sql: `DELETE FROM ${keptReplies.name} WHERE NOT (${isUnsentSql})`,
      values: unsentAnswers.flatMap(({ account, name }) => [account, name]),
    },
  ]);
}
async function forgetFiles(unsentAnswers: AnswersWithPhotos) {
  const keptPaths = new Set(unsentAnswers.flatMap(({ files }) => files.map(({ path }) => path)));
  for (const folder of await entryNames(mediaRoot)) {
    for (const name of await entryNames(`${mediaRoot}/${folder}`)) {
      const path = `${mediaRoot}/${folder}/${name}`;
      if (!keptPaths.has(path)) await remove(path);
    }
  }
}
/** Deletes everything of the accounts on this device, except what their people can still send. */
export async function forgetAccounts() {
  if (WEB) return forgetAll();
  storage.writeText(keys.isForgetting, '1');
  const unsentAnswers = answersWithPhotos();
  forgetKeys(unsentAnswers);
  await forgetTables(unsentAnswers);
  await forgetFiles(unsentAnswers);
  endForgetting();
}
