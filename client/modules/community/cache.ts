/** What the device keeps of the community for each account: pages, the newest posts, loves, and when news were seen. */
import type { PageRow, PostRow, PromotionRow } from '../../../contract/services/community.ts';
import { kept } from '../../device/kept.ts';
import { account } from '../../frame/session.ts';
import { replaceRows, rows, sql } from '../../kit/cache.ts';
import { clockText } from '../../kit/dates.ts';

const uid = account.member;
const own = { sql: 'uid = ?', values: [uid] };

/** Tables and columns, with the fields of the records that fill them. */
const pageColumns = {
  gid: 'id',
  gdid: 'key',
  gname: 'name',
  byid: 'authorId',
  byname: 'author',
  desc: 'text',
  dt: 'time',
  app: 'kind',
  appid: 'audience',
  act: 'state',
  oid: 'owner',
  otype: 'ownerType',
} satisfies Record<string, keyof PageRow>;
const postColumns = {
  pid: 'id',
  pdid: 'key',
  byid: 'authorId',
  bydid: 'authorKey',
  byname: 'author',
  gname: 'page',
  gid: 'pageId',
  gdid: 'pageKey',
  desc: 'text',
  dt: 'time',
  att: 'files',
  shrflg: 'shared',
} satisfies Record<string, keyof PostRow>;

/** Works for every account of the device: the shell keeps one database. */
export const createTables = () =>
  sql(
    [
      'liked_post(id integer primary key autoincrement, pid char(30), uid char(30))',
      `Groups(id integer primary key autoincrement, uid char(30), gid char(30), gdid char(30), gname char(100),
        byid char(30), byname char(100), "desc" char(500), dt char(50), app char(1), appid char(30), act char(1),
        oid char(30), otype char(1))`,
      `Post(id integer primary key autoincrement, uid char(30), pid char(30), pdid char(30), byid char(30),
        bydid char(30), byname char(100), gname char(100), gid char(30), gdid char(30), "desc" char(1000), dt char(50),
        att char(1000), shrflg char(1))`,
      'NotDate(id integer primary key autoincrement, dt char(30), minid char(30), maxid char(30), uid char(30))',
    ].map(table => ({ sql: `CREATE TABLE IF NOT EXISTS ${table}` })),
  );

function replace<Row extends object>(table: string, columns: Record<string, keyof Row>, records: readonly Row[]) {
  const names = Object.keys(columns).map(name => `"${name}"`);
  const values = (record: Row) => [
    uid,
    ...Object.values(columns).map(field => (record[field] ?? null) as string | null),
  ];
  return sql(replaceRows(table, ['uid', ...names], records.map(values), own));
}
async function read<Row>(table: string, columns: Record<string, keyof Row & string>) {
  const fields = Object.entries(columns).map(([name, field]) => `"${name}" AS "${field}"`);
  return rows<Row>(`SELECT ${fields} FROM ${table} WHERE uid = ? ORDER BY rowid`, uid);
}

export const savePages = (pages: readonly PageRow[]) => replace('Groups', pageColumns, pages);
export const savedPages = () => read<PageRow>('Groups', pageColumns);
export const savePosts = (posts: readonly PostRow[]) =>
  replace(
    'Post',
    postColumns,
    posts.map(post => ({ ...post, time: post.time.split('.')[0]! })),
  );
export const savedPosts = () => read<PostRow>('Post', postColumns);

const promotions = `promotions ${account.id}`;
/** Not in the database, which answers too late for the first drawing. */
export const savePromotions = async (rows: readonly PromotionRow[]) => kept.write(promotions, rows);
export const savedPromotions = () => kept.read<PromotionRow[]>(promotions) ?? [];

export const saveLove = (post: string) =>
  sql([
    { sql: 'DELETE FROM liked_post WHERE pid = ? AND uid = ?', values: [post, uid] },
    { sql: 'INSERT INTO liked_post(pid, uid) VALUES(?, ?)', values: [post, uid] },
  ]);
export const savedLoves = async () =>
  (await rows<{ pid: string }>('SELECT pid FROM liked_post WHERE uid = ?', uid)).map(row => row.pid);

export const saveSeen = (time: Date) =>
  sql(replaceRows('NotDate', ['dt', 'uid'], [[clockText(time.getTime()), uid]], own));
/** When the notifications were opened last. */
export async function savedSeen() {
  const [row] = await rows<{ dt: string }>('SELECT dt FROM NotDate WHERE uid = ?', uid);
  return new Date((row?.dt ?? '2019-01-01 00:00:00').replace(' ', 'T'));
}
