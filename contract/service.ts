/**
 * One entry for each server method: our name, the wire's, who may call it, its wire order, its types on both ends, its
 * reply. The wire's names of methods, lists and fields stand in these tables alone.
 */
import type { PayMode } from './modes.ts';
import type { OrgType } from './records.ts';
import type { Right } from './rights.ts';

/** What a caller may give where the wire wants text. */
export type Text = string | number | null | undefined;

/** The words of a text: 'id name' -> 'id' | 'name'. */
type Words<S extends string, Out extends string = never> = S extends `${infer W} ${infer Rest}`
  ? Words<Rest, Out | W>
  : Out | S;

/*
 * Parameters: `name` text, `name#` number, `name[]` list of texts, `name?` may be left out, `$name` page context, which
 * the caller never gives and no handler gets, except `$session`: the academic session that the page works in.
 * `name:kind` is the id of a record and `name:kind[]` a list of them: the server finds them for the caller before the
 * handler runs. A `name:kind?` may be left out; pages also send "-1" for none.
 *
 * Values have kinds too, which the server checks before the handler runs: `day:day`, `starts:time`, `amount:paise` (more
 * than nothing, typed in rupees), `fee:sum` (an amount that can be nothing), `mode:mode` (how it is paid), `name:words50` (trimmed, not empty, of at most 50 letters), `note:text50` (trimmed),
 * `state:D|P` one of these. They can be lists, or left out, as records can.
 */
type Choice<K> = K extends `${infer One}|${infer Rest}` ? One | Choice<Rest> : K;
type Value<K> = K extends 'day' | 'time' | `words${number}` | `text${number}`
  ? string
  : K extends 'paise' | 'sum'
    ? number
    : K extends 'mode'
      ? PayMode
      : K extends `${string}|${string}`
        ? Choice<K>
        : never;
type Found<K, Kinds> = K extends keyof Kinds ? Kinds[K] : Value<K>;
type ParamName<W> = W extends `$${string}` | ''
  ? never
  : W extends `${infer N}:${string}`
    ? N
    : W extends `${infer N}[]` | `${infer N}#` | `${infer N}?`
      ? N
      : W;
export type Sent<P extends string> = {
  [W in Words<P> as W extends `${string}?` ? never : ParamName<W>]: W extends `${string}[]`
    ? readonly Text[]
    : W extends `${string}#`
      ? number
      : Text;
} & { [W in Words<P> as W extends `${string}?` ? ParamName<W> : never]?: Text };
type Session<P extends string, Kinds> =
  '$session' extends Words<P> ? { session: Kinds['session' & keyof Kinds] | undefined } : {};
type Received<P extends string, Kinds> = Session<P, Kinds> & {
  [W in Words<P> as ParamName<W>]: W extends `${string}:${infer K}`
    ? K extends `${infer One}[]`
      ? Found<One, Kinds>[]
      : K extends `${infer One}?`
        ? Found<One, Kinds> | undefined
        : Found<K, Kinds>
    : W extends `${string}[]`
      ? string[]
      : W extends `${string}#`
        ? number
        : string;
};

/*
 * A list of a reply: the wire's name for it, then its columns, as in `students: 'schRes: id name phone?'`. A column `name`
 * is the next dataN, `_` skips one, `name=xd` is the wire field xd, `name?` may be null.
 */
type Columns<S extends string> = S extends `${string}: ${infer Rest}` ? Rest : S;
type ColumnName<W> = W extends '_' | ''
  ? never
  : W extends `${infer N}=${string}`
    ? N
    : W extends `${infer N}?`
      ? N
      : W;
export type Row<S extends string> = {
  [W in Words<Columns<S>> as ColumnName<W>]: W extends `${string}?` ? string | null : string;
};

declare const shape: unique symbol;
type Recorded<T> = NonNullable<T> extends readonly (infer One)[] ? One : NonNullable<T>;
/** What fields of a record, or of each in a list, are called on the wire; others have the same name there. */
export type Wired<T> = { readonly [K in keyof Recorded<T>]?: string };
/** A reply, or a field of one, with a type of its own, and its name on the wire. */
export interface As<T> {
  readonly [shape]: T;
}
export const as = <T>(wire?: string, fields?: Wired<T>): As<T> =>
  Object.defineProperties({}, { wire: { value: wire }, fields: { value: fields } }) as As<T>;

type FieldOf<F> = F extends string ? Row<F>[] : F extends As<infer T> ? T : never;
/** What may be undefined can be left out. */
export type Reply<R> =
  R extends As<infer T>
    ? T
    : { [L in keyof R as undefined extends FieldOf<R[L]> ? never : L]: FieldOf<R[L]> } & {
        [L in keyof R as undefined extends FieldOf<R[L]> ? L : never]?: FieldOf<R[L]>;
      };

/** The reply of one method of a table, and a row of one of its lists. */
export type ReplyOf<S, K extends PropertyKey> =
  S extends Service<infer M>
    ? K extends keyof M
      ? M[K] extends Method<string, infer R>
        ? Reply<R>
        : never
      : never
    : never;
export type RowOf<S, K extends PropertyKey, L extends keyof ReplyOf<S, K>> = ReplyOf<
  S,
  K
>[L] extends readonly (infer One)[]
  ? One
  : never;

/** What a call does to what is stored. */
export type Effect = 'reads' | 'adds' | 'sets' | 'takesBack' | 'does';
export interface Method<P extends string = string, R = unknown, E extends Effect = Effect> {
  /** Its name on the wire. */
  readonly wire: string;
  readonly effect: E;
  /** Who may call it: any of several rights is enough. */
  readonly right: Right | readonly Right[];
  readonly params: P;
  readonly reply: R;
  /** It may come for an account that the person had open before: what was written there is still on its way. */
  readonly late?: boolean;
  /** It saves something, and can be asked for again at will all the same, as one that only reads. */
  readonly again?: boolean;
}
const method =
  <const E extends Effect>(effect: E) =>
  <const P extends string, const R = {}>(
    wire: string,
    right: Method['right'],
    params: P,
    reply?: R,
    more: Pick<Method, 'late' | 'again'> = {},
  ): Method<P, R, E> => ({ wire, effect, right, params, reply: reply ?? ({} as R), ...more });
/** A method that only reads, by its name on the wire. All others are done once, also when their reply is lost. */
export const reads = method('reads');
/** Adds a record: what a form holds is added once, whatever its words are by then. So the call names the form. */
export const adds = method('adds');
/** Says how something is from now on: whoever said otherwise meanwhile and says it again has a new wish. */
export const sets = method('sets');
/** Takes away what other methods of its service have added or set: whoever wants that again has a new wish. */
export const takesBack = method('takesBack');
/** Does none of these: it sends something, hands it in or signs somebody in. */
export const does = method('does');

/** Whether a call of it can be sent again at will. */
export const repeats = ({ effect, again }: Method) => effect === 'reads' || !!again;

/** The part of the platform that answers a service; the first part of its address. */
export type Context = 'Login' | 'Orvell' | 'Website';

export interface Service<M> {
  readonly name: string;
  readonly methods: M;
  readonly context: Context;
  /** Only accounts of this kind of institute read its methods so; the other kind has its own table. */
  readonly only?: OrgType;
}
export const service = <M>(name: string, methods: M, context: Context = 'Orvell', only?: OrgType): Service<M> => ({
  name,
  methods,
  context,
  only,
});

/** How texts of the module services travel; see `markup.ts`. */
export const travelsAsMarkup = (context: Context) => context === 'Orvell';

export interface Refusal {
  errorCode: number;
  /** What the person reads. */
  reason?: string;
}
const reasonOnWire = 'freason';

/** Context of a page that names where it is: each has to be one of these places of the caller. */
export const placeParams: Readonly<Record<string, readonly ('branch' | 'head' | 'organisation')[]>> = {
  bid: ['branch', 'head'],
  hbid: ['head'],
  oid: ['organisation'],
};

/** Answers a call of a page whose account is no longer the open one; nobody needs to hear of it. */
export const lateCall = 12_346;
/** Somebody else has written there since the form was opened. */
export const changedMeanwhile = 1005;
/** Name of the failure of a call whose account is not open at the server any more. */
export const notOpen = 'NotOpen';

type Outcome<R> = Reply<R> | Refusal;
/** `Kinds` names the records that ids stand for. What is saved after a wait is saved by a function that the wait ends in. */
export type Handlers<S, Caller, Kinds = {}> =
  S extends Service<infer M>
    ? {
        [K in keyof M]: M[K] extends Method<infer P, infer R>
          ? (caller: Caller, args: Received<P, Kinds>) => Outcome<R> | Promise<Outcome<R> | (() => Outcome<R>)>
          : never;
      }
    : never;

/** One word of a parameter text, read for the code that runs. */
export interface Param {
  name: string;
  context: boolean;
  list: boolean;
  number: boolean;
  /** The kind of record that an id stands for. */
  kind: string | undefined;
  /** The kind of value that a text has to be. */
  value: string | undefined;
  optional: boolean;
}
const isValue = /:(day|time|paise|sum|mode|(?:words|text)\d+|\w+(?:\|\w+)+)(?:\[\]|\?)?$/;
const parsed = new Map<string, Param[]>();
export function paramsOf(text: string): Param[] {
  let found = parsed.get(text);
  if (!found) {
    found = text
      .split(' ')
      .filter(Boolean)
      .map(word => ({
        name: word.replace(/^\$|\[\]$|[#?]$|:.*$/g, ''),
        kind: isValue.test(word) ? undefined : /:(\w+)/.exec(word)?.[1],
        value: isValue.exec(word)?.[1],
        context: word.startsWith('$'),
        list: word.endsWith('[]'),
        number: word.endsWith('#'),
        optional: word.endsWith('?'),
      }));
    parsed.set(text, found);
  }
  return found;
}

/** Pairs [our name, wire field] of a column text. */
const columns = new Map<string, [string, string][]>();
export function columnsOf(text: string): [string, string][] {
  let found = columns.get(text);
  if (!found) {
    let n = 0;
    found = text.split(' ').flatMap((word): [string, string][] => {
      const [name = '', field] = word.replace(/\?$/, '').split('=');
      if (field) return [[name, field]];
      n++;
      return name === '_' ? [] : [[name, `data${n}`]];
    });
    columns.set(text, found);
  }
  return found;
}

type Fields = Record<string, unknown>;
/** Gives what a field holds its other names. */
type Change = (value: unknown) => unknown;
/** A field of a reply: our name, the wire's, and how its records change on their way there and back. */
interface Field {
  name: string;
  wire: string;
  list: boolean;
  toWire?: Change;
  fromWire?: Change;
}
const recordsTo =
  (names: Map<string, string>): Change =>
  value =>
    Array.isArray(value)
      ? value.map(one => renamed(one, names))
      : value && typeof value === 'object'
        ? renamed(value, names)
        : value;
const renamed = (record: object, names: Map<string, string>) =>
  Object.fromEntries(Object.entries(record).map(([name, value]) => [names.get(name) ?? name, value]));
const pairsOf = (fields: object | undefined) => Object.entries<string>((fields ?? {}) as Record<string, string>);
const toWireNames = (fields: object | undefined) => new Map(pairsOf(fields));
const fromWireNames = (fields: object | undefined) => new Map(pairsOf(fields).map(([name, wire]) => [wire, name]));
/** One record with its fields' names on the wire, and back: what devices keep for other pages has those. */
export const recordToWire = <T extends object>(record: T, fields: Wired<T>) => renamed(record, toWireNames(fields));
export const recordFromWire = <T extends object>(record: object, fields: Wired<T>) =>
  renamed(record, fromWireNames(fields)) as T;
const rowsTo =
  (change: (row: Fields) => [string, unknown][]): Change =>
  rows =>
    ((rows ?? []) as Fields[]).map(row => Object.fromEntries(change(row)));

function changesOf(shape: object): Pick<Field, 'toWire' | 'fromWire'> {
  const { fields } = shape as { fields?: object };
  return fields ? { toWire: recordsTo(toWireNames(fields)), fromWire: recordsTo(fromWireNames(fields)) } : {};
}
const replies = new WeakMap<object, Field[]>();
function fieldsOf(shape: object) {
  let found = replies.get(shape);
  if (!found) {
    found = Object.entries(shape).map(([name, field]): Field => {
      if (typeof field !== 'string')
        return { name, wire: (field as { wire?: string }).wire ?? name, list: false, ...changesOf(field) };
      const [, wire = name, text = ''] = /^(?:(\w+): )?(.*)$/.exec(field) ?? [];
      const columns = columnsOf(text);
      return {
        ...{ name, wire, list: true },
        toWire: rowsTo(row => columns.map(([own, data]) => [data, row[own] == null ? null : String(row[own])])),
        fromWire: rowsTo(row => columns.map(([own, data]) => [own, row[data] ?? null])),
      };
    });
    replies.set(shape, found);
  }
  return found;
}

/** Why a call was refused before its handler ran. */
export const refusalToWire = (refusal: Refusal) => renamed(refusal, new Map([['reason', reasonOnWire]]));

/** Reply as handlers and screens write it <-> reply as it travels; a list that is missing is empty. */
export function replyToWire(shape: unknown, reply: unknown): unknown {
  const fields = fieldsOf(shape as object).map(({ name, wire, list, toWire }) => ({
    from: name,
    to: wire,
    list,
    change: toWire,
  }));
  return changed(fields, reply, ['reason', reasonOnWire], changesOf(shape as object).toWire);
}
export function replyFromWire(shape: unknown, reply: unknown): unknown {
  const fields = fieldsOf(shape as object).map(({ name, wire, list, fromWire }) => ({
    from: wire,
    to: name,
    list,
    change: fromWire,
  }));
  return changed(fields, reply, [reasonOnWire, 'reason'], changesOf(shape as object).fromWire);
}
/** One that a device has kept: an earlier version of the app did so in the wire's names, in all of them or in some. */
export function replyFromBefore<R>(shape: R, reply: object): Reply<R> {
  const before = reply as Fields;
  return Object.fromEntries(
    fieldsOf(shape as object).map(({ name, wire, list, fromWire }) => {
      const value = name in before ? before[name] : before[wire];
      return [name, list || !fromWire ? value : fromWire(value)];
    }),
  ) as Reply<R>;
}
function changed(
  fields: { from: string; to: string; list: boolean; change: Change | undefined }[],
  reply: unknown,
  reason: [string, string],
  whole: Change = same => same,
) {
  const isRefused = !!(reply as Refusal | null | undefined)?.errorCode;
  if ((!fields.length && !isRefused) || (!reply && !fields.some(({ list }) => list))) return whole(reply);
  const names = new Map([
    ...(isRefused ? [reason] : []),
    ...fields.map(({ from, to }): [string, string] => [from, to]),
  ]);
  const out: Fields = renamed(reply ?? {}, names);
  for (const { to, list, change } of fields) if (change && (list || to in out)) out[to] = change(out[to]);
  return out;
}
