/** Reads what a call brings: texts and numbers by their names, records in the place of ids, values of their kinds. */
import { fromMarkup } from '../contract/markup.ts';
import {
  type Context,
  type Method,
  paramsOf,
  placeParams,
  type Refusal,
  travelsAsMarkup,
} from '../contract/service.ts';
import type { Caller } from './domain/accounts.ts';
import { findRecord, type Kinds } from './domain/records.ts';
import { notFound } from './domain/refusals.ts';
import { readValue } from './values.ts';

/** A call that breaks the rules of the wire: no page of ours sends one. Anything else that is thrown stays in the log. */
export class BrokenCall extends Error {}

/**
 * Arguments by their names and of their types. What is left out or null is the empty text. The page's context is no
 * argument: who calls, the session says.
 */
export function readArguments({ method, context }: { method: Method; context: Context }, args: readonly unknown[]) {
  const params = paramsOf(method.params);
  if (args.length > params.length) throw new BrokenCall('Too many arguments.');
  const text = (value: unknown, name: string): string => {
    if (value == null) return '';
    if (typeof value === 'object') throw new BrokenCall(`The argument ${name} has a wrong type.`);
    return travelsAsMarkup(context) ? fromMarkup(String(value)) : String(value);
  };
  return Object.fromEntries(
    params.flatMap(({ name, context, list, number }, index): [string, unknown][] => {
      if (context) return [];
      const value = args[index];
      if (list) {
        if (value != null && value !== '' && !Array.isArray(value))
          throw new BrokenCall(`The argument ${name} has a wrong type.`);
        return [[name, ((value || []) as unknown[]).map(item => text(item, name))]];
      }
      if (!number) return [[name, text(value, name)]];
      const read = Number(text(value, name) || 0);
      if (!Number.isFinite(read)) throw new BrokenCall(`The argument ${name} has a wrong type.`);
      return [[name, read]];
    }),
  );
}

/** A page names its own branch and institute; a call that names others asks for what is not the caller's. */
export const namesOwnPlaces = ({ params }: Method, args: readonly unknown[], caller: Caller) =>
  paramsOf(params).every(({ name, context, list }, index) => {
    const places = context && !list && args[index] ? placeParams[name] : undefined;
    return !places || places.some(place => caller[place] === Number(args[index]));
  });

/**
 * Puts records in the place of their ids. Answers why the call is refused when one of them isn't there for this caller.
 * Pages that know of no academic session yet mean the one that runs.
 */
export function findRecords(
  { params }: Method,
  sent: readonly unknown[],
  args: Record<string, unknown>,
  caller: Caller,
) {
  for (const [index, { name, context, kind, list, optional }] of paramsOf(params).entries()) {
    if (context && name === 'session') {
      const id = Number(sent[index]) ? sent[index] : caller.academicSession;
      if (id === null) continue;
      const session = findRecord('session', caller, String(id)) ?? notFound;
      if (isRefusal(session)) return session;
      args.session = session;
      continue;
    }
    if (!kind) continue;
    if (optional && ['', '-1'].includes(args[name] as string)) {
      args[name] = undefined;
      continue;
    }
    const ids = [args[name]].flat();
    const found = ids.map(id => findRecord(kind as keyof Kinds, caller, String(id)) ?? notFound);
    const refusal = found.find(isRefusal);
    if (refusal) return refusal;
    args[name] = list ? found : found[0];
  }
  return undefined;
}
/** Puts values in the place of their texts. Answers whether all of them are of their kinds. */
export function readValues({ params }: Method, args: Record<string, unknown>) {
  for (const { name, value: kind, list, optional } of paramsOf(params)) {
    if (!kind) continue;
    const texts = [args[name]].flat() as string[];
    if (optional && !texts[0]) {
      args[name] = list ? [undefined] : undefined;
      continue;
    }
    const values = texts.map(text => readValue(kind, text));
    if (values.includes(undefined)) return false;
    args[name] = list ? values : values[0];
  }
  return true;
}
const isRefusal = (found: object): found is Refusal => 'errorCode' in found;
