/** Long lists travel ten rows at a time, newest first, from the row that the person sees. */
import { store } from '../store/store.ts';

const size = 10;

/** `select` ends in its conditions; `id` is the column that grows with time. */
export function pageOf<Row>(
  select: string,
  id: string,
  values: readonly (string | number)[],
  { direction, anchor }: { direction: string; anchor: string },
): Row[] {
  const newer = direction === '1';
  const beside = direction === '0' ? '' : `and ${id} ${newer ? '>' : '<'} ?`;
  const rows = store.all<Row>(
    `${select} ${beside} order by ${id} ${newer ? 'asc' : 'desc'} limit ${size}`,
    ...values,
    ...(beside ? [Number(anchor) || 0] : []),
  );
  return newer ? rows.reverse() : rows;
}
