/**
 * The plain-call format, both directions. A request is text, one field a line; a reply is text, one answer a line,
 * and is read as data. Pure functions: the client, the server and the tests share them.
 */

export interface WireCall {
  service: string;
  method: string;
  args: readonly unknown[];
}
/** Yes and no. */
export const flag = (value: unknown): 'Y' | 'N' => (value ? 'Y' : 'N');

/** What travels beside the calls of a request. */
export interface Envelope {
  batchId: number;
  instanceId?: number;
  page?: string;
  windowName?: string;
  scriptSessionId?: string;
}
export interface Failure {
  name?: string;
  message: string;
  javaClassName?: string;
}
export type Answer = { id: number; result: unknown } | { id: number; error: Failure };
export interface WireReply {
  batchId: number;
  answers: Answer[];
  /** The whole request failed. */
  failed?: Failure;
}

/** The header with the key of a writing request. It stays the same when the request is sent again for want of a reply. */
export const callKey = 'idempotency-key';

/** The line that every reply has; a body without it is somebody else's page. */
export const marker = '//#DWR';

/** A request that can't be read, or holds more than a request may. */
export class WireError extends Error {}
export const tooMuch = 'This is too much to be sent at once.';
export const tooMuchAsked = 'This is too much to be answered at once. Please try again.';

/**
 * What a request may hold. A value that is named in many places counts as often as it is named: a few bytes can stand
 * for gigabytes.
 */
export const limits = { values: 20_000, list: 5000, text: 100_000, texts: 2_000_000 };

const encodeText = (text: string) => encodeURIComponent(text.toWellFormed());

/** Records that came typed keep their class name, so that they travel back under it. */
const className = Symbol('class');

export function encodeRequest(calls: readonly WireCall[], envelope: Envelope): string {
  const lines = [
    `callCount=${calls.length}`,
    `windowName=${(envelope.windowName ?? '').replace(/[\r\n]/g, '')}`,
    'nextReverseAjaxIndex=0',
  ];
  let elements = 0;
  calls.forEach((call, index) => {
    const prefix = `c${index}-`;
    const seen = new Map<unknown, string>();
    const encode = (value: unknown, line: string): string => {
      if (value == null) return 'null:null';
      if (typeof value === 'string' || value instanceof String) return `string:${encodeText(String(value))}`;
      if (typeof value === 'number') return `number:${value}`;
      if (typeof value === 'boolean') return `boolean:${value}`;
      if (typeof value !== 'object') throw new WireError(`A ${typeof value} can't travel.`);
      const before = seen.get(value);
      if (before) return `reference:${before}`;
      seen.set(value, line);
      if (value instanceof Date) return `date:${value.getTime()}`;
      const refer = (part: unknown) => {
        const name = `${prefix}e${++elements}`;
        lines.push(`${name}=${encode(part, name)}`);
        return `reference:${name}`;
      };
      if (Array.isArray(value)) return `array:[${value.map(refer).join(',')}]`;
      const type = (value as { [className]?: string })[className]?.replaceAll(':', '?') ?? 'Object';
      const fields = Object.entries(value).filter(([, field]) => typeof field !== 'function');
      return `Object_${type}:{${fields.map(([name, field]) => `${encodeText(name)}:${refer(field)}`).join(', ')}}`;
    };
    lines.push(`${prefix}scriptName=${call.service}`, `${prefix}methodName=${call.method}`, `${prefix}id=${index}`);
    call.args.forEach((arg, n) => {
      const name = `${prefix}param${n}`;
      lines.push(`${name}=${encode(arg, name)}`);
    });
  });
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

function fieldsIn(body: string) {
  const fields = new Map<string, string>();
  for (let start = 0, end = 0, lines = 0; start < body.length; start = end + 1) {
    if (++lines > limits.values) throw new WireError(tooMuch);
    end = body.indexOf('\n', start);
    if (end < 0) end = body.length;
    const at = body.indexOf('=', start);
    if (at <= start || at > end) continue;
    fields.set(body.slice(start, at), body.slice(at + 1, body[end - 1] === '\r' ? end - 1 : end));
  }
  return fields;
}

/** Reads values by the names of their fields; all that one request holds share its limits. */
function decoderOf(fields: ReadonlyMap<string, string>) {
  const known = new Map<string, unknown>();
  let values = 0;
  let texts = 0;
  const count = (value: unknown) => {
    if (typeof value === 'string') texts += value.length;
    if (++values > limits.values || texts > limits.texts) throw new WireError(tooMuch);
    return value;
  };
  const decode = (name: string, depth: number): unknown => {
    if (known.has(name)) return count(known.get(name));
    if (depth > 20) throw new WireError('The arguments are nested too deep.');
    const line = fields.get(name);
    if (line === undefined) throw new WireError(`The field ${name} is missing.`);
    const colon = line.indexOf(':');
    const type = line.slice(0, colon);
    const text = line.slice(colon + 1);
    const refer = (word: string) => {
      if (!word.startsWith('reference:')) throw new WireError(`The field ${name} can't be read.`);
      return decode(word.slice(10), depth + 1);
    };
    const keep = <T>(value: T) => {
      known.set(name, value);
      count(value);
      return value;
    };
    const inner = text.slice(1, -1);
    switch (type) {
      case 'string': {
        // A sign takes up to nine bytes, and an emoji two signs.
        const value = text.length > limits.text * 9 ? text : decodeText(text);
        if (value.length > limits.text) throw new WireError('This text is too long.');
        return keep(value);
      }
      case 'number':
        return keep(Number(text));
      case 'boolean':
        return keep(text === 'true');
      case 'null':
        return keep(null);
      case 'date':
        return keep(new Date(Number(text)));
      case 'reference':
        return keep(decode(text, depth + 1));
      case 'array': {
        const list = keep<unknown[]>([]);
        const words = inner ? inner.split(',', limits.list + 1) : [];
        if (words.length > limits.list) throw new WireError('This list is too long.');
        for (const word of words) list.push(refer(word));
        return list;
      }
    }
    if (!type.startsWith('Object_')) throw new WireError(`The field ${name} has no known type.`);
    const record = keep<Record<string, unknown>>({});
    if (inner) {
      for (const part of inner.split(', ')) {
        const at = part.indexOf(':');
        const field = decodeText(part.slice(0, at));
        if (field !== '__proto__') record[field] = refer(part.slice(at + 1));
      }
    }
    return record;
  };
  return (name: string) => decode(name, 0);
}

/** Reads who asks for what. The arguments of a call are decoded when they are looked at: most refusals never do. */
export function decodeRequest(body: string): { calls: WireCall[]; batchId: number; page: string } {
  const fields = fieldsIn(body);
  const decode = decoderOf(fields);
  const whole = (name: string) => {
    const text = fields.get(name) ?? '';
    if (!/^\d{1,9}$/.test(text)) throw new WireError(`The field ${name} is missing or is no number.`);
    return Number(text);
  };
  const callCount = whole('callCount');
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
  return { calls, batchId: whole('batchId'), page: decodeText(fields.get('page') ?? '') };
}

/** Dates and typed records have no form of their own in JSON: they travel as {"$date"} and {"$type"}. */
function encodeValue(this: unknown, key: string, value: unknown) {
  const raw = (this as Record<string, unknown>)[key];
  if (raw instanceof Date) return { $date: raw.getTime() };
  return value;
}
function decodeValue(_: string, value: unknown) {
  if (!value || typeof value !== 'object') return value;
  if ('$date' in value) return new Date(value.$date as number);
  if ('$type' in value) {
    const { $type, ...fields } = value;
    return Object.defineProperty(fields, className, { value: $type });
  }
  return value;
}

export const encodeAnswer = (batchId: number, answer: Answer) =>
  'error' in answer
    ? `exception ${batchId} ${answer.id} ${JSON.stringify({ $type: 'Exception', ...answer.error })}`
    : `result ${batchId} ${answer.id} ${JSON.stringify(answer.result ?? null, encodeValue)}`;
export const joinAnswers = (lines: readonly string[]) => `${marker}\n${lines.join('\n')}\n`;
export function encodeReply({ batchId, answers, failed }: WireReply): string {
  const lines = answers.map(answer => encodeAnswer(batchId, answer));
  return joinAnswers(failed ? [...lines, `failed ${batchId} ${JSON.stringify(failed)}`] : lines);
}

/** Reads the answers of one batch; what names another batch is not for us. */
export function decodeReply(body: string, batchId: number): WireReply {
  const revive = /"\$(date|type)"/.test(body) ? decodeValue : undefined;
  const reply: WireReply = { batchId, answers: [] };
  for (const line of body.split('\n')) {
    const [, kind, batch, id, json] = /^(result|exception|failed) (\d+) (?:(\d+) )?(.*)$/.exec(line) ?? [];
    // A request that was too large to be read has no number.
    if (!kind || (Number(batch) !== batchId && !(kind === 'failed' && batch === '0'))) continue;
    const value = JSON.parse(json!, revive);
    if (kind === 'failed') reply.failed = value;
    else reply.answers.push(kind === 'result' ? { id: Number(id), result: value } : { id: Number(id), error: value });
  }
  return reply;
}
