/** What an institute's file settles for screens of the app, as the server read it when it was applied. */
import { type Rules, usualRules } from '../institute-file.ts';
import { store } from '../store/store.ts';

/**
 * The usual rules hold where the file says nothing, and where an earlier version applied it, which knew fewer rules.
 */
export const readRules = (text = '{}'): Rules => ({ ...usualRules, ...JSON.parse(text) });
export const rulesOf = (organisation: number) =>
  readRules(store.one<{ rules: string }>('select rules from organisation where id = ?', organisation)?.rules);
