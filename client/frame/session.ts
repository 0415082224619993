/** Whose page this is: the open account and its person, as the shell stored them before it loaded the page. */
import { type Account, contextOf } from '../../contract/records.ts';
import { type Token, tokensOf } from '../../contract/rights.ts';
import { readOpenAccount, readPeople } from '../device/accounts.ts';
import { kept } from '../device/kept.ts';

export const account = readOpenAccount() ?? ({} as Account);

const same = (a: string | null, b: string | undefined) => (a ?? '').toLowerCase() === (b ?? '').toLowerCase();
export const person = readPeople().find(
  ({ phone, firstName, lastName }) =>
    phone === kept.get('autouser') && same(firstName, kept.get('afname')) && same(lastName, kept.get('alname')),
);

export const name = [account.firstName, account.lastName].filter(Boolean).join(' ');
export const isStudent = account.role === 'S';
export const isAdmin = account.role === 'A';
export const isSchool = account.type === 'S';
/** Whether the access string has a token; an administrator needs none. */
export const mayUse = (token: Token) => isAdmin || tokensOf(account.access).includes(token);

const supplied: Record<string, () => string | null> = {};
/** What a page adds to the context of its calls. */
export const supply = (values: typeof supplied) => Object.assign(supplied, values);
/** What the methods' `$` parameters stand for. */
export const context = (): Record<string, string | null> => ({
  ...contextOf(account),
  userid: person?.id ?? null,
  xuserid: person?.key ?? null,
  phone: account.phone ?? null,
  name,
  ...Object.fromEntries(Object.entries(supplied).map(([key, value]) => [key, value()])),
});
