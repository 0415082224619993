/** What this account may do here: who manages the courses has the administrators' controls. */
import { holds, type Right } from '../../../contract/rights.ts';
import { account } from '../../frame/session.ts';

/** Whether this account has a right, or one of several. */
export const may = (right: Right | readonly Right[]) =>
  holds({ role: account.role, access: account.accesslist }, right);
export const managesCourses = () => may('mLMS');
