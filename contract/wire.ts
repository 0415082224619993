/**
 * The format in which calls travel. A request is a text with one field in each line, and can hold several calls:
 *
 *     c0-scriptName=noticeService
 *     c0-methodName=addNotice
 *     c0-param0=string:Holiday
 *     c0-e1=string:7 A
 *     c0-e2=string:7 B
 *     c0-param1=array:[reference:c0-e1,reference:c0-e2]
 *
 * A reply is a text with one answer in each line, which has the numbers of the request and of the call. The last line
 * here is for a request that failed as a whole:
 *
 *     result 5 0 {"id":"12"}
 *     exception 5 1 {"$type":"Exception","message":"This text is too long."}
 *     failed 5 {"message":"This is too much to be sent at once."}
 *
 * It is parsed as data and never run as a script.
 */

export interface WireCall {
  service: string;
  method: string;
  args: readonly unknown[];
}
/** A boolean as the letter that most methods use for it. */
export const yesOrNoLetter = (value: unknown): 'Y' | 'N' => (value ? 'Y' : 'N');

/** The fields of a request that belong to none of its calls. The server reads only `batchId` and `page`. */
export interface Envelope {
  /** The number of the request. The reply repeats it. */
  batchId: number;
  instanceId?: number;
  /** The address of the page that sends the request. It names the account for which the page was opened. */
  page?: string;
  windowName?: string;
  scriptSessionId?: string;
}
export interface Failure {
  name?: string;
  message: string;
}
export type Answer = { id: number; result: unknown } | { id: number; error: Failure };
export interface WireReply {
  batchId: number;
  answers: Answer[];
  /** Set when the whole request failed, and not one of its calls. */
  failed?: Failure;
}

/** The HTTP header with a request's own key. A phone that got no reply sends the request again with the same key. */
export const callKey = 'idempotency-key';

/** The first line of every reply. A page without this line comes from elsewhere, such as a Wi-Fi's sign-in page. */
export const marker = '//#DWR';

/** Thrown for a request that can't be read, or that exceeds the limits. */
export class WireError extends Error {}
const textTooLong = 'This text is too long.';
export const tooMuch = 'This is too much to be sent at once.';
export const tooMuchAsked = 'This is too much to be answered at once. Please try again.';

/**
 * The most that one request may contain. Arguments can refer to the same value many times. Each reference counts as a
 * value of its own, so that a request of a few bytes can't grow to gigabytes.
 */
export const limits = { values: 20_000, itemsInList: 5000, charactersInText: 100_000, charactersInAll: 2_000_000 };

const encodeText = (text: string) => encodeURIComponent(text.toWellFormed());

/** The key under which a record from the server keeps the name of its class. The name is sent back with the record. */
const className = Symbol('class');

function encodeSimpleValue(value: unknown) {
  if (value == null) return 'null:null';
  if (typeof value === 'string') return `string:${encodeText(value)}`;
  if (typeof value === 'number' || typeof value === 'boolean') return `${typeof value}:${value}`;
  throw new WireError(`A ${typeof value} can't travel.`);
}
/** `addPart` adds a line with the value of a field and returns a reference to that line. */
function encodeRecord(record: { [className]?: string }, addPart: (part: unknown) => string) {
  // A colon would end the name of the class.
  const type = record[className]?.replaceAll(':', '?') ?? 'Object';
  const fields = Object.entries(record).filter(([, value]) => typeof value !== 'function');
  return `Object_${type}:{${fields.map(([name, value]) => `${encodeText(name)}:${addPart(value)}`).join(', ')}}`;
}

export function encodeRequest(calls: readonly WireCall[], envelope: Envelope): string {
  const lines = [
    `callCount=${calls.length}`,
    `windowName=${(envelope.windowName ?? '').replace(/[\r\n]/g, '')}`,
    'nextReverseAjaxIndex=0',
  ];
  /** Counts the lines "c0-e1", "c0-e2" and so on, also from one call to the next. */
  let partCount = 0;
  for (const [index, { service, method, args }] of calls.entries()) {
    const prefix = `c${index}-`;
    /** The names of the lines by the list or record that they hold. Later lines with the same value refer to them. */
    const lineNames = new Map<object, string>();
    const addLine = (name: string, value: unknown) => {
      // For a list or record, `encode` first adds the lines of its parts.
      const text = encode(value, name);
      lines.push(`${name}=${text}`);
    };
    const addPart = (part: unknown) => {
      const name = `${prefix}e${++partCount}`;
      addLine(name, part);
      return `reference:${name}`;
    };
    const encode = (value: unknown, lineName: string) => {
      if (typeof value !== 'object' || value === null) return encodeSimpleValue(value);
      const earlierLine = lineNames.get(value);
      if (earlierLine) return `reference:${earlierLine}`;
      lineNames.set(value, lineName);
      if (value instanceof Date) return `date:${value.getTime()}`;
      return Array.isArray(value) ? `array:[${value.map(addPart).join(',')}]` : encodeRecord(value, addPart);
    };
    lines.push(`${prefix}scriptName=${service}`, `${prefix}methodName=${method}`, `${prefix}id=${index}`);
    for (const [argIndex, arg] of args.entries()) addLine(`${prefix}param${argIndex}`, arg);
  }
  lines.push(
    `batchId=${envelope.batchId}`,
    `instanceId=${envelope.instanceId ?? 0}`,
    `page=${encodeText(envelope.page ?? '')}`,
    `scriptSessionId=${envelope.scriptSessionId ?? ''}`,
  );
  return `${lines.join('\n')}\n`;
}

const decodeText = (text: string) => {
  try {
    return decodeURIComponent(text);
  } catch {
    throw new WireError('A text is not encoded as it should be.');
  }
};

/** Splits a request into its fields. It goes line by line, so that a request with too many lines costs little. */
function fieldsIn(body: string) {
  const fields = new Map<string, string>();
  let lineCount = 0;
  let start = 0;
  while (start < body.length) {
    if (++lineCount > limits.values) throw new WireError(tooMuch);
    const newline = body.indexOf('\n', start);
    const end = newline < 0 ? body.length : newline;
    const equals = body.indexOf('=', start);
    if (equals > start && equals <= end) {
      const valueEnd = body[end - 1] === '\r' ? end - 1 : end;
      fields.set(body.slice(start, equals), body.slice(equals + 1, valueEnd));
    }
    start = end + 1;
  }
  return fields;
}

/** Returns a function that counts a value and returns it. It throws when a request has more values than it may have. */
function valueCounter() {
  let valueCount = 0;
  let characterCount = 0;
  return <T>(value: T) => {
    if (typeof value === 'string') characterCount += value.length;
    if (++valueCount > limits.values || characterCount > limits.charactersInAll) throw new WireError(tooMuch);
    return value;
  };
}
function decodeArgumentText(text: string) {
  // One character is encoded as nine at most, so such a text is too long in any case and is not decoded.
  if (text.length > limits.charactersInText * 9) throw new WireError(textTooLong);
  const value = decodeText(text);
  if (value.length > limits.charactersInText) throw new WireError(textTooLong);
  return value;
}
/** Decodes a value that has no parts. Returns undefined for all other types. */
function decodeSimpleValue(type: string, text: string) {
  switch (type) {
    case 'string':
      return decodeArgumentText(text);
    case 'number':
      return Number(text);
    case 'boolean':
      return text === 'true';
    case 'null':
      return null;
    case 'date':
      return new Date(Number(text));
    default:
      return undefined;
  }
}
/** Decodes the parts of a list, "reference:c0-e1,reference:c0-e2", and adds them to it. */
function fillList(list: unknown[], text: string, decodePart: (reference: string) => unknown) {
  const references = text ? text.split(',', limits.itemsInList + 1) : [];
  if (references.length > limits.itemsInList) throw new WireError('This list is too long.');
  for (const reference of references) list.push(decodePart(reference));
  return list;
}
/** Decodes the parts of a record, "title:reference:c0-e1, text:reference:c0-e2", and adds them to it. */
function fillRecord(record: Record<string, unknown>, text: string, decodePart: (reference: string) => unknown) {
  const parts = text ? text.split(', ') : [];
  for (const part of parts) {
    const colon = part.indexOf(':');
    const field = decodeText(part.slice(0, colon));
    // Setting `__proto__` would let the sender give the record fields that it doesn't have.
    if (field !== '__proto__') record[field] = decodePart(part.slice(colon + 1));
  }
  return record;
}

/** Returns a function that decodes the field with a given name. All values that it decodes count towards the limits. */
function decoderOf(fields: ReadonlyMap<string, string>) {
  const decoded = new Map<string, unknown>();
  const count = valueCounter();
  const decode = (name: string, depth: number): unknown => {
    if (decoded.has(name)) return count(decoded.get(name));
    if (depth > 20) throw new WireError('The arguments are nested too deep.');
    const line = fields.get(name);
    if (line === undefined) throw new WireError(`The field ${name} is missing.`);
    const remember = <T>(value: T) => {
      decoded.set(name, value);
      return count(value);
    };
    const decodePart = (reference: string) => {
      if (!reference.startsWith('reference:')) throw new WireError(`The field ${name} can't be read.`);
      return decode(reference.slice('reference:'.length), depth + 1);
    };

    const colon = line.indexOf(':');
    const type = line.slice(0, colon);
    const text = line.slice(colon + 1);
    const simpleValue = decodeSimpleValue(type, text);
    if (simpleValue !== undefined) return remember(simpleValue);
    if (type === 'reference') return remember(decode(text, depth + 1));
    const withoutBrackets = text.slice(1, -1);
    // A list or record is remembered before its parts are decoded, because they can refer back to it.
    if (type === 'array') return fillList(remember([]), withoutBrackets, decodePart);
    if (type.startsWith('Object_')) return fillRecord(remember({}), withoutBrackets, decodePart);
    throw new WireError(`The field ${name} has no known type.`);
  };
  return (name: string) => decode(name, 0);
}

/**
 * Reads a request. The arguments of a call are decoded when `args` is first read, so a call that is refused before
 * costs next to nothing.
 */
export function decodeRequest(body: string): { calls: WireCall[]; batchId: number; page: string } {
  const fields = fieldsIn(body);
  const decode = decoderOf(fields);
  const numberIn = (name: string) => {
    const text = fields.get(name) ?? '';
    if (!/^\d{1,9}$/.test(text)) throw new WireError(`The field ${name} is missing or is no number.`);
    return Number(text);
  };
  const callCount = numberIn('callCount');
  if (callCount < 1 || callCount > 100) throw new WireError('A request holds 1 to 100 calls.');

  const argsOf = (index: number) => {
    const args: unknown[] = [];
    while (fields.has(`c${index}-param${args.length}`)) args.push(decode(`c${index}-param${args.length}`));
    return args;
  };
  const calls = Array.from({ length: callCount }, (_, index): WireCall => {
    let args: unknown[] | undefined;
    return {
      service: fields.get(`c${index}-scriptName`) ?? '',
      method: fields.get(`c${index}-methodName`) ?? '',
      get args() {
        args ??= argsOf(index);
        return args;
      },
    };
  });
  return { calls, batchId: numberIn('batchId'), page: decodeText(fields.get('page') ?? '') };
}

/**
 * JSON has no dates, so they travel as `{"$date": 1609459200000}`. `JSON.stringify` has already made a text of the date
 * in `value`. The date itself is still in `this`, the record or list that contains it.
 */
function encodeValue(this: unknown, key: string, value: unknown) {
  const raw = (this as Record<string, unknown>)[key];
  if (raw instanceof Date) return { $date: raw.getTime() };
  return value;
}
/** Decodes dates, and records with the name of a class, which travel as `{"$type": "Exception", ...}`. */
function decodeValue(_: string, value: unknown) {
  if (!value || typeof value !== 'object') return value;
  if ('$date' in value) return new Date(value.$date as number);
  if ('$type' in value) {
    const { $type, ...fields } = value;
    return Object.defineProperty(fields, className, { value: $type });
  }
  return value;
}

/**
 * JSON in one line. `JSON.stringify` leaves the line and paragraph separators of Unicode as they are, which people paste
 * with texts from other programs. Installed apps would take them for the end of the answer.
 */
const jsonLine = (value: unknown) =>
  JSON.stringify(value, encodeValue).replace(/[\u2028\u2029]/g, sign => `\\u${sign.charCodeAt(0).toString(16)}`);
export const encodeAnswer = (batchId: number, answer: Answer) =>
  'error' in answer
    ? `exception ${batchId} ${answer.id} ${jsonLine({ $type: 'Exception', ...answer.error })}`
    : `result ${batchId} ${answer.id} ${jsonLine(answer.result ?? null)}`;
export const joinAnswers = (lines: readonly string[]) => `${marker}\n${lines.join('\n')}\n`;
export function encodeReply({ batchId, answers, failed }: WireReply): string {
  const lines = answers.map(answer => encodeAnswer(batchId, answer));
  return joinAnswers(failed ? [...lines, `failed ${batchId} ${jsonLine(failed)}`] : lines);
}

/** Reads the answers to the request `batchId`. Lines that answer another request are ignored. */
export function decodeReply(body: string, batchId: number): WireReply {
  // Parsing is faster without `decodeValue`, which is only needed for dates and names of classes.
  const revive = /"\$(date|type)"/.test(body) ? decodeValue : undefined;
  const reply: WireReply = { batchId, answers: [] };
  for (const line of body.split('\n')) {
    const [, kind, batch, id, json] = /^(result|exception|failed) (\d+) (?:(\d+) )?(.*)$/.exec(line) ?? [];
    // The server answers with the number 0 when it couldn't read the request, which may have been too large.
    const isUnreadRequest = kind === 'failed' && batch === '0';
    if (!kind || (Number(batch) !== batchId && !isUnreadRequest)) continue;
    const value = JSON.parse(json!, revive);
    if (kind === 'failed') reply.failed = value;
    else reply.answers.push(kind === 'result' ? { id: Number(id), result: value } : { id: Number(id), error: value });
  }
  return reply;
}
