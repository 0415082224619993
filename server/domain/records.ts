/**
 * What the ids in a call stand for. A record is found for its caller: whoever may not see it gets none, and the call is
 * refused before its handler runs.
 */
import { store } from '../store/store.ts';
import type { Caller } from './accounts.ts';

interface Branch {
  id: number;
  name: string;
}

const finders = {
  notice: ({ branch }: Caller, id: string) =>
    store.one<{ id: number }>('select id from notice where id = ? and branch = ?', id, branch),
  branch: ({ organisation }: Caller, id: string) =>
    store.one<Branch>('select id, name from branch where id = ? and organisation = ?', id, organisation),
};
export type Kinds = { [K in keyof typeof finders]: NonNullable<ReturnType<(typeof finders)[K]>> };
export const findRecord = (kind: string, caller: Caller, id: string): unknown =>
  finders[kind as keyof typeof finders](caller, id);
