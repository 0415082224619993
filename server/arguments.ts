/** Reads what a call brings: texts and numbers by their names, records in the place of ids, values of their kinds. */
import { fromMarkup } from '../contract/markup.ts';
import {
  type Context,
  type Method,
  type Param,
  paramsOf,
  placeParams,
  type Refusal,
  travelsAsMarkup,
} from '../contract/service.ts';
import type { Caller } from './domain/accounts.ts';
import { findRecord, type Kinds } from './domain/records.ts';
import { notFound } from './domain/refusals.ts';
import { readValue } from './values.ts';

/** A call that breaks the rules of the wire: no page of ours sends one. Its caller reads why; of other errors only the log. */
export class BrokenCall extends Error {}

const wrongType = (name: string) => new BrokenCall(`The argument ${name} has a wrong type.`);
function readText(value: unknown, name: string, isMarkup: boolean) {
  if (value == null) return '';
  if (typeof value === 'object') throw wrongType(name);
  return isMarkup ? fromMarkup(String(value)) : String(value);
}
function readArgument(value: unknown, { name, list, number }: Param, isMarkup: boolean) {
  if (list) {
    const items = value == null || value === '' ? [] : value;
    if (!Array.isArray(items)) throw wrongType(name);
    return items.map(item => readText(item, name, isMarkup));
  }
  const text = readText(value, name, isMarkup);
  if (!number) return text;
  const read = Number(text || 0);
  if (!Number.isFinite(read)) throw wrongType(name);
  return read;
}
/**
 * Arguments by their names and of their types. What is left out or null is the empty text. The page's context is none of
 * them: who calls, the session says.
 */
export function readArguments({ method, context }: { method: Method; context: Context }, sent: readonly unknown[]) {
  const params = paramsOf(method.params);
  if (sent.length > params.length) throw new BrokenCall('Too many arguments.');
  const args: Record<string, unknown> = {};
  for (const [index, param] of params.entries()) {
    if (!param.context) args[param.name] = readArgument(sent[index], param, travelsAsMarkup(context));
  }
  return args;
}

/** A page names its own branch and institute; a call that names others asks for what is not the caller's. */
export const namesOwnPlaces = ({ params }: Method, args: readonly unknown[], caller: Caller) =>
  paramsOf(params).every(({ name, context, list }, index) => {
    const places = context && !list && args[index] ? placeParams[name] : undefined;
    return !places || places.some(place => caller[place] === Number(args[index]));
  });

/** The academic session in which a page works. One that knows of none yet means the session that runs. */
function findSession(sent: unknown, caller: Caller) {
  const id = Number(sent) ? sent : caller.academicSession;
  return id === null ? undefined : (findRecord('session', caller, String(id)) ?? notFound);
}
/** Puts records in the place of their ids. Answers why the call is refused when one of them isn't there for this caller. */
export function findRecords(
  { params }: Method,
  sent: readonly unknown[],
  args: Record<string, unknown>,
  caller: Caller,
) {
  for (const [index, { name, context, kind, list, optional }] of paramsOf(params).entries()) {
    if (context && name === 'session') {
      const session = findSession(sent[index], caller);
      if (session && isRefusal(session)) return session;
      if (session) args.session = session;
      continue;
    }
    if (!kind) continue;
    // Pages send "-1" where nothing is chosen.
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
