/** The branches of an institute and their addresses. */
import { roles } from '../../contract/records.ts';
import type { BranchAddress } from '../../contract/services/branches.ts';
import { store } from '../store/store.ts';
import type { Caller } from './accounts.ts';
import { now } from './clock.ts';
import { addBranchPage } from './community.ts';

interface Branch {
  id: number;
}
export const isBranchNameTaken = (organisation: number, name: string, exceptId = 0) =>
  !!store.one(
    'select 1 from branch where organisation = ? and lower(name) = lower(?) and id <> ?',
    organisation,
    name,
    exceptId,
  );
export const branchesOf = ({ organisation }: Caller) =>
  store.all<{ id: number; name: string; active: number }>(
    `select id, name, active from branch where organisation = ? order by id`,
    organisation,
  );
export function insertBranch(organisation: number, name: string, isHead = false) {
  const insert = () => store.add('branch', { organisation, name, head: Number(isHead) });
  let id = insert();
  // Some calls carry one id that names either a branch or its institute, so the two must differ.
  if (id === organisation) {
    const unusableId = id;
    id = insert();
    // If this row were deleted first, SQLite would give its id to the next one.
    store.run('delete from branch where id = ?', unusableId);
  }
  addBranchPage(id);
  return id;
}
/** Takes away the SMS that a new branch has by default, because nobody has paid for them. */
export const startWithoutSms = ({ id }: Branch) => store.change('branch', id, { sms_left: 0 });
/**
 * Makes the administrators of the caller's branch administrators of a new branch too, since nobody else could open it.
 * Returns the ids of their accounts in the caller's branch, whose phones have to learn of the new branch.
 */
export function addAdministrators({ branch }: Caller, { id: newBranch }: Branch) {
  const isAdministratorSql = `branch = ? and role = '${roles.administrator}' and active = 1`;
  const administrators = store.all<{ id: number }>(`select id from account where ${isAdministratorSql}`, branch);
  store.run(
    `insert into account(person, branch, role, since)
     select person, ?, role, ? from account where ${isAdministratorSql}`,
    newBranch,
    now(),
    branch,
  );
  return administrators.map(({ id }) => id);
}
/** Renames a branch, and its page in the community unless the office has given that page a name of its own. */
export function renameBranch({ id }: Branch, name: string) {
  store.run(
    `update community_page set name = ?
     where branch = ? and main = 1 and name = (select name from branch where id = ?)`,
    name,
    id,
    id,
  );
  store.change('branch', id, { name });
}
export const setBranchActive = ({ id }: Branch, isActive: boolean) =>
  store.change('branch', id, { active: Number(isActive) });

const addressColumns = ['code', 'mail', 'phone', 'address', 'postcode', 'city', 'state', 'country'];
const addressSql = `select b.id, b.name, ${addressColumns.map(name => `coalesce(d.${name}, '') ${name}`).join()}
  from branch b left join branch_details d on d.branch = b.id`;
/** The address of a branch, also if it is switched off. Until somebody has entered it, its texts are empty. */
export const addressOf = ({ id }: Branch) => store.one<BranchAddress>(`${addressSql} where b.id = ?`, id)!;
/** The addresses of the caller's branch and of all active ones, or only that of `onlyBranch`. */
export const addressesOf = ({ organisation, branch: ownBranch }: Caller, onlyBranch?: number) =>
  store.all<BranchAddress>(
    `${addressSql}
       where b.organisation = ? and (b.active = 1 or b.id = ?) and b.id = coalesce(?, b.id) order by b.id`,
    organisation,
    ownBranch,
    onlyBranch ?? null,
  );
export type Address = Omit<BranchAddress, 'id' | 'name'>;
export const changeAddress = (
  { id }: Branch,
  { code, mail, phone, address, postcode, city, state, country }: Address,
) => store.upsert('branch_details', { branch: id }, { code, mail, phone, address, postcode, city, state, country });
