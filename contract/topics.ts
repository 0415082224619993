/** Push topics: the device asks for those of its accounts, and the server lets it have no others. */
import type { AccountFields, OrgType } from './records.ts';

type TopicAccount = Pick<AccountFields, 'otype' | 'role' | 'oid' | 'bid' | 'sid' | 'cid' | 'ovid'>;

/** The words that a push message can bring: each for one module, but "places" for all of them. */
export type PushWord = 'summary' | 'share' | 'chat' | 'places';

const limit = 50;

export function topicsOf({ otype, role, oid, bid, sid, cid, ovid }: TopicAccount, prefix: string): string[] {
  // Without a member id the institute's modules don't know this account.
  if (ovid === '-1') return [];
  const own =
    role === 'S'
      ? ['stu', `O${oid}S`, `B${bid}S`, ...(cid ? [`C${cid}S`] : []), ...(sid ? [`S${sid}S`] : [])]
      : [role === 'A' ? 'admin' : 'emp', `O${oid}E`, `B${bid}E`];
  return [...own, 'ovall', `O${oid}A`, `B${bid}A`, `D${ovid}`].map(topic => prefix + otype + topic);
}

/** People of one institute: of all its branches or of one, the students of a class or section, or single accounts. */
export type Group =
  | { organisation: number; who: 'everybody' | 'staff' | 'students' }
  | { branch: number; who: 'everybody' | 'staff' | 'students' }
  | { class: number }
  | { section: number }
  | { account: number };

/** The one topic that exactly these people hold. */
export function topicOf(otype: OrgType, group: Group): string {
  if ('account' in group) return `${otype}D${group.account}`;
  if ('section' in group) return `${otype}S${group.section}S`;
  if ('class' in group) return `${otype}C${group.class}S`;
  const place = 'branch' in group ? `B${group.branch}` : `O${group.organisation}`;
  return otype + place + { everybody: 'A', staff: 'E', students: 'S' }[group.who];
}

/** The topic of everybody comes first, so that it is never among those over the limit. */
export const topicsOfAll = (accounts: readonly TopicAccount[], prefix: string) =>
  [...new Set([`${prefix}ovall`, ...accounts.flatMap(account => topicsOf(account, prefix))])].slice(0, limit);
