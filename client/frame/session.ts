/** The account that this page was opened for, its person, and what they may do. */
import { type Account, contextOf, orgTypes, roles } from '../../contract/records.ts';
import { type OfficeRight, tokenOf, tokensOf } from '../../contract/rights.ts';
import { peopleOf, readAccounts, readOpenAccount, readPeople } from '../device/accounts.ts';
import { shell } from './shell.ts';

/**
 * The shell knows the account of its window. The stored one can belong to another window, so only pages without a shell
 * use it, such as the portal. The account is empty if nobody has signed in on this device.
 */
export const account = shell.openAccount ?? readOpenAccount() ?? ({} as Account);

/** The person of the account. Undefined when this device doesn't know them. */
export const [person] = peopleOf(account, readPeople());

export const ownName = [account.firstName, account.lastName].filter(Boolean).join(' ');
export const isStudent = account.role === roles.student;
export const isSchool = account.type === orgTypes.school;
/** The account with the class that the shell has heard of last: this page may have been open since before a move. */
export const newestAccount = () => readAccounts().find(({ id }) => id === account.id) ?? account;
/**
 * "Meera Das, 7 B": a family with several children sees whose page is open. A coaching institute's student can be in
 * several courses, so the name stands alone.
 */
export function nameAndClass() {
  const { className, sectionName } = newestAccount();
  const classAndSection = isSchool && [className, sectionName].filter(Boolean).join(' ');
  return [ownName, classAndSection].filter(Boolean).join(', ');
}
/**
 * Tells people with several accounts whose page is open, because the pages look alike: "North, Hill School" for staff, and
 * the child's name for a family. Undefined for everybody else.
 */
export function accountIfSeveral() {
  if (readAccounts().length < 2) return undefined;
  if (isStudent) return ownName;
  // A branch can have the name of its institute, which then appears only once.
  return [...new Set([account.branchName, account.organisationName])].filter(Boolean).join(', ');
}
export const isAdmin = account.role === roles.administrator;
/** Whether the person has a right. The account's `access` lists the tokens of its rights; an administrator has all. */
export const mayUse = (right: OfficeRight) => isAdmin || tokensOf(account.access).includes(tokenOf(right));

const addedValues: Record<string, () => string | null> = {};
/** Adds values to the `context` of all calls of this page. Each function is called again for every call. */
export const addToContext = (values: typeof addedValues) => Object.assign(addedValues, values);
/** The values of the parameters that the method tables mark with `$`. */
export const context = (): Record<string, string | null> => ({
  ...contextOf(account),
  userid: person?.id ?? null,
  xuserid: person?.key ?? null,
  phone: account.phone ?? null,
  name: ownName,
  ...Object.fromEntries(Object.entries(addedValues).map(([key, value]) => [key, value()])),
});
