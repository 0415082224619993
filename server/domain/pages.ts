/** Long lists travel ten rows at a time, newest first, from the row that the person sees. */
import { type PageRequest, pageSize } from '../../contract/pages.ts';
import type { Value } from '../store/database.ts';
import { store } from '../store/store.ts';

interface Order {
  /** The table that is listed, with its name in the query: "ledger l". */
  table: string;
  /** The columns that order it, the id last: "l.day, l.id". */
  orderBy: string;
}

/** `select` ends in its conditions. The anchor keeps its place also when it has left the list. */
export function pageOf<Row>(
  select: string,
  values: Record<string, Value>,
  { table: of, orderBy: by }: Order,
  { direction, anchor }: PageRequest,
): Row[] {
  const isNewer = direction === 'newer';
  const columns = by.split(', ');
  const order = columns.map(column => `${column} ${isNewer ? 'asc' : 'desc'}`);
  if (direction === 'first') return store.all<Row>(`${select} order by ${order} limit ${pageSize}`, values);
  const anchorSql = `(select ${by} from ${of} where ${columns.at(-1)} = :anchor)`;
  const rows = store.all<Row>(
    `${select} and (${by}) ${isNewer ? '>' : '<'} ${anchorSql} order by ${order} limit ${pageSize}`,
    { ...values, anchor: Number(anchor) || 0 },
  );
  return isNewer ? rows.reverse() : rows;
}
