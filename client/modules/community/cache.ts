/** The pages, posts, promotions and loves that the device keeps for each account. */
import { recordFromWire, recordToWire } from '../../../contract/replies.ts';
import { type PageRow, type PostRow, type PromotionRow, pageKind } from '../../../contract/services/community.ts';
import { loves, pages, posts, seenNews, type Table } from '../../../contract/tables.ts';
import type { Value } from '../../device/database.ts';
import { storage } from '../../device/storage.ts';
import { account } from '../../frame/session.ts';
import { prepareTables, replaceRows, rows, sql } from '../../kit/cache.ts';
import { clockText } from '../../kit/dates.ts';

/** The account's id, as calls and these tables use it. It is the same as `account.id`. */
const member = account.member;
/** The SQL condition for this account's rows of a table. */
const ofThisAccount = ({ columns }: Table<'account'>) => ({ sql: `${columns.account} = ?`, values: [member] });

/** All accounts on the device share these tables. */
export const createTables = () => prepareTables([loves, pages, posts, seenNews]);

/** Replaces all rows that this account has in a table. The records have a field for each column except `account`. */
function replace<Field extends string>(
  table: Table<Field | 'account'>,
  records: readonly { readonly [Name in Field]?: Value }[],
) {
  const fields = Object.keys(table.columns).filter(name => name !== 'account') as Field[];
  const values = records.map(record => [member, ...fields.map(field => record[field] ?? null)]);
  const columns = [table.columns.account, ...fields.map(field => table.columns[field])];
  return sql(replaceRows(table.name, columns, values, ofThisAccount(table)));
}
/** Reads this account's rows of a table, in the order in which they were stored. */
const read = <Row>(table: Table<'account'>) =>
  rows<Row>(`SELECT ${table.selectList} FROM ${table.name} WHERE ${table.columns.account} = ? ORDER BY rowid`, member);

/*
 * Earlier versions of the app and other pages read the tables too. So the tables store the same letters that calls
 * send, such as "A" for an active page. `contract/service.ts` explains the signs.
 */
const pageFields = { active: 'active:A/B', kind: `kind:${pageKind}` };
const postFields = { shared: 'shared:yes' };
const promotionFields = { published: 'published:yes' };

export const savePages = (list: readonly PageRow[]) =>
  replace(
    pages,
    list.map(page => recordToWire(page, pageFields)),
  );
export const savedPages = async () => (await read<object>(pages)).map(row => recordFromWire<PageRow>(row, pageFields));
/** Other pages expect the times of posts without the fraction of a second that the server sends. */
export const savePosts = (list: readonly PostRow[]) =>
  replace(
    posts,
    list.map(post => recordToWire({ ...post, time: post.time.split('.')[0]! }, postFields)),
  );
export const savedPosts = async () => (await read<object>(posts)).map(row => recordFromWire<PostRow>(row, postFields));

const promotionsKey = `promotions ${account.id}`;
/**
 * Promotions are kept in `localStorage`: the database answers too late for the first drawing. The function is `async`,
 * so that a caller who doesn't wait for it goes on even if the device is full.
 */
export const savePromotions = async (promotions: readonly PromotionRow[]) =>
  storage.write(
    promotionsKey,
    promotions.map(promotion => recordToWire(promotion, promotionFields)),
  );
export const savedPromotions = () =>
  (storage.read<object[]>(promotionsKey) ?? []).map(row => recordFromWire<PromotionRow>(row, promotionFields));

export function saveLove(postId: string) {
  const { name, columns } = loves;
  const thisLove = { sql: `${columns.post} = ? AND ${columns.account} = ?`, values: [postId, member] };
  return sql(replaceRows(name, [columns.post, columns.account], [[postId, member]], thisLove));
}
/** The ids of the posts that this account loves. */
export const savedLoves = async () => (await read<{ post: string }>(loves)).map(({ post }) => post);

export const newsSeenKey = `news seen ${account.id}`;
/** The web edition keeps the time in `localStorage`, because its database is empty after each reload. */
export async function saveNewsSeenAt(time: Date) {
  const text = clockText(time.getTime());
  if (WEB) storage.writeText(newsSeenKey, text);
  else await replace(seenNews, [{ time: text }]);
}
/** When this person last opened the notifications. Before the first time, a day in 2019 makes all of them new. */
export async function savedNewsSeenAt() {
  const text = WEB ? storage.readText(newsSeenKey) : (await read<{ time: string }>(seenNews))[0]?.time;
  return new Date((text ?? '2019-01-01 00:00:00').replace(' ', 'T'));
}
