/** The branches of an institute, and where each is found. */
import { roles } from '../../contract/records.ts';
import type { BranchAddress } from '../../contract/services/branches.ts';
import { store } from '../store/store.ts';
import type { Caller } from './accounts.ts';
import { now } from './clock.ts';
import { addBranchPage } from './community.ts';

interface Branch {
  id: number;
}
export const isBranchNameTaken = (organisation: number, name: string, except = 0) =>
  !!store.one(
    'select 1 from branch where organisation = ? and lower(name) = lower(?) and id <> ?',
    organisation,
    name,
    except,
  );
export const branchesOf = ({ organisation }: Caller) =>
  store.all<{ id: string; name: string; active: number }>(
    `select id, name, active from branch where organisation = ? order by id`,
    organisation,
  );
export function insertBranch(organisation: number, name: string, head = 0) {
  const insert = () => store.add('branch', { organisation, name, head });
  let id = insert();
  if (id === organisation) {
    // Calls tell whom something is for by an id alone: that of a branch or that of its institute.
    id = insert();
    store.run('delete from branch where id = ?', organisation);
  }
  addBranchPage(id);
  return id;
}
/**
 * The administrators of the caller's branch run a branch that is added there too: nobody else could open it. Answers
 * their accounts. The new branch still has to buy SMS.
 */
export function addAdministrators({ branch }: Caller, { id: added }: Branch) {
  store.change('branch', added, { sms_left: 0 });
  const isAdministratorSql = `branch = ? and role = '${roles.administrator}' and active = 1`;
  const administrators = store.all<{ id: number }>(`select id from account where ${isAdministratorSql}`, branch);
  store.run(
    `insert into account(person, branch, role, since) select person, ?, role, ? from account where ${isAdministratorSql}`,
    added,
    now(),
    branch,
  );
  return administrators.map(({ id }) => id);
}
/** The branch's page in the community gets the new name too, unless the office has given it another one. */
export function renameBranch({ id }: Branch, name: string) {
  store.run(
    'update community_page set name = ? where branch = ? and main = 1 and name = (select name from branch where id = ?)',
    name,
    id,
    id,
  );
  store.change('branch', id, { name });
}
export const switchBranch = ({ id }: Branch, isActive: boolean) =>
  store.change('branch', id, { active: Number(isActive) });

const addressColumns = ['code', 'mail', 'phone', 'address', 'postcode', 'city', 'state', 'country'];
/** All branches that are switched on and the own one, or one of them. Nothing is written down of a new one yet. */
export const addressesOf = ({ organisation, branch: own }: Caller, branch?: number) =>
  store.all<BranchAddress>(
    `select b.id, b.name, ${addressColumns.map(name => `coalesce(d.${name}, '') ${name}`).join()}
       from branch b left join branch_details d on d.branch = b.id
       where b.organisation = ? and (b.active = 1 or b.id = ?) and b.id = coalesce(?, b.id) order by b.id`,
    organisation,
    own,
    branch ?? null,
  );
export type Address = Omit<BranchAddress, 'id' | 'name'>;
export const changeAddress = (
  { id }: Branch,
  { code, mail, phone, address, postcode, city, state, country }: Address,
) => store.upsert('branch_details', { branch: id }, { code, mail, phone, address, postcode, city, state, country });
