/** The topics of push messages. The server lets a device subscribe only to the topics of its own accounts. */
import { type Account, type OrgType, roles } from './records.ts';

type TopicAccount = Pick<Account, 'type' | 'role' | 'organisation' | 'branch' | 'section' | 'class' | 'member'>;

/** A push message is one word, which makes a module look for news. "places" says that somebody has moved. */
export type PushWord = 'summary' | 'share' | 'chat' | 'places';

/**
 * A notification on a phone whose app is closed. Strangers can read it on a locked phone. So it names the student or
 * the institute and the kind of news, but doesn't contain the news itself.
 */
export interface Alert {
  account: string;
  word: Exclude<PushWord, 'places'>;
  title: string;
  text: string;
  time: number;
  /**
   * The record that the notification is about: only a newer notification about this record replaces it. A notification
   * without `about` is replaced by the next one for the same account and word.
   */
  about?: string;
}
/**
 * What a tap on a notification opens: the account, the module that the word belongs to, and there the record. For chat
 * messages the record is their group.
 */
export type AlertTarget = Pick<Alert, 'account' | 'word' | 'about'>;
/** A newer notification replaces the one with the same tag, even if that has not reached the phone yet. */
export const tagOf = ({ account, word, about }: AlertTarget) =>
  about ? `${account}-${word}-${about}` : `${account}-${word}`;

/** The number of topics that one device may subscribe to. */
const mostTopics = 50;

/**
 * The topics of one account. Each begins with the `prefix` from the page's settings, which is "ts" on test servers and
 * otherwise empty. Then comes the type of the institute, "S" for a school and "C" for a coaching institute:
 *
 *   SB12S  SB12E  SB12A           the students, the staff and everybody of the branch with the id 12
 *   SO3S   SO3E   SO3A            the same for the institute 3
 *   SC7S   SS34S                  the students of the class 7, and of the section 34
 *   SD56                          the account 56 alone
 *   Sstu   Semp   Sadmin  Sovall  the students, staff, administrators and everybody of all schools
 */
export function topicsOf(account: TopicAccount, prefix: string): string[] {
  const { type, role, organisation, branch, section, member } = account;
  // "-1" says that the institute's modules don't know this account, so they have no news for it.
  if (member === '-1') return [];
  const topicsOfRole =
    role === roles.student
      ? [
          'stu',
          `O${organisation}S`,
          `B${branch}S`,
          ...(account.class ? [`C${account.class}S`] : []),
          ...(section ? [`S${section}S`] : []),
        ]
      : [role === roles.administrator ? 'admin' : 'emp', `O${organisation}E`, `B${branch}E`];
  return [...topicsOfRole, 'ovall', `O${organisation}A`, `B${branch}A`, `D${member}`].map(
    topic => prefix + type + topic,
  );
}

/** Some people of an institute: those of all branches or of one, the students of a class or section, or one account. */
export type Audience =
  | { organisation: number; who: 'everybody' | 'staff' | 'students' }
  | { branch: number; who: 'everybody' | 'staff' | 'students' }
  | { class: number }
  | { section: number }
  | { account: number };

/** The topic to which exactly these people are subscribed, without the prefix that their pages may put before it. */
export function topicOf(type: OrgType, audience: Audience): string {
  if ('account' in audience) return `${type}D${audience.account}`;
  if ('section' in audience) return `${type}S${audience.section}S`;
  if ('class' in audience) return `${type}C${audience.class}S`;
  const branchOrInstitute = 'branch' in audience ? `B${audience.branch}` : `O${audience.organisation}`;
  return type + branchOrInstitute + { everybody: 'A', staff: 'E', students: 'S' }[audience.who];
}

/**
 * The topics of several accounts. The first one is for everybody in schools and coaching institutes, so it has no letter
 * for the type. It comes first so that the limit never cuts it off.
 */
export const topicsOfAll = (accounts: readonly TopicAccount[], prefix: string) =>
  [...new Set([`${prefix}ovall`, ...accounts.flatMap(account => topicsOf(account, prefix))])].slice(0, mostTopics);
