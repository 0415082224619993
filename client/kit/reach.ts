/**
 * Questions about records that are for one branch or for the whole institute, such as holidays. Every branch can change
 * those of the institute, so people read what their change means for the others.
 */
import { showConfirm } from './layers.ts';

/** The question before something that everybody notices who has the record. */
export const sureFor = (reach: 'branch' | 'institute') =>
  reach === 'institute' ? 'It is for all branches. Are you sure ?' : 'Are you sure ?';

/** Asks before a save that takes a record of the institute away from the other branches. False if it must not be saved. */
export async function mayTakeFromOthers(name: string, before: string, after: string) {
  if (before !== 'institute' || after === 'institute') return true;
  return showConfirm('Only this branch will have it from now on. Are you sure ?', { about: name });
}
