/** Push topics: the device asks for those of its accounts, and the server lets it have no others. */
import type { AccountFields } from './records.ts';

type TopicAccount = Pick<AccountFields, 'otype' | 'role' | 'oid' | 'bid' | 'sid' | 'cid' | 'ovid'>;

/** The words that a push message can bring, each for one module. */
export type PushWord = 'summary' | 'share' | 'chat';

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

/** The topic of everybody comes first, so that it is never among those over the limit. */
export const topicsOfAll = (accounts: readonly TopicAccount[], prefix: string) =>
  [...new Set([`${prefix}ovall`, ...accounts.flatMap(account => topicsOf(account, prefix))])].slice(0, limit);
