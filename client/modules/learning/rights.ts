/** What this account may do on the learning page. */
import type { OrgType } from '../../../contract/records.ts';
import { holds, type Right } from '../../../contract/rights.ts';
import { account } from '../../frame/session.ts';
import { store } from '../../kit/draw.ts';

/** Whether this account has a right, or one of several. */
export const may = (right: Right | readonly Right[]) => holds({ role: account.role, access: account.access }, right);

/** Something that a screen offers to those who have the right. */
export interface Entry {
  name: string;
  label: string;
  right: Right | readonly Right[];
  /** In this kind of institute alone. */
  only?: OrgType;
}
export const isOffered = ({ right, only }: Entry) => (!only || only === account.type) && may(right);

const state = store({ manages: may('learn') });
/** Whoever manages the courses works on all subjects; others of the staff on those that they are authors of. */
export const managesCourses = () => state.manages;
/** Called with what the server says: an administrator can give or take the right while this account is open. */
export const setManagesCourses = (manages: boolean) => {
  state.manages = manages;
};
