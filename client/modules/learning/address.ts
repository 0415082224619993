/** Writes the open account into the page's address, where separately installed pages read it. */
import { learningAddress } from '../../../contract/records.ts';
import { account, ownName } from '../../frame/session.ts';

/**
 * The address also has the account's id. With it the server recognises late calls of an account that was open before.
 */
export const putAccountInAddress = () =>
  history.replaceState(null, '', `${learningAddress(account, ownName)}&account=${account.id}`);
