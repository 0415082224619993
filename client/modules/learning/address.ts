/** This page's address says for whom it is open: pages that are installed on their own read it from there. */
import { addressOf } from '../../../contract/records.ts';
import { account, name } from '../../frame/session.ts';

/** The account's id stays in it: the server tells late calls of another account by that. */
export const putAccountInAddress = () =>
  history.replaceState(null, '', `${addressOf(account, name)}&account=${account.id}`);
