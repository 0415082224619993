/** The kit's settings that differ between pages. Each page sets them once, before anything is drawn. */
import { tell } from '../frame/shell.ts';

export interface KitSettings {
  /** The id of the page's frame: answers of the local database come back to it. */
  frame: string;
  /** The page's item in the bottom menu, such as "Chat". */
  menuItem: string;
  /** The page's own messages by their codes, beside the messages that all pages have. */
  textsByCode: Record<number, string>;
  /** Where the message about a wrong value appears: at the field, in the toast, or both. */
  errorsAt: 'field' | 'toast' | 'both';
  /** Whether web addresses of files, as "example.org/plan.pdf", become links in texts. */
  linksFiles: boolean;
  /** How a month is written: "Mmm yyyy" stands for "Apr 2018". */
  monthFormat: string;
  /** Where the back key leads from the first screen. Most pages leave it at the list of accounts. */
  leavePage(): unknown;
}
export const settings: KitSettings = {
  frame: '',
  menuItem: '',
  textsByCode: {},
  errorsAt: 'field',
  linksFiles: true,
  monthFormat: 'Mmm yyyy',
  leavePage: () => tell('routeSwitch'),
};
