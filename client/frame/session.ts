/** Whose page this is: the account that is open around it, and its person. */
import { type Account, contextOf, orgTypes, roles } from '../../contract/records.ts';
import { type OfficeRight, tokenOf, tokensOf } from '../../contract/rights.ts';
import { peopleOf, readAccounts, readOpenAccount, readPeople } from '../device/accounts.ts';
import { shell } from './shell.ts';

/** What the device has stored may be the account of another window by now. */
export const account = shell.openAccount ?? readOpenAccount() ?? ({} as Account);

export const [person] = peopleOf(account, readPeople());

export const name = [account.firstName, account.lastName].filter(Boolean).join(' ');
export const isStudent = account.role === roles.student;
export const isSchool = account.type === orgTypes.school;
/**
 * Whose page a family has open, which may have several children: "Meera Das, 7 B". In a coaching institute the name alone:
 * there a student can be in several courses, and what is open is about all of them. The class is the newest that the
 * device has heard of: on the first morning of a year a page that stayed open names the next one.
 */
export function nameAndClass() {
  const { className, sectionName } = readAccounts().find(({ id }) => id === account.id) ?? account;
  return [name, isSchool && [className, sectionName].filter(Boolean).join(' ')].filter(Boolean).join(', ');
}
/** Where somebody works who does so in several branches: the pages of all of them look alike. "North, Hill School". */
export const branchOfSeveral = () =>
  !isStudent && readAccounts().filter(({ role }) => role !== roles.student).length > 1
    ? [...new Set([account.branchName, account.organisationName])].filter(Boolean).join(', ')
    : undefined;
export const isAdmin = account.role === roles.administrator;
/** Whether the access text has a right; an administrator needs none. */
export const mayUse = (right: OfficeRight) => isAdmin || tokensOf(account.access).includes(tokenOf(right));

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
