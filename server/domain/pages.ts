/** Reads long lists page by page, newest rows first. */
import { type PageRequest, pageSize } from '../../contract/pages.ts';
import type { Value } from '../store/database.ts';
import { store } from '../store/store.ts';

interface Order {
  /** The listed table with its short name in the query, as "ledger l". */
  table: string;
  /** The columns that the list is ordered by, the id last, as "l.day, l.id". */
  orderBy: string;
}

/**
 * One page of a list. `select` is a query that ends in its "where". The anchor is the row on the screen next to which
 * the page begins. It is looked up in the table and not in the list, because it may not meet the list's conditions any
 * more.
 */
export function pageOf<Row>(
  select: string,
  values: Record<string, Value>,
  { table, orderBy }: Order,
  { direction, anchor }: PageRequest,
): Row[] {
  const isNewer = direction === 'newer';
  const columns = orderBy.split(', ');
  const order = columns.map(column => `${column} ${isNewer ? 'asc' : 'desc'}`).join();
  if (direction === 'first') return store.all<Row>(`${select} order by ${order} limit ${pageSize}`, values);
  // For older rows of the ledger: "(l.day, l.id) < (select l.day, l.id from ledger l where l.id = :anchor)".
  const isBeyondAnchorSql = `(${orderBy}) ${isNewer ? '>' : '<'}
    (select ${orderBy} from ${table} where ${columns.at(-1)} = :anchor)`;
  const rows = store.all<Row>(`${select} and ${isBeyondAnchorSql} order by ${order} limit ${pageSize}`, {
    ...values,
    anchor: Number(anchor) || 0,
  });
  return isNewer ? rows.reverse() : rows;
}
