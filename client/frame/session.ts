/** Whose page this is: the open account and its person, as the shell stored them before it loaded the page. */
import type { Account, Person } from '../../contract/records.ts';
import { type Token, tokensOf } from '../../contract/rights.ts';
import { kept } from '../device/kept.ts';

export const account = kept.read<Account>('aobj') ?? ({} as Account);

const same = (a: string | null, b: string | undefined) => (a ?? '').toLowerCase() === (b ?? '').toLowerCase();
export const person = (kept.read<{ users: Person[] }>('user')?.users ?? []).find(
  ({ phone1, fname, lname }) =>
    phone1 === kept.get('autouser') && same(fname, kept.get('afname')) && same(lname, kept.get('alname')),
);

export const name = [account.fname, account.lname].filter(Boolean).join(' ');
export const isStudent = account.role === 'S';
export const isAdmin = account.role === 'A';
export const isSchool = account.otype === 'S';
/** Whether the access string has a token; an administrator needs none. */
export const mayUse = (token: Token) => isAdmin || tokensOf(account.accesslist).includes(token);

const supplied: Record<string, () => string | null> = {};
/** What a page adds to the context of its calls. */
export const supply = (values: typeof supplied) => Object.assign(supplied, values);
/** What the methods' `$` parameters stand for. */
export const context = (): Record<string, string | null> => ({
  ...(account as unknown as Record<string, string | null>),
  userid: person?.userid ?? null,
  xuserid: person?.xuserid ?? null,
  phone: account.phone1 ?? null,
  name,
  ...Object.fromEntries(Object.entries(supplied).map(([key, value]) => [key, value()])),
});
