/** How replies travel: their lists and records get the wire's names and letters on the way out, and ours on the way in. */
import { wireKind } from './kinds.ts';
import type { Refusal, Reply, Row, Wired } from './service.ts';

type Fields = Record<string, unknown>;
/** How a value changes on its way to the wire, and back. */
interface Change {
  toWire(value: unknown): unknown;
  fromWire(value: unknown): unknown;
}
type Way = keyof Change;
/** A field of a record or a column of a list: our name, and the wire's. */
interface Field {
  name: string;
  wire: string;
  change: Change;
  /** The columns of a list; other fields have none. */
  columns?: readonly Field[];
}
const bothWays = (make: (way: Way) => (value: unknown) => unknown): Change => ({
  toWire: make('toWire'),
  fromWire: make('fromWire'),
});
const asItIs = bothWays(() => value => value);
/** null and undefined stay what they are. */
const optional = (kind: Change) => bothWays(way => value => (value == null ? value : kind[way](value)));
const text = optional({ ...asItIs, toWire: String });
const changeOf = (kind: string | undefined, other = asItIs) => (kind ? optional(wireKind(kind)) : other);

const columns = new Map<string, readonly Field[]>();
function columnsOf(list: string) {
  let found = columns.get(list);
  if (!found) {
    let n = 0;
    found = list.split(' ').flatMap(word => {
      const [, name = '', kind, field] = /^(\w*)(#|:[^=?]+)?(?:=(\w+))?/.exec(word)!;
      const wire = field ?? `data${++n}`;
      const change = changeOf(kind === '#' ? 'number' : kind?.slice(1), text);
      return name === '_' ? [] : { name, wire, change };
    });
    columns.set(list, found);
  }
  return found;
}

const ends = { toWire: ['name', 'wire'], fromWire: ['wire', 'name'] } as const;
/** The rows of a list, with its columns alone. */
const rowsOf = (columns: readonly Field[]) =>
  bothWays(way => {
    const [from, to] = ends[way];
    const ways = columns.map(column => ({ from: column[from], to: column[to], turn: column.change[way] }));
    return rows =>
      ((rows ?? []) as Fields[]).map(row =>
        Object.fromEntries(ways.map(({ from, to, turn }) => [to, turn(row[from]) ?? null])),
      );
  });
/** A record, or a list of them. Fields that the table doesn't name stay as they are. */
const recordOf = (fields: readonly Field[]) =>
  bothWays(way => {
    const [from, to] = ends[way];
    const known = new Map(fields.map(field => [field[from], field]));
    const turn = (record: object) =>
      Object.fromEntries(
        Object.entries(record).map(([name, value]) => {
          const field = known.get(name);
          return field ? [field[to], field.change[way](value)] : [name, value];
        }),
      );
    return value => (Array.isArray(value) ? value.map(turn) : value && typeof value === 'object' ? turn(value) : value);
  });
const wired = (fields: object) =>
  recordOf(
    Object.entries<string>(fields as Record<string, string>).map(([name, field]) => {
      const [wire = name, kind] = field.split(':');
      return { name, wire, change: changeOf(kind) };
    }),
  );
/** One record with its fields' names on the wire, and back: what devices keep for other pages has those. */
export const recordToWire = <T extends object>(record: T, fields: Wired<T>) => wired(fields).toWire(record) as Fields;
export const recordFromWire = <T extends object>(record: object, fields: Wired<T>) =>
  wired(fields).fromWire(record) as T;

/** A row as texts, in the order of its columns, for devices that keep it; and read again. */
export const rowToTexts = (list: string, row: object) =>
  columnsOf(list).map(({ name, change }) => change.toWire((row as Fields)[name]) as string | null);
export const rowFromTexts = <S extends string>(list: S, parts: readonly string[]) =>
  Object.fromEntries(
    columnsOf(list).map(({ name, change }, at) => [name, change.fromWire(parts[at] || null)]),
  ) as Row<S>;

/** What `as` and `valued` say of a value. */
const shapeOf = ({ fields, kind }: { fields?: object; kind?: string }) => (fields ? wired(fields) : changeOf(kind));
const fieldsOf = (shape: object) =>
  Object.entries(shape).map(([name, field]): Field => {
    if (typeof field !== 'string') return { name, wire: field.wire ?? name, change: shapeOf(field) };
    const [, wire = name, list = ''] = /^(?:(\w+): )?(.*)$/.exec(field)!;
    const columns = columnsOf(list);
    return { name, wire, change: rowsOf(columns), columns };
  });
const reason: Field = { name: 'reason', wire: 'freason', change: asItIs };
/** A reply as handlers and screens write it, and as it travels; a list that is missing is empty. */
function makeReply(shape: object) {
  const fields = fieldsOf(shape);
  const lists = fields.filter(({ columns }) => columns);
  const usual = fields.length ? recordOf(fields) : shapeOf(shape);
  const refused = recordOf([...fields, reason]);
  return bothWays(way => reply => {
    const change = (reply as Refusal | null | undefined)?.errorCode ? refused : usual;
    const turned = change[way](reply || !lists.length ? reply : {}) as Fields;
    for (const list of lists) turned[list[ends[way][1]]] ??= [];
    return turned;
  });
}
const replies = new WeakMap<object, Change>();
function replyOf(shape: unknown) {
  let found = replies.get(shape as object);
  if (!found) {
    found = makeReply(shape as object);
    replies.set(shape as object, found);
  }
  return found;
}
export const replyToWire = (shape: unknown, reply: unknown) => replyOf(shape).toWire(reply);
export const replyFromWire = (shape: unknown, reply: unknown) => replyOf(shape).fromWire(reply);
/** Why a call was refused before its handler ran. */
export const refusalToWire = (refusal: Refusal) => recordOf([reason]).toWire(refusal);

/**
 * Reads a reply that a device has kept. Earlier versions of the app kept it with the wire's names, for all fields or for some.
 */
export const replyFromBefore = <R>(shape: R, reply: object) =>
  Object.fromEntries(
    fieldsOf(shape as object).map(({ name, wire, change, columns }) => {
      const before = reply as Fields;
      const value = name in before ? before[name] : before[wire];
      // The rows of a kept list have our names already, but texts where we have numbers, booleans and words by now.
      const own = columns ? recordOf(columns.map(column => ({ ...column, wire: column.name }))) : change;
      return [name, value && own.fromWire(value)];
    }),
  ) as Reply<R>;
