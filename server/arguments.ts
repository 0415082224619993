/** Turns the arguments of a call into what its handler gets: records for ids, and checked values for texts. */
import { fromMarkup } from '../contract/markup.ts';
import { branchParams, type Context, type Method, type Param, paramsOf, travelsAsMarkup } from '../contract/service.ts';
import type { Caller } from './domain/accounts.ts';
import { findRecord, type Kinds } from './domain/records.ts';
import { isRefusal, notFound } from './domain/refusals.ts';
import { readValue } from './values.ts';

/** Thrown for a call that none of the app's pages sends. The caller gets its message; other errors are only logged. */
export class BrokenCall extends Error {}

const wrongType = (name: string) => new BrokenCall(`The argument ${name} has a wrong type.`);
function readText(value: unknown, name: string, isMarkup: boolean) {
  if (value == null) return '';
  if (typeof value === 'object') throw wrongType(name);
  // Texts that were copied from a PDF can contain the sign "\0", at which PostgreSQL would cut them off.
  const text = String(value).replaceAll('\0', '');
  return isMarkup ? fromMarkup(text) : text;
}
function readArgument(value: unknown, { name, isList, isNumber }: Param, isMarkup: boolean) {
  if (isList) {
    const items = value == null || value === '' ? [] : value;
    if (!Array.isArray(items)) throw wrongType(name);
    return items.map(item => readText(item, name, isMarkup));
  }
  const text = readText(value, name, isMarkup);
  if (!isNumber) return text;
  const parsed = Number(text || 0);
  if (!Number.isFinite(parsed)) throw wrongType(name);
  return parsed;
}
/**
 * The arguments as a record, by the names in the method table. An argument that is missing or null becomes an empty
 * text. What pages send about their own account, such as its branch, is left out: handlers take it from the session.
 */
export function readArguments({ method, context }: { method: Method; context: Context }, sent: readonly unknown[]) {
  const params = paramsOf(method.params);
  if (sent.length > params.length) throw new BrokenCall('Too many arguments.');
  const args: Record<string, unknown> = {};
  for (const [index, param] of params.entries()) {
    if (!param.isFromAccount) args[param.name] = readArgument(sent[index], param, travelsAsMarkup(context));
  }
  return args;
}

/** Whether the caller belongs to the branch and the institute that a page sends along. */
export function namesOwnBranch({ params }: Method, args: readonly unknown[], caller: Caller) {
  for (const [index, { name, isFromAccount, isList }] of paramsOf(params).entries()) {
    const id = args[index];
    // For a branch, this is ["branch", "head"]. Arguments that name no branch or institute have none.
    const callerFields = isFromAccount ? branchParams[name] : undefined;
    // `ownDetails` has the branch in a list, which the server ignores.
    if (!callerFields || !id || isList) continue;
    if (!callerFields.some(field => caller[field] === Number(id))) return false;
  }
  return true;
}

/**
 * The academic session that the page has chosen, or the running one if the page hasn't chosen any. Undefined in an
 * institute without sessions.
 */
function findSession(sent: unknown, caller: Caller) {
  const id = Number(sent) ? sent : caller.academicSession;
  return id === null ? undefined : (findRecord('session', caller, String(id)) ?? notFound);
}
/** The record that an argument stands for, or a list of records. Undefined when nothing is chosen. */
function findChosen({ recordKind, isList, isOptional }: Param, chosen: unknown, caller: Caller) {
  // Pages send "-1" where nothing is chosen.
  if (isOptional && ['', '-1'].includes(chosen as string)) return undefined;
  // One id becomes a list of one, and a list stays as it is.
  const ids = [chosen].flat();
  const records = ids.map(id => findRecord(recordKind as keyof Kinds, caller, String(id)) ?? notFound);
  return records.find(isRefusal) ?? (isList ? records : records[0]);
}
/**
 * Returns the records whose ids are in `args`, by the names of the arguments. Returns a refusal when the caller may not
 * have one of them.
 */
export function findRecords(
  { params }: Method,
  sent: readonly unknown[],
  args: Readonly<Record<string, unknown>>,
  caller: Caller,
) {
  const records: Record<string, unknown> = {};
  for (const [index, param] of paramsOf(params).entries()) {
    const { name, recordKind, isFromAccount } = param;
    // `args` has nothing that pages send about their own account, so the session that they have chosen is in `sent`.
    const isSession = isFromAccount && name === 'session';
    if (!isSession && !recordKind) continue;
    const found = isSession ? findSession(sent[index], caller) : findChosen(param, args[name], caller);
    if (found && isRefusal(found)) return found;
    records[name] = found;
  }
  return records;
}
/**
 * Returns the dates, amounts and other values that texts in `args` stand for, by the names of the arguments. Returns
 * undefined if one is invalid.
 */
export function readValues({ params }: Method, args: Readonly<Record<string, unknown>>) {
  const values: Record<string, unknown> = {};
  for (const { name, valueKind, isList, isOptional } of paramsOf(params)) {
    if (!valueKind) continue;
    if (isOptional && !args[name]) {
      values[name] = undefined;
      continue;
    }
    // One text becomes a list of one, and a list stays as it is.
    const texts = [args[name]].flat() as string[];
    const valuesOfArgument = texts.map(text => readValue(valueKind, text));
    if (valuesOfArgument.includes(undefined)) return undefined;
    values[name] = isList ? valuesOfArgument : valuesOfArgument[0];
  }
  return values;
}
