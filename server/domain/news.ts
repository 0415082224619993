/**
 * The news that the app writes by itself when something happens: who gets it, and what a locked phone shows of it.
 */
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
 * News for single people. The names are those with which the titles in the feed begin. Strangers can read the
 * `lockScreenText`, so it has no names, amounts or reasons. A notification with `stays` is only replaced by a newer one
 * about the same record.
 */
const personalNews = {
  Attendance: { lockScreenText: 'Attendance', stays: true },
  Examination: { lockScreenText: 'Exam results' },
  Document: { lockScreenText: 'New document' },
  /** A charge was added or taken back. */
  'Unbilled Transaction': { lockScreenText: 'Fee' },
  'Fee Receipt Generated': { lockScreenText: 'Fee received' },
  'Fee Receipt Cancelled': { lockScreenText: 'Fee receipt cancelled' },
  'Outstanding Fees': { lockScreenText: 'Fee reminder' },
  'Failed Login Attempt': { lockScreenText: 'Wrong PIN, several times' },
};
/** News for the colleagues who have its `right`, and so may read the record that the news is about. */
const officeNews = {
  Leave: { lockScreenText: 'Leave application', right: 'students' },
  'Suggestion Box': { lockScreenText: 'New suggestion', right: 'suggestions' },
  Enquiry: { lockScreenText: 'Enquiries to answer today', right: 'enquiries' },
  Access: { lockScreenText: 'Rights of a colleague', right: 'colleagues' },
} as const satisfies Record<string, { lockScreenText: string; right: Right }>;
type PersonalKind = keyof typeof personalNews;

interface News {
  text: string;
  /**
   * The record that the news is about. In the feed, newer news about the same record replaces this, so that a mistake
   * can be corrected.
   */
  record?: string | number;
  /** Replaces the usual text on a locked phone. With false, phones show no notification. */
  lockScreenText?: string | false;
  files?: readonly Attachment[];
  /** The account that has caused the news, and doesn't get it. */
  author?: number;
}

/** Tells several people of one institute the same news. They also go by mail, unless `lockScreenText` is false. */
export function tellPeople(kind: PersonalKind, accounts: readonly number[], news: News) {
  const recipients = accounts.filter(account => account !== news.author);
  if (recipients.length)
    addNews(kind, personalNews[kind], recipients, news, { isMailed: news.lockScreenText !== false });
}
/** Tells news to the colleagues of a branch who have the right to read it, and to the people whom it concerns. */
export function tellOffice(
  kind: keyof typeof officeNews,
  branch: number,
  news: News,
  concerned: readonly number[] = [],
) {
  const { right, lockScreenText } = officeNews[kind];
  const office = store
    .all<{ id: number; role: Role; access: string | null }>(
      `select id, role, access from account a where branch = ? and active = 1 and ${isStaffSql('a')}`,
      branch,
    )
    .filter(colleague => holds(colleague, right));
  const recipients = new Set([...office.map(({ id }) => id), ...concerned]);
  recipients.delete(news.author ?? 0);
  if (recipients.size) addNews(kind, { lockScreenText }, [...recipients], news, { isMailed: false });
}

/** Tells people in all accounts of their number that its PIN is locked. Their phones show only one notification. */
export function tellOfLockedPin(phone: string) {
  const text =
    'Somebody tried to sign in with your number and a wrong PIN. Your PIN is locked now: a one-time password leads to a new one.';
  for (const [index, { id, organisation }] of accountsOf(phone).entries()) {
    const news = index === 0 ? { text } : { text, lockScreenText: false as const };
    store.transaction(() => tellPeople('Failed Login Attempt', [Number(id)], news), Number(organisation));
  }
}

const branchOf = (account: number) =>
  store.one<{ type: OrgType; branch: number }>(
    `select o.type, b.id branch from account a join branch b on b.id = a.branch join organisation o on o.id = b.organisation
     where a.id = ?`,
    account,
  )!;
/** Makes the home screens of these accounts load again, because what they show has changed. */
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
  { lockScreenText: usualText, stays }: { lockScreenText: string; stays?: boolean },
  accounts: readonly number[],
  { record, text, files, lockScreenText }: News,
  { isMailed }: { isMailed: boolean },
) {
  const { type, branch } = branchOf(accounts[0]!);
  addFeedItem({
    type,
    kind,
    record,
    text,
    files,
    audience: accounts.map(account => ({ account })),
    alert: lockScreenText ?? usualText,
    stays,
    mailedBy: isMailed ? branch : undefined,
  });
}
