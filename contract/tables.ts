/**
 * Tables of the device's database, which separately installed pages use too: the columns have those pages' names and
 * types, and ours for them stand beside.
 */
type Words<S extends string> = S extends `${infer W} ${infer Rest}` ? W | Words<Rest> : S;
type Own<W> = W extends `${infer N}=${string}` ? N : W extends `${infer N}:${string}` ? N : never;

export interface Table<C extends string = string> {
  readonly name: string;
  /** What each of our columns is called there. */
  readonly columns: Readonly<Record<C, string>>;
  /** Its columns with their types, by their names there. */
  readonly types: Readonly<Record<string, string>>;
  /** All columns under our names, for a select. */
  readonly all: string;
  readonly create: string;
}
/** A column is `ours=theirs:type`, or `name:type` where both are the same. */
export function table<const S extends string>(
  name: string,
  text: S,
  id = 'id integer primary key autoincrement',
): Table<Own<Words<S>>> {
  const parts = text.split(' ').map(word => {
    const [names = '', type = ''] = word.split(':');
    const [own = '', theirs = own] = names.split('=');
    return { own, column: `"${theirs}"`, type };
  });
  const listed = parts.map(({ column, type }) => `${column} ${type}`);
  return {
    name,
    columns: Object.fromEntries(parts.map(({ own, column }) => [own, column])) as Record<Own<Words<S>>, string>,
    types: Object.fromEntries(parts.map(({ column, type }) => [column.slice(1, -1), type])),
    all: parts.map(({ own, column }) => `${column} AS "${own}"`).join(', '),
    create: `CREATE TABLE IF NOT EXISTS ${name}(${[...(id ? [id] : []), ...listed].join(', ')})`,
  };
}

const name = 'firstName=fname:char(50) lastName=lname:char(50)';
/** The shell's own. Nothing in the app reads them back. */
export const users = table('Users', `id=userid:char(50) phone=phone1:char(50) ${name} photo:char(50)`);
export const accounts = table(
  'Accounts',
  `phone=phone1:char(50) member=ovid:char(50) ${name} organisation=oid:char(50) type=otype:char(50) role:char(50) ` +
    'branch=bid:char(50) head=hbid:char(50) class=cid:char(50) section=sid:char(50)',
);
export const active = table('Active', `id=userid:char(50) phone=phone1:char(50) ${name}`, '');
