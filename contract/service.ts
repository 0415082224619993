/**
 * One entry for each server method: our name, the wire's, who may call it, its wire order, its types on both ends, its
 * reply. The wire's names of methods, lists and fields stand in these tables alone.
 */
import { type Choice, type Flag, type Given, type Read, type Valued, wireKind } from './kinds.ts';
import type { PayMode } from './payment-modes.ts';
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
 * than nothing, typed in rupees), `fee:sum` (an amount that can be nothing), `mode:mode` (how it is paid), `name:words50`
 * (trimmed, not empty, of at most 50 letters), `note:text50` (trimmed), `state:D|P` one of these, `website:yes` a boolean
 * (`kinds.ts`). They can be lists, or left out, as records can.
 */
type Value<K> = K extends 'day' | 'time' | `words${number}` | `text${number}`
  ? string
  : K extends 'paise' | 'sum'
    ? number
    : K extends 'mode'
      ? PayMode
      : K extends Flag
        ? boolean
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
  [W in Words<P> as W extends `${string}?` ? never : ParamName<W>]: W extends `${string}:${Flag}[]`
    ? readonly (boolean | undefined)[]
    : W extends `${string}[]`
      ? readonly Text[]
      : W extends `${string}#`
        ? number
        : W extends `${string}:${Flag}`
          ? boolean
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
 * is the next dataN, `_` skips one, `name=xd` is the wire field xd, `name?` may be null. It is a text, unless a kind says
 * otherwise: `students#` a number, `website:yes` a boolean, `state:open-O|closed-C` a word (`kinds.ts`).
 */
type Columns<S extends string> = S extends `${string}: ${infer Rest}` ? Rest : S;
type Named<W> = W extends `${infer N}?` ? Named<N> : W extends `${infer N}=${string}` ? N : W;
type ColumnName<W> =
  Named<W> extends infer C extends string
    ? C extends '_' | ''
      ? never
      : C extends `${infer N}:${string}` | `${infer N}#`
        ? N
        : C
    : never;
type ColumnValue<C, By extends Given> = C extends `${string}:${infer K}`
  ? Valued<K, By>
  : C extends `${string}#`
    ? number
    : By['text'];
export type Row<S extends string, By extends Given = Read> = {
  [W in Words<Columns<S>> as ColumnName<W>]: ColumnValue<Named<W>, By> | (W extends `${string}?` ? null : never);
};

declare const shape: unique symbol;
type Recorded<T> = NonNullable<T> extends readonly (infer One)[] ? One : NonNullable<T>;
/** What fields of a record, or of each in a list, are called on the wire, as 'st' or 'st:yes'; others are the same there. */
export type Wired<T> = { readonly [K in keyof Recorded<T>]?: string };
/** A reply, or a field of one, with a type of its own, and its name on the wire. */
export interface As<T> {
  readonly [shape]: T;
}
export const as = <T>(wire?: string, fields?: Wired<T>): As<T> =>
  Object.defineProperties({}, { wire: { value: wire }, fields: { value: fields } }) as As<T>;

/** A value of a reply that is no text there: `isTeacher: valued('yes', 'clst')`. */
export const valued = <const K extends string>(kind: K, wire?: string) =>
  Object.defineProperties({}, { wire: { value: wire }, kind: { value: kind.replace('?', '') } }) as As<Valued<K>>;

type FieldOf<F, By extends Given> = F extends string ? Row<F, By>[] : F extends As<infer T> ? T : never;
/** What may be undefined can be left out. */
export type Reply<R, By extends Given = Read> =
  R extends As<infer T>
    ? T
    : { [L in keyof R as undefined extends FieldOf<R[L], By> ? never : L]: FieldOf<R[L], By> } & {
        [L in keyof R as undefined extends FieldOf<R[L], By> ? L : never]?: FieldOf<R[L], By>;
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
export type Effect = 'reads' | 'adds' | 'sets' | 'ensures' | 'takesBack' | 'does';
export interface Method<P extends string = string, R = unknown, E extends Effect = Effect> {
  /** The method's name on the wire. */
  readonly wire: string;
  readonly effect: E;
  /** Who may call it: any of several rights is enough. */
  readonly right: Right | readonly Right[];
  readonly params: P;
  readonly reply: R;
  /** The person may have opened another account since: what was written in the one before is still on its way. */
  readonly late?: boolean;
  /** The method saves something, and can be called again at will all the same, as one that only reads. */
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
/** Only reads. What all other methods do is done once, also when a reply is lost and the call is sent again. */
export const reads = method('reads');
/** Adds a record: what a form holds is added once, whatever its words are by then. So the call names the form. */
export const adds = method('adds');
/** Sets a value. On, off, on: the last of them is a new call, and not the first one sent again. */
export const sets = method('sets');
/**
 * Makes sure that a value is so, and changes nothing where it is so already. Each call runs, also one that is sent again:
 * since its reply was lost, a colleague or another phone may have changed the value.
 */
export const ensures = method('ensures');
/** Undoes what its service has added or set: whoever then asks for the same makes a new call. */
export const takesBack = method('takesBack');
/** Neither adds, sets nor takes back: sends a message, hands something in or signs somebody in. */
export const does = method('does');

/** Whether a call of this method can be sent again at will. */
export const isRepeatable = ({ effect, again }: Method) => effect === 'reads' || !!again;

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

/** Page context that names a place: the server refuses a call in which that is none of these places of the caller. */
export const placeParams: Readonly<Record<string, readonly ('branch' | 'head' | 'organisation')[]>> = {
  bid: ['branch', 'head'],
  hbid: ['head'],
  oid: ['organisation'],
};

/** The code for a call of a page whose account is no longer the open one; nobody needs to hear of it. */
export const lateCall = 12_346;
/** Name of the failure of a call whose account is not open at the server any more. */
export const notOpen = 'NotOpen';

type Outcome<R> = Reply<R, Given> | Refusal;
/** `Kinds` names the records that ids stand for. A handler that has to wait answers a promise of a function, which saves. */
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
const isValue = /:(day|time|paise|sum|mode|yes|\w\/\w|(?:words|text)\d+|[\w-]+(?:\|[\w-]+)+)(?:\[\]|\?)?$/;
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

/** An argument as it travels: whatever a page has no value for is left out. */
export function paramToWire({ value: kind, list }: Param, value: unknown) {
  if (value == null) return list ? [] : null;
  if (!kind || !/^yes$|[|/]/.test(kind)) return value;
  const { toWire } = wireKind(kind);
  return Array.isArray(value) ? value.map(toWire) : toWire(value);
}
