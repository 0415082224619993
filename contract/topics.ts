/** Push topics: the device asks for those of its accounts, and the server lets it have no others. */
import { type Account, type OrgType, roles } from './records.ts';

type TopicAccount = Pick<Account, 'type' | 'role' | 'organisation' | 'branch' | 'section' | 'class' | 'member'>;

/** The words that a push message can bring: each for one module, but "places" for all of them. */
export type PushWord = 'summary' | 'share' | 'chat' | 'places';

/** News for a phone whose app is closed. A locked phone shows whose they are and of what kind, and nothing of their text. */
export interface Alert {
  account: string;
  word: Exclude<PushWord, 'places'>;
  title: string;
  text: string;
  time: number;
  /** What the news are about. Then only newer news about the same take their place, and not all of this kind. */
  about?: string;
}
/** Where the app opens when news are tapped. */
export type AlertPlace = Pick<Alert, 'account' | 'word'>;
/** Newer news take the place of those with the same tag, on the phone and on their way to it. */
export const tagOf = ({ account, word, about }: AlertPlace & Pick<Alert, 'about'>) =>
  [account, word, ...(about ? [about] : [])].join('-');

/** Topics that one device may hold. */
const mostTopics = 50;

export function topicsOf(account: TopicAccount, prefix: string): string[] {
  const { type, role, organisation, branch, section, member } = account;
  // Without a member id the institute's modules don't know this account.
  if (member === '-1') return [];
  const own =
    role === roles.student
      ? [
          'stu',
          `O${organisation}S`,
          `B${branch}S`,
          ...(account.class ? [`C${account.class}S`] : []),
          ...(section ? [`S${section}S`] : []),
        ]
      : [role === roles.administrator ? 'admin' : 'emp', `O${organisation}E`, `B${branch}E`];
  return [...own, 'ovall', `O${organisation}A`, `B${branch}A`, `D${member}`].map(topic => prefix + type + topic);
}

/** People of one institute: of all its branches or of one, the students of a class or section, or single accounts. */
export type Group =
  | { organisation: number; who: 'everybody' | 'staff' | 'students' }
  | { branch: number; who: 'everybody' | 'staff' | 'students' }
  | { class: number }
  | { section: number }
  | { account: number };

/** The one topic that exactly these people hold. */
export function topicOf(type: OrgType, group: Group): string {
  if ('account' in group) return `${type}D${group.account}`;
  if ('section' in group) return `${type}S${group.section}S`;
  if ('class' in group) return `${type}C${group.class}S`;
  const place = 'branch' in group ? `B${group.branch}` : `O${group.organisation}`;
  return type + place + { everybody: 'A', staff: 'E', students: 'S' }[group.who];
}

/** The topic of everybody comes first, so that it is never among those over the limit. */
export const topicsOfAll = (accounts: readonly TopicAccount[], prefix: string) =>
  [...new Set([`${prefix}ovall`, ...accounts.flatMap(account => topicsOf(account, prefix))])].slice(0, mostTopics);
