/** Reads what somebody wrote by hand, as YAML: each fault is noted with its line. */
import { isMap, isScalar, isSeq, type LineCounter, type Node } from 'yaml';

export class FileFaults extends Error {
  constructor(faults: readonly string[]) {
    super(faults.join('\n'));
  }
}

/** Reads a value; what is wrong with it is noted. */
export type Read<T> = (node: Node | null | undefined, file: File) => T;
type Fields = Record<string, Read<unknown>>;
export type Values<F extends Fields> = { [name in keyof F]: ReturnType<F[name]> };

export class File {
  readonly faults: { line: number; text: string }[] = [];
  readonly #lines: LineCounter;
  constructor(lines: LineCounter) {
    this.#lines = lines;
  }
  lineOf(node: Node | null | undefined) {
    return this.#lines.linePos(node?.range?.[0] ?? 0).line;
  }
  refuse(node: Node | null | undefined, text: string) {
    this.faults.push({ line: this.lineOf(node), text });
  }
}

export const missing = (node: Node | null | undefined) => !node || (isScalar(node) && node.value === null);
/** The text as somebody typed it: "007" stays "007", and is no number. */
const typed = (node: Node | null | undefined) => {
  if (missing(node) || !isScalar(node)) return undefined;
  return typeof node.value === 'string' ? node.value.trim() : (node.source ?? String(node.value)).trim();
};
export const value =
  <T>(what: string, read: (text: string) => T | undefined): Read<T> =>
  (node, file) => {
    const text = typed(node);
    const found = text === undefined ? undefined : read(text);
    if (found === undefined) file.refuse(node, text ? `"${text}" is no ${what}.` : `Here stands ${what}.`);
    return found as T;
  };
export const optional =
  <T>(read: Read<T>, otherwise: T): Read<T> =>
  (node, file) =>
    missing(node) ? otherwise : read(node, file);

export const name = value('name of up to 100 signs', text => (text && text.length <= 100 ? text : undefined));
export const text = value('text', text => text || undefined);

/** A list; where there is only one value, it can stand alone. */
export const list =
  <T>(read: Read<T>): Read<T[]> =>
  (node, file) =>
    missing(node) ? [] : (isSeq(node) ? (node.items as Node[]) : [node]).map(item => read(item, file));

/** A list of names, each of which may stand there once. */
export const names: Read<string[]> = (node, file) => {
  const found = list(name)(node, file);
  for (const [at, one] of found.entries()) {
    if (one && found.indexOf(one) < at)
      file.refuse(isSeq<Node>(node) ? node.items[at] : node, `"${one}" stands there twice.`);
  }
  return found;
};
/** A value with its line, for faults that are found later: in the whole file, or by the database. */
export const placed =
  <T>(read: Read<T>): Read<{ line: number; value: T }> =>
  (node, file) => ({ line: file.lineOf(node), value: read(node, file) });

export interface Entry<T> {
  name: string;
  line: number;
  value: T;
}
/** Names with what belongs to each. */
export const named =
  <T>(read: Read<T>): Read<Entry<T>[]> =>
  (node, file) => {
    if (missing(node)) return [];
    if (!isMap<Node, Node>(node)) {
      file.refuse(node, 'Here stand names, each on a line of its own and followed by a colon.');
      return [];
    }
    return node.items.map(({ key, value }) => ({
      name: name(key, file),
      line: file.lineOf(key),
      value: read(value, file),
    }));
  };
/** A record: the fields that it can have, by the names that the file gives them. */
export const record =
  <F extends Fields>(fields: F): Read<Values<F>> =>
  (node, file) => {
    const found: Record<string, Node | null> = {};
    if (isMap<Node, Node>(node)) {
      for (const { key, value } of node.items) {
        const field = typed(key) ?? '';
        if (Object.hasOwn(fields, field)) found[field] = value;
        else file.refuse(key, `"${field}" is not known here. There can be: ${Object.keys(fields).join(', ')}.`);
      }
    } else if (!missing(node)) file.refuse(node, `Here stand: ${Object.keys(fields).join(', ')}.`);
    return Object.fromEntries(
      Object.entries(fields).map(([field, read]) => {
        const before = file.faults.length;
        const value = read(found[field], file);
        // A field that is missing has no line: the fault is told with the line of its record.
        if (!found[field]) {
          for (const fault of file.faults.slice(before))
            Object.assign(fault, { line: file.lineOf(node), text: `"${field}" is missing.` });
        }
        return [field, value];
      }),
    ) as Values<F>;
  };
