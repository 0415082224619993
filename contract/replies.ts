/**
 * Translates replies: our names and values become the wire's names and letters on the way out, and ours again on the
 * way in. The method tables in `services/` say how (see `service.ts`). With `cycles: 'schRes: id open:yes'` in a table,
 * the reply `{ cycles: [{ id: 3, open: true }] }` travels as `{ schRes: [{ data1: '3', data2: 'Y' }] }`.
 */
import { conversionOf } from './kinds.ts';
import type { Refusal, Reply, Row, WireNames } from './service.ts';

type Fields = Record<string, unknown>;
/** Translates one value, in both directions. */
interface Translation {
  toWire(value: unknown): unknown;
  fromWire(value: unknown): unknown;
}
type Direction = keyof Translation;
/** A field of a record, or a column of a list. */
interface Field {
  name: string;
  wire: string;
  translation: Translation;
  /** The columns of a field that holds a list. */
  columns?: readonly Field[];
}
/** Makes a translation. `make` is called once for each direction, and returns the function that translates a value. */
const inBothDirections = (make: (direction: Direction) => (value: unknown) => unknown): Translation => ({
  toWire: make('toWire'),
  fromWire: make('fromWire'),
});
const unchanged = inBothDirections(() => value => value);
/** The same translation, except that null and undefined stay as they are. */
const optional = (translation: Translation) =>
  inBothDirections(direction => value => (value == null ? value : translation[direction](value)));
/** Columns without a kind travel as texts, also when the server has a number. */
const text = optional({ ...unchanged, toWire: String });
/** The translation of a kind of `kinds.ts`, such as "yes". `withoutKind` is used for a value that has no kind. */
const translationOf = (kind: string | undefined, withoutKind = unchanged) =>
  kind ? optional(conversionOf(kind)) : withoutKind;

const parsedColumns = new Map<string, readonly Field[]>();
/** Parses the columns of a list, such as "id students# website:yes key=xd". */
function columnsOf(list: string) {
  let columns = parsedColumns.get(list);
  if (!columns) {
    // The number of the last column that travels under a numbered name: 2 for "data2".
    let lastNumber = 0;
    columns = list.split(' ').flatMap(word => {
      // "website:yes=wstat" has the name "website", the kind ":yes" and the wire's name "wstat". A "?" at the end
      // only says that the value can be null, and is skipped.
      const [, name = '', kind, wireName] = /^(\w*)(#|:[^=?]+)?(?:=(\w+))?/.exec(word)!;
      const wire = wireName ?? `data${++lastNumber}`;
      const translation = translationOf(kind === '#' ? 'number' : kind?.slice(1), text);
      // "_" is no column. It only uses up a number.
      return name === '_' ? [] : { name, wire, translation };
    });
    parsedColumns.set(list, columns);
  }
  return columns;
}

/** The two properties of a `Field` that have its name before and after the translation. */
const namesFor = { toWire: ['name', 'wire'], fromWire: ['wire', 'name'] } as const;
/** Translates the rows of a list. What is not in `columns` is left out. */
const rowsWith = (columns: readonly Field[]) =>
  inBothDirections(direction => {
    const [from, to] = namesFor[direction];
    const steps = columns.map(column => ({
      from: column[from],
      to: column[to],
      translate: column.translation[direction],
    }));
    return rows =>
      ((rows ?? []) as Fields[]).map(row =>
        Object.fromEntries(steps.map(({ from, to, translate }) => [to, translate(row[from]) ?? null])),
      );
  });
/** Translates a record, or each record of a list. Fields that the method table doesn't name stay as they are. */
const recordWith = (fields: readonly Field[]) =>
  inBothDirections(direction => {
    const [from, to] = namesFor[direction];
    const fieldsByName = new Map(fields.map(field => [field[from], field]));
    const translate = (record: object) =>
      Object.fromEntries(
        Object.entries(record).map(([name, value]) => {
          const field = fieldsByName.get(name);
          return field ? [field[to], field.translation[direction](value)] : [name, value];
        }),
      );
    return value => {
      if (Array.isArray(value)) return value.map(translate);
      return value && typeof value === 'object' ? translate(value) : value;
    };
  });
/** Translates a record, or each record of a list, whose fields are described by `WireNames`: `{ isOpen: 'st:yes' }`. */
const recordWithNames = (wireNames: object) =>
  recordWith(
    Object.entries<string>(wireNames as Record<string, string>).map(([name, wireName]) => {
      const [wire = name, kind] = wireName.split(':');
      return { name, wire, translation: translationOf(kind) };
    }),
  );
/** Translates one record, for data that devices keep under the wire's names because other pages read it too. */
export const recordToWire = <T extends object>(record: T, wireNames: WireNames<T>) =>
  recordWithNames(wireNames).toWire(record) as Fields;
export const recordFromWire = <T extends object>(record: object, wireNames: WireNames<T>) =>
  recordWithNames(wireNames).fromWire(record) as T;

/** Devices can keep a row of a list as texts, in the order of its columns. `rowFromTexts` reads them again. */
export const rowToTexts = (list: string, row: object) =>
  columnsOf(list).map(({ name, translation }) => translation.toWire((row as Fields)[name]) as string | null);
export const rowFromTexts = <S extends string>(list: S, texts: readonly string[]) =>
  Object.fromEntries(
    columnsOf(list).map(({ name, translation }, index) => [name, translation.fromWire(texts[index] || null)]),
  ) as Row<S>;

/** The translation of a field, or of a whole reply, that was written with `as` or `valued`. */
const typedTranslation = ({ fields, kind }: { fields?: object; kind?: string }) =>
  fields ? recordWithNames(fields) : translationOf(kind);
/**
 * The fields of a reply in a method table. A reply that was written with `as` as a whole has none, because `as` hides
 * its properties from `Object.entries`.
 */
const fieldsOf = (shape: object) =>
  Object.entries(shape).map(([name, field]): Field => {
    if (typeof field !== 'string') return { name, wire: field.wire ?? name, translation: typedTranslation(field) };
    // A list, such as 'schRes: id name'.
    const [, wire = name, list = ''] = /^(?:(\w+): )?(.*)$/.exec(field)!;
    const columns = columnsOf(list);
    return { name, wire, translation: rowsWith(columns), columns };
  });
const reason: Field = { name: 'reason', wire: 'freason', translation: unchanged };
/** Translates whole replies. `shape` is the reply in the method table. A missing list becomes an empty one. */
function replyWith(shape: object) {
  const fields = fieldsOf(shape);
  const lists = fields.filter(({ columns }) => columns);
  const answerTranslation = fields.length ? recordWith(fields) : typedTranslation(shape);
  const refusalTranslation = recordWith([...fields, reason]);
  return inBothDirections(direction => reply => {
    const errorCode = (reply as Refusal | null | undefined)?.errorCode;
    const translation = errorCode ? refusalTranslation : answerTranslation;
    // A reply whose lists are all missing can arrive as null.
    const sent = !reply && lists.length ? {} : reply;
    const translated = translation[direction](sent) as Fields;
    const [, nameAfterwards] = namesFor[direction];
    for (const list of lists) {
      const listName = list[nameAfterwards];
      translated[listName] ??= [];
    }
    return translated;
  });
}
const replyTranslations = new WeakMap<object, Translation>();
function replyTranslation(shape: unknown) {
  let translation = replyTranslations.get(shape as object);
  if (!translation) {
    translation = replyWith(shape as object);
    replyTranslations.set(shape as object, translation);
  }
  return translation;
}
export const replyToWire = (shape: unknown, reply: unknown) => replyTranslation(shape).toWire(reply);
export const replyFromWire = (shape: unknown, reply: unknown) => replyTranslation(shape).fromWire(reply);
/** Translates the refusal of a call whose handler didn't run. */
export const refusalToWire = (refusal: Refusal) => recordWith([reason]).toWire(refusal);

/** Reads a reply that a device has kept. Earlier versions of the app kept fields under the wire's names. */
export const readKeptReply = <R>(shape: R, reply: object) =>
  Object.fromEntries(
    fieldsOf(shape as object).map(({ name, wire, translation, columns }) => {
      const kept = reply as Fields;
      const value = name in kept ? kept[name] : kept[wire];
      // Kept rows already have our names, so only their values are translated: they may still have texts where we have
      // numbers, booleans and words today.
      const fromKept = columns ? recordWith(columns.map(column => ({ ...column, wire: column.name }))) : translation;
      return [name, value && fromKept.fromWire(value)];
    }),
  ) as Reply<R>;
