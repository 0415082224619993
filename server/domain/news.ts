/** What the app tells people of what happens, without anybody writing it: who hears of it, and how a locked phone says it. */
import type { Attachment } from '../../contract/attachments.ts';
import type { OrgType, Role } from '../../contract/records.ts';
import { holds, type Right } from '../../contract/rights.ts';
import { topicOf } from '../../contract/topics.ts';
import { store } from '../store/store.ts';
import { accountsOf } from './accounts.ts';
import { addFeedItem } from './feed.ts';
import { notify } from './push.ts';
import { isStaffSql } from './roles.ts';

/**
 * What a locked phone says of each kind: a stranger who sees it reads no names, sums or reasons. News that stay there
 * make room for newer ones of the same record alone.
 */
const toPeople = {
  Attendance: { locked: 'Attendance', stays: true },
  Examination: { locked: 'Exam results' },
  Document: { locked: 'New document' },
  'Unbilled Transaction': { locked: 'Fee' },
  'Fee Receipt Generated': { locked: 'Fee received' },
  'Fee Receipt Cancelled': { locked: 'Fee receipt cancelled' },
  'Outstanding Fees': { locked: 'Fee reminder' },
  'Failed Login Attempt': { locked: 'Wrong PIN, several times' },
};
/** News for whoever in the office may read the record that they tell of. */
const toOffice = {
  Leave: { locked: 'Leave application', readers: 'students' },
  'Suggestion Box': { locked: 'New suggestion', readers: 'suggestions' },
  Enquiry: { locked: 'Enquiries to answer today', readers: 'enquiries' },
  Access: { locked: 'Rights of a colleague', readers: 'colleagues' },
} as const satisfies Record<string, { locked: string; readers: Right }>;
type PersonalKind = keyof typeof toPeople;

interface News {
  text: string;
  /** What is told anew of the same record takes the place of this: so a mistake can be put right. */
  record?: string | number;
  /** What a locked phone says, where that is more than the kind; false for nothing. */
  locked?: string | false;
  files?: readonly Attachment[];
  /** Whoever did it knows it. */
  author?: number;
}

/** Tells people of one institute the same, however many they are: by mail too, unless phones are to keep quiet. */
export function tellPeople(kind: PersonalKind, accounts: readonly number[], news: News) {
  const told = accounts.filter(account => account !== news.author);
  if (told[0]) addNews(kind, toPeople[kind], told, news, news.locked !== false);
}
/** Tells those of a branch who look after it, and maybe somebody whom it concerns. */
export function tellOffice(kind: keyof typeof toOffice, branch: number, news: News, concerned: readonly number[] = []) {
  const { readers, ...words } = toOffice[kind];
  const office = store
    .all<{ id: number; role: Role; access: string | null }>(
      `select id, role, access from account a where branch = ? and active = 1 and ${isStaffSql('a')}`,
      branch,
    )
    .filter(colleague => holds(colleague, readers));
  const told = new Set([...office.map(({ id }) => id), ...concerned]);
  told.delete(news.author ?? 0);
  if (told.size) addNews(kind, words, [...told], news);
}

/** Whoever holds a number reads in each of its accounts that its PIN is locked; a locked phone says it once. */
export function tellOfTries(phone: string) {
  const text =
    'Somebody tried to sign in with your number and a wrong PIN. Your PIN is locked now: a one-time password leads to a new one.';
  for (const [at, { id, organisation }] of accountsOf(phone).entries()) {
    const news = at === 0 ? { text } : { text, locked: false as const };
    store.transaction(() => tellPeople('Failed Login Attempt', [Number(id)], news), Number(organisation));
  }
}

const branchOf = (account: number) =>
  store.one<{ type: OrgType; branch: number }>(
    `select o.type, b.id branch from account a join branch b on b.id = a.branch join organisation o on o.id = b.organisation
     where a.id = ?`,
    account,
  )!;
/** The homes of these people show something else now. */
export function refreshHomes(accounts: readonly number[]) {
  if (!accounts[0]) return;
  const { type } = branchOf(accounts[0]);
  notify(
    accounts.map(account => topicOf(type, { account })),
    'summary',
  );
}

function addNews(
  kind: string,
  { locked, stays }: { locked: string; stays?: boolean },
  accounts: readonly number[],
  { record, text, files, ...news }: News,
  isMailed = false,
) {
  const audience = accounts.map(account => ({ account }));
  const alert = news.locked ?? locked;
  const { type, branch } = branchOf(accounts[0]!);
  addFeedItem({ type, kind, record, text, files, audience, alert, stays, mailedFrom: isMailed ? branch : undefined });
}
