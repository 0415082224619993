/** What this account may do here: who manages the courses has the administrators' controls. */
import { holds, type Right } from '../../../contract/rights.ts';
import { account } from '../../frame/session.ts';
import { store } from '../../kit/draw.ts';

/** The account as the shell knows it; the server's own word about it comes with the questions. */
export const rights = store({ role: account.role, access: account.accesslist });

/** Whether this account has a right, or one of several. */
export const may = (right: Right | readonly Right[]) => holds(rights, right);
export const managesCourses = () => may('mLMS');
