/**
 * Reads YAML files that people write by hand. The functions here are combined to describe what a file can contain; each
 * mistake in the file is collected with its line, so that all of them can be reported at once.
 */
import { isMap, isScalar, isSeq, type LineCounter, type Node } from 'yaml';

/** Thrown with all mistakes in a file, a line for each. */
export class FileFaults extends Error {
  constructor(faults: readonly string[]) {
    super(faults.join('\n'));
  }
}

/** Turns a node of the file into a value. Mistakes are added to `file.faults`. */
export type ReadNode<T> = (node: Node | null | undefined, file: ParsedFile) => T;
type Fields = Record<string, ReadNode<unknown>>;
export type ValuesOf<F extends Fields> = { [name in keyof F]: ReturnType<F[name]> };

interface Fault {
  line: number;
  text: string;
}
/** The file that is being read, with the mistakes that were found so far. */
export class ParsedFile {
  readonly faults: Fault[] = [];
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
  /** The same file with a list of mistakes of its own. */
  withoutFaults() {
    return new ParsedFile(this.#lines);
  }
}

/** Whether nothing is written there, as behind the colon of "logo:". */
export const isMissing = (node: Node | null | undefined) => !node || (isScalar(node) && node.value === null);
/** The text of a node exactly as it was typed: "007" stays "007" and doesn't become the number 7. */
const typedText = (node: Node | null | undefined) => {
  if (isMissing(node) || !isScalar(node)) return undefined;
  return typeof node.value === 'string' ? node.value.trim() : (node.source ?? String(node.value)).trim();
};
/**
 * Reads a single value, such as a day. `read` returns undefined for a text that isn't one. The mistake is then reported
 * with the name in `what`, as in: "31 April" is not a day.
 */
export const value =
  <T>(what: string, read: (text: string) => T | undefined): ReadNode<T> =>
  (node, file) => {
    const text = typedText(node);
    const result = text === undefined ? undefined : read(text);
    if (result === undefined) file.refuse(node, text ? `"${text}" is not ${what}.` : `This needs ${what}.`);
    // Undefined after a mistake. Nobody uses that value, because a file with mistakes is refused as a whole.
    return result as T;
  };
export const optional =
  <T>(read: ReadNode<T>, defaultValue: T): ReadNode<T> =>
  (node, file) =>
    isMissing(node) ? defaultValue : read(node, file);

export const name = value('a name of up to 100 letters', text => (text && text.length <= 100 ? text : undefined));
export const text = value('a text', text => text || undefined);

/** A list of values. A list with one value can be written without brackets. */
export const list =
  <T>(read: ReadNode<T>): ReadNode<T[]> =>
  (node, file) => {
    if (isMissing(node)) return [];
    const items = isSeq(node) ? (node.items as Node[]) : [node];
    return items.map(item => read(item, file));
  };

/** A list of names without duplicates. */
export const nameList: ReadNode<string[]> = (node, file) => {
  const allNames = list(name)(node, file);
  for (const [index, listedName] of allNames.entries()) {
    const isDuplicate = listedName && allNames.indexOf(listedName) < index;
    if (isDuplicate) file.refuse(isSeq<Node>(node) ? node.items[index] : node, `"${listedName}" is listed twice.`);
  }
  return allNames;
};
/** A value together with its line, for checks that come later and have to name the line. */
export const withLine =
  <T>(read: ReadNode<T>): ReadNode<{ line: number; value: T }> =>
  (node, file) => ({ line: file.lineOf(node), value: read(node, file) });

/** Reads the value of a name or field. `faultIfMissing` is reported when there is no value, but `read` needs one. */
function readPart<T>(read: ReadNode<T>, node: Node | null | undefined, file: ParsedFile, faultIfMissing: Fault) {
  if (node) return read(node, file);
  // What `read` itself reports here is dropped: it can't say which value is missing, nor in which line.
  const trial = file.withoutFaults();
  const defaultValue = read(node, trial);
  if (trial.faults.length) file.faults.push(faultIfMissing);
  return defaultValue;
}

export interface Entry<T> {
  name: string;
  line: number;
  value: T;
}
/** Names, each followed by a colon and its value, as "Annual Fee: 3000". */
export const namedEntries =
  <T>(read: ReadNode<T>): ReadNode<Entry<T>[]> =>
  (node, file) => {
    if (isMissing(node)) return [];
    if (!isMap<Node, Node>(node)) {
      file.refuse(node, 'This needs names, each on a line of its own and followed by a colon and a space.');
      return [];
    }
    return node.items.map(({ key, value }) => {
      const entry = { name: name(key, file), line: file.lineOf(key) };
      // In "{ Annual Fee: 3,000 }" the comma ends the amount, and makes "000" a name without a value.
      const fault = { line: entry.line, text: `"${entry.name}" has no value.` };
      return { ...entry, value: readPart(read, value, file, fault) };
    });
  };
/** A record with these fields. Each is a function that reads the field's value. */
export const record =
  <F extends Fields>(fields: F): ReadNode<ValuesOf<F>> =>
  (node, file) => {
    const nodes: Record<string, Node | null> = {};
    if (isMap<Node, Node>(node)) {
      for (const { key, value } of node.items) {
        const field = typedText(key) ?? '';
        if (Object.hasOwn(fields, field)) nodes[field] = value;
        else file.refuse(key, `"${field}" is not known here. There can be: ${Object.keys(fields).join(', ')}.`);
      }
    } else if (!isMissing(node)) file.refuse(node, `This needs lines for: ${Object.keys(fields).join(', ')}.`);
    return Object.fromEntries(
      Object.entries(fields).map(([field, read]) => {
        const fault = { line: file.lineOf(node), text: `"${field}" is missing.` };
        return [field, readPart(read, nodes[field], file, fault)];
      }),
    ) as ValuesOf<F>;
  };
