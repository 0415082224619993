/** Settings for the app's screens from an institute's file, as they were stored when the file was last applied. */
import { type Rules, usualRules } from '../institute-file.ts';
import { store } from '../store/store.ts';

/** Reads the stored JSON. A text of an earlier version can lack newer rules, which then get their usual values. */
export const readRules = (text = '{}'): Rules => ({ ...usualRules, ...JSON.parse(text) });
export const rulesOf = (organisation: number) =>
  readRules(store.one<{ rules: string }>('select rules from organisation where id = ?', organisation)?.rules);
