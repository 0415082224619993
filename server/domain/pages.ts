/** Long lists travel ten rows at a time, newest first, from the row that the person sees. */
import { type PageRequest, pageSize } from '../../contract/pages.ts';
import { store } from '../store/store.ts';

interface Order {
  /** The table that is listed, with its name in the query: "ledger l". */
  of: string;
  /** The columns that order it, the id last: "l.day, l.id". */
  by: string;
}

/** `select` ends in its conditions. The anchor keeps its place also when it has left the list. */
export function pageOf<Row>(
  select: string,
  values: readonly (string | number | null)[],
  { of, by }: Order,
  { direction, anchor }: PageRequest,
): Row[] {
  const newer = direction === '1';
  const columns = by.split(', ');
  const beside =
    direction === '0' ? '' : `and (${by}) ${newer ? '>' : '<'} (select ${by} from ${of} where ${columns.at(-1)} = ?)`;
  const rows = store.all<Row>(
    `${select} ${beside} order by ${columns.map(column => `${column} ${newer ? 'asc' : 'desc'}`)} limit ${pageSize}`,
    ...values,
    ...(beside ? [Number(anchor) || 0] : []),
  );
  return newer ? rows.reverse() : rows;
}
