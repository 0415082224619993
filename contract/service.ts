/**
 * The language of the method tables in `services/`, and the types that follow from it. A table has one entry for each
 * server method: its name in our code, what it does, its name on the wire, who may call it, its parameters in the order
 * in which they travel, and its reply. The wire's names of methods, lists and fields are written in these tables alone.
 */
import {
  type BooleanKind,
  conversionOf,
  type HandlerTypes,
  type ScreenTypes,
  type ValueOf,
  type WordOf,
} from './kinds.ts';
import type { PayMode } from './payment-modes.ts';
import type { OrgType } from './records.ts';
import type { Right } from './rights.ts';

/** The types that a caller may give for a text parameter. */
export type Text = string | number | null | undefined;

/** The words of a text: 'id name' -> 'id' | 'name'. */
type Words<S extends string, Out extends string = never> = S extends `${infer Word} ${infer Rest}`
  ? Words<Rest, Out | Word>
  : Out | S;

/*
 * How parameters are written in a method table:
 *
 * - `name` is a text, `name#` a number and `name[]` a list of texts. A caller may leave out `name?`.
 * - `$bid` is a value of the open account, here its branch. `accountFields` in `records.ts` explains these names.
 *   `connect` in `client/remote` adds the value to each call, and handlers don't get it. The one exception is `$session`,
 *   the academic session in which the page works.
 * - Some parameters are sent although no handler needs them, such as a student's name beside the student's id.
 * - `notice:notice` is the id of a record, here of a notice, and `notices:notice[]` a list of ids. The server looks the
 *   records up, and the handler gets them in place of the ids. For `notice:notice?`, "-1" stands for no notice.
 * - A kind of value is checked before the handler runs. Such a parameter can be optional or a list, too:
 *   `day:day`, `starts:time`
 *   `amount:paise` an amount above 0, typed in rupees; `fee:sum` an amount that may be 0; `mode:mode` a way of paying
 *   `name:words50` a text of 1 to 50 characters, trimmed; `note:text50` the same, but it may be empty
 *   `state:open-O|closed-C` one of these words; `website:yes` or `published:P/W` a boolean (see `kinds.ts`)
 */
type CheckedValue<Kind> = Kind extends 'day' | 'time' | `words${number}` | `text${number}`
  ? string
  : Kind extends 'paise' | 'sum'
    ? number
    : Kind extends 'mode'
      ? PayMode
      : Kind extends BooleanKind
        ? boolean
        : Kind extends `${string}|${string}`
          ? WordOf<Kind>
          : UnknownKind<Kind>;
/** Stands for a kind that is misspelt in a method table, so that the handler's line shows an error that names it. */
interface UnknownKind<Kind> {
  'There is no such kind': Kind;
}
/** What a handler gets for a kind: a record, whose type is in `Kinds` under this name, or else a checked value. */
type ParamValue<Kind, Kinds> = Kind extends keyof Kinds ? Kinds[Kind] : CheckedValue<Kind>;
/** The name of a parameter: 'notices:notice[]' -> 'notices'. None for a `$` value, which callers don't pass. */
type ParamName<Word> = Word extends `$${string}` | ''
  ? never
  : Word extends `${infer Name}:${string}`
    ? Name
    : Word extends `${infer Name}[]` | `${infer Name}#` | `${infer Name}?`
      ? Name
      : Word;
/** What a caller gives for one parameter: 'groups[]' -> readonly Text[]. */
type CallArg<Word> = Word extends `${infer One}[]`
  ? readonly CallArg<One>[]
  : Word extends `${string}#`
    ? number
    : Word extends `${string}:${BooleanKind}`
      ? boolean
      : Text;
/** The arguments that a caller gives, for the parameters P of a method. */
export type CallArgs<P extends string> = {
  [Word in Words<P> as Word extends `${string}?` ? never : ParamName<Word>]: CallArg<Word>;
} & { [Word in Words<P> as Word extends `${string}?` ? ParamName<Word> : never]?: Text };
type SessionArg<P extends string, Kinds> =
  '$session' extends Words<P> ? { session: ParamValue<'session', Kinds> | undefined } : {};
/** What a handler gets for one parameter: 'notices:notice[]' -> Notice[], 'until:day?' -> string | undefined. */
type HandlerArg<Word, Kinds> = Word extends `${infer One}[]`
  ? HandlerArg<One, Kinds>[]
  : Word extends `${string}:${infer Kind}?`
    ? ParamValue<Kind, Kinds> | undefined
    : Word extends `${string}:${infer Kind}`
      ? ParamValue<Kind, Kinds>
      : Word extends `${string}#`
        ? number
        : string;
/** The arguments that the method's handler gets: records in place of ids, and checked values. */
type HandlerArgs<P extends string, Kinds> = SessionArg<P, Kinds> & {
  [Word in Words<P> as ParamName<Word>]: HandlerArg<Word, Kinds>;
};

/*
 * How a list in a reply is written: its name on the wire, then its columns, as in `students: 'schRes: id name phone?'`.
 *
 * - A list without a name, as in `others: 'id branch'`, has the same name on the wire as in our code.
 * - Columns travel as `data1`, `data2` and so on, in this order. `_` skips a number.
 * - `name=xd` travels as `xd` instead, and takes no number.
 * - `name?` can be null.
 * - A column is a text, unless it has a kind: `students#` is a number, `website:yes` a boolean, and
 *   `state:open-O|closed-C` a word (see `kinds.ts`).
 * - A long list is written with `columnList`, one column below the other, each with its remark.
 */
/** The names in one text: ['id', 'name'] -> 'id name'. */
type Joined<Names extends readonly string[]> = Names extends readonly [
  infer First extends string,
  ...infer Rest extends string[],
]
  ? Rest extends []
    ? First
    : `${First} ${Joined<Rest>}`
  : '';
export const columnList = <const Names extends readonly string[]>(...names: Names) => names.join(' ') as Joined<Names>;
/** The columns of a list without its name on the wire: 'schRes: id name' -> 'id name'. */
type Columns<S extends string> = S extends `${string}: ${infer Rest}` ? Rest : S;
/** A column without its own name on the wire, and without "?": 'website:yes=xd?' -> 'website:yes'. */
type WithoutWireName<Word> = Word extends `${infer Name}?`
  ? WithoutWireName<Name>
  : Word extends `${infer Name}=${string}`
    ? Name
    : Word;
/** The name of a column in our code: 'website:yes=xd?' -> 'website'. */
type ColumnName<Word> =
  WithoutWireName<Word> extends infer Column extends string
    ? Column extends '_' | ''
      ? never
      : Column extends `${infer Name}:${string}` | `${infer Name}#`
        ? Name
        : Column
    : never;
type ColumnValue<Column, Types extends HandlerTypes> = Column extends `${string}:${infer Kind}`
  ? ValueOf<Kind, Types>
  : Column extends `${string}#`
    ? number
    : Types['text'];
/**
 * A row of the list that S describes. `Types` is `ScreenTypes` for a screen that reads the row, and `HandlerTypes` for a
 * handler that returns it.
 */
export type Row<S extends string, Types extends HandlerTypes = ScreenTypes> = {
  [Word in Words<Columns<S>> as ColumnName<Word>]:
    | ColumnValue<WithoutWireName<Word>, Types>
    | (Word extends `${string}?` ? null : never);
};

/** The property in which `As<T>` below names the type T. It exists only for the type checker, not at run time. */
declare const shape: unique symbol;
/** The type of one record, when T is a list of records or a single one. */
type RecordIn<T> = NonNullable<T> extends readonly (infer One)[] ? One : NonNullable<T>;
/**
 * The wire's names for the fields of T, or of each record when T is a list: `{ text: 'ques', isOpen: 'st:yes' }`. A
 * field that isn't listed has the same name on the wire.
 */
export type WireNames<T> = { readonly [K in keyof RecordIn<T>]?: string };
/**
 * A reply, or one field of a reply, that has the type T. `as` makes it, as in `time: as<string>('dt')`. Its properties
 * are hidden from `Object.entries`, which `replies.ts` uses to list the fields of a reply.
 */
export interface As<T> {
  readonly [shape]: T;
}
export const as = <T>(wire?: string, fields?: WireNames<T>): As<T> =>
  Object.defineProperties({}, { wire: { value: wire }, fields: { value: fields } }) as As<T>;

/** A reply that is a single record, with the record's names on the wire. */
export const asRecord = <T>(fields: WireNames<T>) => as<T>(undefined, fields);

/**
 * A field of a reply with one of the kinds of `kinds.ts`, as in `isTeacher: valued('yes', 'clst')`. A "?" behind the
 * kind only tells the type checker that the field may be null.
 */
export const valued = <const Kind extends string>(kind: Kind, wire?: string) =>
  Object.defineProperties({}, { wire: { value: wire }, kind: { value: kind.replace('?', '') } }) as As<ValueOf<Kind>>;

type FieldOf<Field, Types extends HandlerTypes> = Field extends string
  ? Row<Field, Types>[]
  : Field extends As<infer T>
    ? T
    : never;
/** The reply that the table entry R describes. A field that may be undefined can be left out. */
export type Reply<R, Types extends HandlerTypes = ScreenTypes> =
  R extends As<infer T>
    ? T
    : { [Name in keyof R as undefined extends FieldOf<R[Name], Types> ? never : Name]: FieldOf<R[Name], Types> } & {
        [Name in keyof R as undefined extends FieldOf<R[Name], Types> ? Name : never]?: FieldOf<R[Name], Types>;
      };

/** The reply of the method K in the service S. */
export type ReplyOf<S, K extends PropertyKey> =
  S extends Service<infer M>
    ? K extends keyof M
      ? M[K] extends Method<string, infer R>
        ? Reply<R>
        : never
      : never
    : never;
/** A row of the list L in the reply of the method K. */
export type RowOf<S, K extends PropertyKey, L extends keyof ReplyOf<S, K>> = ReplyOf<
  S,
  K
>[L] extends readonly (infer One)[]
  ? One
  : never;

/** What a call does to the stored data. The functions of the same names below explain each word. */
export type Effect = 'reads' | 'adds' | 'sets' | 'ensures' | 'takesBack' | 'does';
export interface Method<P extends string = string, R = unknown, E extends Effect = Effect> {
  /** The method's name on the wire. */
  readonly wire: string;
  readonly effect: E;
  /** The right that a caller needs. Of several rights, one is enough. */
  readonly right: Right | readonly Right[];
  readonly params: P;
  readonly reply: R;
  /**
   * The server still accepts the call after the person has opened another account. It counts for the account in which
   * the person wrote it. Other methods refuse such a call.
   */
  readonly late?: boolean;
  /**
   * Calling the method twice does no harm, although it saves something. So the app treats it like one that only reads:
   * a second call is never refused as a repetition, and open lists are not read again.
   */
  readonly repeatable?: boolean;
}
const method =
  <const E extends Effect>(effect: E) =>
  <const P extends string, const R = {}>(
    wire: string,
    right: Method['right'],
    params: P,
    reply?: R,
    more: Pick<Method, 'late' | 'repeatable'> = {},
  ): Method<P, R, E> => ({ wire, effect, right, params, reply: reply ?? ({} as R), ...more });
/*
 * The functions that write a method table. When a reply is lost, the phone sends the call again. Except for `reads` and
 * `ensures`, the server then answers with the first reply instead of doing the work twice (see
 * `server/domain/replies.ts`).
 */

/** The method only reads. */
export const reads = method('reads');
/**
 * The method adds a record. The caller also passes the form in which the person wrote it: so one form adds one record,
 * even when the person changes the words before sending it again.
 */
export const adds = method('adds');
/** The method sets a value. After "on" and "off", another "on" is a new call, and not a repetition of the first. */
export const sets = method('sets');
/**
 * The method sets a value, and does nothing when the value is set already. A call that is sent again does run again,
 * because a colleague or another phone may have changed the value in the meantime.
 */
export const ensures = method('ensures');
/** The method undoes what another method of its service has done. Doing the same thing once more is then a new call. */
export const takesBack = method('takesBack');
/** The method does something else, such as sending a message, handing in a paper or signing somebody in. */
export const does = method('does');

/** Whether the app treats the method like one that only reads, because calling it twice does no harm. */
export const countsAsReading = ({ effect, repeatable }: Method) => effect === 'reads' || !!repeatable;

/** The first part of a service's address, as in `/Login/dwr/...`. */
export type Context = 'Login' | 'Orvell' | 'Website';

export interface Service<M> {
  readonly name: string;
  readonly methods: M;
  readonly context: Context;
  /** Set when only schools, or only coaching institutes, have this table. The other type has a table of its own. */
  readonly onlyFor?: OrgType;
}
export const service = <M>(
  name: string,
  methods: M,
  { context = 'Orvell', onlyFor }: { context?: Context; onlyFor?: OrgType } = {},
): Service<M> => ({ name, methods, context, onlyFor });

/** Whether the texts of a service travel with `<`, `>` and `&` escaped (see `markup.ts`). */
export const travelsAsMarkup = (context: Context) => context === 'Orvell';

export interface Refusal {
  errorCode: number;
  /** The message that the person reads. */
  reason?: string;
}

/**
 * Parameters with which a page names its own branch (`bid`), head branch (`hbid`) or institute (`oid`). The server
 * refuses the call unless one of the caller's fields listed here has this id.
 */
export const branchParams: Readonly<Record<string, readonly ('branch' | 'head' | 'organisation')[]>> = {
  bid: ['branch', 'head'],
  hbid: ['head'],
  oid: ['organisation'],
};

/**
 * The error code for a call from a page whose account is no longer the open one. The client shows no message for it.
 */
export const lateCallCode = 12_346;
/** The name of the error that a call gets when its sender has no open account on the server. */
export const accountNotOpen = 'NotOpen';

type Outcome<R> = Reply<R, HandlerTypes> | Refusal;
/**
 * The functions that answer the methods of the service S. `Kinds` has the type of record for each kind of id. A handler
 * that has to wait returns a promise of its reply, or of a function that saves something and returns the reply.
 */
export type Handlers<S, Caller, Kinds = {}> =
  S extends Service<infer M>
    ? {
        [K in keyof M]: M[K] extends Method<infer P, infer R>
          ? (caller: Caller, args: HandlerArgs<P, Kinds>) => Outcome<R> | Promise<Outcome<R> | (() => Outcome<R>)>
          : never;
      }
    : never;

/** One parameter of a method, parsed from a text such as "notice:notice?". */
export interface Param {
  name: string;
  /** A value of the open account, written `$name`. */
  isFromAccount: boolean;
  isList: boolean;
  isNumber: boolean;
  /** The kind of record that the id belongs to, such as "notice". */
  recordKind: string | undefined;
  /** The kind of value that the text has to be, such as "day". */
  valueKind: string | undefined;
  isOptional: boolean;
}
/** "$bid", "after#" and "notices:notice[]": a name, which can have a "$" before it, and a kind and a mark behind it. */
const paramPattern = /^(\$?)(\w+)(?::(.+?))?(\[\]|[#?])?$/;
/** The kinds of values. Any other kind is a kind of record. */
const valueKindPattern = /^(day|time|paise|sum|mode|yes|\w\/\w|(words|text)\d+|[\w-]+(\|[\w-]+)+)$/;
function readParam(word: string): Param {
  const [, dollar, name = '', kind, mark] = paramPattern.exec(word)!;
  const isValue = !!kind && valueKindPattern.test(kind);
  return {
    name,
    isFromAccount: dollar === '$',
    recordKind: isValue ? undefined : kind,
    valueKind: isValue ? kind : undefined,
    isList: mark === '[]',
    isNumber: mark === '#',
    isOptional: mark === '?',
  };
}
/** The parameters that were parsed before, by their text in the method table. */
const parsedTexts = new Map<string, Param[]>();
export function paramsOf(text: string): Param[] {
  let params = parsedTexts.get(text);
  if (!params) {
    params = text.split(' ').filter(Boolean).map(readParam);
    parsedTexts.set(text, params);
  }
  return params;
}

/** Whether a kind of value has letters on the wire: booleans and words, as "yes", "P/W" or "open-O|closed-C". */
const hasLetters = (kind: string) => /^yes$|[|/]/.test(kind);
/** The argument as it travels. A missing one becomes null, or an empty list. */
export function paramToWire({ valueKind: kind, isList }: Param, value: unknown) {
  if (value == null) return isList ? [] : null;
  if (!kind || !hasLetters(kind)) return value;
  const { toWire } = conversionOf(kind);
  return Array.isArray(value) ? value.map(toWire) : toWire(value);
}
