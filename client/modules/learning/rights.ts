/** What this account may do on the learning page. */
import type { OrgType } from '../../../contract/records.ts';
import { holds, type Right } from '../../../contract/rights.ts';
import { account } from '../../frame/session.ts';
import { store } from '../../kit/draw.ts';

/** Whether this account has a right, or one of several. */
export const may = (right: Right | readonly Right[]) => holds(account, right);

/** A tab or counter that only people with the right get. */
export interface RestrictedItem {
  name: string;
  label: string;
  right: Right | readonly Right[];
  /** Set if only schools, or only coaching institutes, have this tab or counter. */
  only?: OrgType;
}
export const isOffered = ({ right, only }: RestrictedItem) => (!only || only === account.type) && may(right);

const state = store({ manages: may('learn') });
/** Whether the person may edit all subjects. Other staff edit only the subjects that they are authors of. */
export const managesCourses = () => state.manages;
/** Called with the server's answer: an administrator can give or take the right while this account is open. */
export const setManagesCourses = (manages: boolean) => {
  state.manages = manages;
};
