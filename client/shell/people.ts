/** The people who have signed in on this device, their accounts, and the phone number that is signed in now. */
import { canAlwaysOpenWorksheets, type Deployment } from '../../contract/deployment.ts';
import { type Account, orgTypes, roles } from '../../contract/records.ts';
import type { SignedIn } from '../../contract/services/login.ts';
import { accounts as accountTable, shellUsers } from '../../contract/tables.ts';
import { keepAccounts, keepPeople, peopleOf, readAccounts, readPeople } from '../device/accounts.ts';
import { fetchDeployment, readDeployment } from '../device/deployment.ts';
import * as keys from '../device/keys.ts';
import { storage } from '../device/storage.ts';
import { store } from '../kit/draw.ts';
import { databaseState } from './database.ts';
import { saveRows } from './tables.ts';
import { followAccounts } from './topics.ts';

/** Used until the server has told how it is deployed. */
const emptyDeployment: Deployment = { edition: '', help: { phones: [], mail: '', place: '' }, store: '', trial: null };
export const deployment = store(readDeployment() ?? emptyDeployment);
export async function updateDeployment() {
  const { edition } = deployment;
  Object.assign(deployment, await fetchDeployment(window.OVConfig.account));
  // Another edition has another look, for which the page has to load again. Before sign-in that loses no typed text.
  if (edition !== deployment.edition && !people.signedInNumber) location.reload();
}

export const people = store({
  persons: readPeople(),
  accounts: readAccounts(),
  /** The signed-in number. */
  signedInNumber: storage.readText(keys.signedInNumber) ?? '',
});

/** Whether somebody else has signed in, or nobody is signed in any more, since this window was loaded. */
export const isOtherPerson = () => (storage.readText(keys.signedInNumber) ?? '') !== people.signedInNumber;
/**
 * Has to be called before this window signs in or takes over accounts by itself. If it returns true, the pages belong to
 * a person who has logged out in another window. The app is then loaded anew. The web edition closes such windows itself,
 * and a second window with the app asks first who goes on.
 */
export function leavePersonBefore() {
  if (!isOtherPerson()) return false;
  if (!WEB && !databaseState.isInOtherWindow) location.reload();
  return true;
}

/** Stores the people and accounts that a sign-in or refresh has brought. Returns false when the reply has no person. */
export function acceptPerson({ people: sentPeople, accounts: sentAccounts, fileServer }: SignedIn): boolean {
  const number = sentPeople?.[0]?.phone;
  if (!sentPeople || !number) return false;
  people.persons = [...people.persons.filter(({ phone }) => phone !== number), ...sentPeople];
  keepPeople(people.persons);
  // The database's tables are only for separately installed pages. They list only who is signed in.
  saveRows(shellUsers, sentPeople);
  // Without a list the known accounts stay. An empty list means that no account is left.
  if (sentAccounts) {
    const accounts = sentAccounts.map(account => ({
      ...account,
      fileServer: account.fileServer ?? fileServer ?? null,
    }));
    people.accounts = [...people.accounts.filter(({ phone }) => phone !== number), ...accounts];
    keepAccounts(people.accounts);
    saveRows(accountTable, accounts);
    followAccounts(accounts);
  }
  people.signedInNumber = number;
  storage.writeText(keys.signedInNumber, number);
  return true;
}

export const personOf = (account: Account) => peopleOf(account, people.persons)[0];

/** The accounts that the list shows, in the server's order. Some editions of the app show only certain institutes. */
export const listedAccounts = () =>
  people.accounts.filter(
    ({ phone, role, organisation, type }) =>
      phone === people.signedInNumber && role !== roles.hidden && window.validateOrg(organisation, type),
  );

/**
 * Whether the list has the button "WorkSheet". Coaching institutes have no worksheets, but the numbers with which the app
 * is demonstrated always have the button.
 */
export const hasWorksheetButton = () =>
  listedAccounts().some(({ type }) => type === orgTypes.school) ||
  canAlwaysOpenWorksheets(deployment.trial, people.signedInNumber);
