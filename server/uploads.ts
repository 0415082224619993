/** The file server: uploads and downloads stream to and from disk. No file ever acts as a page of ours. */
import { createReadStream } from 'node:fs';
import { open, stat } from 'node:fs/promises';
import type { IncomingMessage } from 'node:http';
import { finished } from 'node:stream/promises';
import multipart, { type MultipartFile } from '@fastify/multipart';
import type { FastifyInstance, FastifyReply, FastifyRequest } from 'fastify';
import { isRefused, previewLimit, sizeLimit } from '../contract/uploads.ts';
import { type CookieNames, cookieReaders } from './cookies.ts';
import type { Caller } from './domain/accounts.ts';
import { hasRoom, hold, mayHold } from './domain/budget.ts';
import { minute, now } from './domain/clock.ts';
import {
  type ArrivedFile,
  arrivedAs,
  fileOf,
  isFileUsed,
  keepFile,
  mayRead,
  mayRemove,
  pathOf,
  receiveFile,
  removeFile,
  type StoredFile,
} from './domain/files.ts';
import { logoOf } from './domain/logo.ts';
import { opaque, reveal } from './domain/secrets.ts';
import { isOnWebsite } from './domain/website.ts';
import { log } from './log.ts';
import { settings } from './settings.ts';
import { isDiskFull } from './store/store.ts';

/** Why an upload is not taken, as its sender reads it. */
class UploadRefused extends Error {
  readonly statusCode: number;
  constructor(statusCode: number, message: string) {
    super(message);
    this.statusCode = statusCode;
  }
}

const openAgain = 'Please open your account again.';
const noRoom = 'You have stored as much as one person may. Please ask your institute.';

const unknownType = 'application/octet-stream';
const pictureType = /^image\/(jpeg|png|gif|webp)$/;
/** The type with which a file is sent to its readers. What could run as a page is bytes, which a browser only saves. */
const safeType = (type: string) =>
  pictureType.test(type) || /^((audio|video)\/[\w.+-]+|application\/pdf)$/.test(type) ? type : unknownType;
/** Whether a file begins as pictures do: its sender may call anything a picture. */
async function isPicture(path: string) {
  const file = await open(path);
  try {
    const { buffer } = await file.read(Buffer.alloc(12), 0, 12, 0);
    return /^(\xff\xd8\xff|\x89PNG|GIF8|RIFF.{4}WEBP)/s.test(buffer.toString('latin1'));
  } finally {
    await file.close();
  }
}

/** How long the address of a file for a viewer works. */
const ticketLife = 10 * minute;

export async function serveFiles(server: FastifyInstance, cookies: CookieNames) {
  await server.register(multipart, {
    throwFileSizeLimit: false,
    limits: { fileSize: sizeLimit - 1, files: 2, fields: 10, fieldSize: 1000, parts: 12 },
    // @ts-expect-error the parser's own option: names come as they are
    defParamCharset: 'utf8',
  });

  const { sessionIn, callerIn, senderIn } = cookieReaders(cookies);

  server.post('/Upload/AppUpload', async (request, reply) => {
    try {
      const id = await takeUpload(request, page => senderIn(request, page));
      return { fileIdListBean: [id] };
    } catch (thrown) {
      const error = thrown as Error & { statusCode?: number; code?: string };
      await readRest(request.raw);
      const full = isDiskFull(error);
      const status = full ? 507 : (error.statusCode ?? (request.raw.complete ? 500 : 400));
      log(status < 500 ? 'refused' : 'failed', { where: 'upload', error: status < 500 ? error.message : error });
      const told = full ? 'The server has no room for this file.' : error.message;
      return reply
        .code(status)
        .header('Connection', 'close')
        .send({ fileIdListBean: [], message: status === 500 ? undefined : told });
    }
  });

  // A browser says that all is sent long before the last bytes are here: the device asks whether they still come.
  server.get<{ Params: { try: string } }>('/Upload/arriving/:try', async (request, reply) => {
    const found = uploadsUnderWay.get(request.params.try);
    reply.header('Cache-Control', 'no-store');
    return found ? { bytes: found.socket.bytesRead, complete: found.complete } : reply.code(404).send();
  });

  interface FileAddress {
    Params: { id: string };
  }
  // By GET a link or a picture in a message could remove the files of its reader.
  server.post<FileAddress>('/Upload/RemoveFile/:id', async (request, reply) => {
    const acting = callerIn(request);
    const file = acting && fileOf(request.params.id);
    // A form that was left may ask for the removal of a file that a record has come to use since.
    if (!file || !mayRemove(acting, file) || isFileUsed(file)) return reply.code(404).send();
    removeFile(file.id);
    return reply.code(204).send();
  });

  const readable = (request: FastifyRequest, id: string) => {
    const file = fileOf(id);
    return file && (mayRead(sessionIn(request), file) || isOnWebsite(file)) ? file : undefined;
  };
  server.get<FileAddress>('/Upload/download/:id', async (request, reply) =>
    sendFile(reply, readable(request, request.params.id)),
  );
  /** A viewer has no session: it gets an address for this one file, which works for some minutes. */
  const ticket = 'viewer';
  server.get<FileAddress>('/Upload/viewer/:id', async (request, reply) => {
    const file = readable(request, request.params.id);
    if (!file || !settings.viewer) return reply.code(204).send();
    return reply
      .header('Cache-Control', 'no-store')
      .send({ viewer: settings.viewer, ticket: opaque(ticket, `${now() + ticketLife} ${file.id}`) });
  });
  server.get<FileAddress & { Querystring: { ticket?: string } }>('/Upload/downloadWeb/:id', async (request, reply) => {
    const { id } = request.params;
    const [end, named] = reveal(ticket, String(request.query.ticket ?? ''))?.split(' ') ?? [];
    return sendFile(reply, named === id && Number(end) > now() ? fileOf(id) : readable(request, id));
  });
  server.get<FileAddress>('/Upload/downloadImg/:id', async (request, reply) => {
    const file = readable(request, request.params.id.replace(/\.jpeg$/, ''));
    return sendFile(reply, file && pictureType.test(file.type) ? file : undefined);
  });
  /** The logo of an institute, which everybody may see, as its website. */
  server.get<FileAddress>('/School/downloadOrg/:id', (request, reply) => {
    const logo = logoOf(Number.parseInt(request.params.id, 10) || 0);
    if (!logo) return reply.code(404).send();
    return reply
      .headers({ 'Cache-Control': 'max-age=3600', 'X-Content-Type-Options': 'nosniff' })
      .type(logo.type)
      .send(logo.bytes);
  });
  server.get<FileAddress>('/Upload/thumbnail/:id', async (request, reply) => {
    const file = readable(request, request.params.id);
    return sendFile(reply, file && (file.preview || pictureType.test(file.type)) ? file : undefined, !!file?.preview);
  });
}

/** Reads what is still on its way, but not for long: a sender that is cut off would never hear why it was refused. */
async function readRest(request: IncomingMessage) {
  request.unpipe();
  request.resume();
  await finished(request, { signal: AbortSignal.timeout(20_000) }).catch(() => {});
}

/** The requests of uploads on their way, by the names that devices give to each try. */
const uploadsUnderWay = new Map<string, IncomingMessage>();

/** An upload while it arrives. */
interface Upload {
  request: IncomingMessage;
  /** Nobody, until the page is known for which account it was opened. */
  caller: Caller | undefined;
  /** What the device calls this try; `sent`, below, names the upload itself and stays the same over all tries. */
  attempt: string;
  about: { name: string; type: string; module: string; sent: string; preview?: Buffer };
  file: ArrivedFile | undefined;
  /** Ends the count among the uploads that one person may have at the same time. */
  release(): void;
}
type CallerOfPage = (page: string) => Caller | undefined;

function readField(upload: Upload, name: string, value: string, callerOf: CallerOfPage) {
  if (name === 'try' && !upload.attempt && !uploadsUnderWay.has(value)) {
    upload.attempt = value;
    uploadsUnderWay.set(value, upload.request);
  }
  if (name === 'module') upload.about.module = value.slice(0, 20);
  if (name === 'sent') upload.about.sent = value.slice(0, 100);
  // The address that a browser tells by itself may be cut short, without the account.
  if (name === 'page') upload.caller = callerOf(value);
}
async function takeFile(upload: Upload, caller: Caller, part: MultipartFile) {
  const { about } = upload;
  // Browsers escape only the quotes of a name. Of a long one the ending counts.
  about.name = (part.filename || 'file').replaceAll('%22', '"').slice(-250);
  about.type = safeType(part.mimetype);
  if (isRefused(about.name)) throw new UploadRefused(415, 'File type not supported.');
  if (!mayHold('uploads', caller.phone))
    throw new UploadRefused(429, 'Please wait until your other files have arrived.');
  if (!hasRoom(caller, 0)) throw new UploadRefused(413, noRoom);
  upload.release = hold('uploads', caller.phone);
  upload.file = await receiveFile(part.file);
  if (part.file.truncated) throw new UploadRefused(413, 'Upload Size Limit - 25MB');
  if (pictureType.test(about.type) && !(await isPicture(upload.file.path))) about.type = unknownType;
}
/** The id of this upload when an earlier try has arrived: its reply was lost. */
const arrivedBefore = ({ caller, about }: Upload) => (caller && about.sent ? arrivedAs(caller, about.sent) : undefined);

/** Takes in the file of a request, and answers its id. */
async function takeUpload(request: FastifyRequest, callerOf: CallerOfPage) {
  const upload: Upload = {
    request: request.raw,
    caller: callerOf(request.headers.referer ?? ''),
    attempt: '',
    about: { name: '', type: '', module: '', sent: '' },
    file: undefined,
    release() {},
  };
  let isKept = false;
  try {
    for await (const part of request.parts()) {
      if (part.type === 'field') readField(upload, part.fieldname, String(part.value), callerOf);
      else if (!upload.caller) throw new UploadRefused(401, openAgain);
      else if (part.fieldname === 'preview') {
        const preview = await readPreview(part.file);
        if (part.mimetype === 'image/jpeg') upload.about.preview = preview;
      } else if (arrivedBefore(upload)) part.file.resume();
      else if (upload.file) throw new UploadRefused(400, 'One file at a time.');
      else await takeFile(upload, upload.caller, part);
    }
    const { caller, about, file } = upload;
    if (!caller) throw new UploadRefused(401, openAgain);
    const earlier = arrivedBefore(upload);
    if (earlier) return earlier;
    if (!file?.size) throw new UploadRefused(400, 'This file is empty.');
    if (!hasRoom(caller, file.size)) throw new UploadRefused(413, noRoom);
    const id = await keepFile(file, caller, about);
    isKept = true;
    return id;
  } finally {
    upload.release();
    uploadsUnderWay.delete(upload.attempt);
    if (!isKept) await upload.file?.discard();
  }
}

/** The bytes of a preview, or nothing when there are too many. */
async function readPreview(data: AsyncIterable<Buffer>) {
  const chunks: Buffer[] = [];
  let size = 0;
  for await (const chunk of data) {
    size += chunk.length;
    if (size <= previewLimit) chunks.push(chunk);
  }
  return size && size <= previewLimit ? Buffer.concat(chunks) : undefined;
}

/** The first byte that a device asks for: it has those before it already. */
const firstByteAsked = (range = '') => Number(/^bytes=(\d{1,15})-$/.exec(range)?.[1] ?? 0);

/** Sends a file to be saved or shown, never to run; nothing at all when there is none. */
async function sendFile(reply: FastifyReply, file: StoredFile | undefined, preview = false) {
  const path = file && pathOf(file.id, preview);
  const found = path && (await stat(path).catch(() => undefined));
  if (!found) return reply.code(404).header('Cache-Control', 'no-store').send();
  const start = firstByteAsked(reply.request.headers.range);
  const rangeHeaders: Record<string, string> = { 'Accept-Ranges': 'bytes' };
  if (start >= found.size && start) return reply.code(416).header('Content-Range', `bytes */${found.size}`).send();
  if (start) {
    reply.code(206);
    rangeHeaders['Content-Range'] = `bytes ${start}-${found.size - 1}/${found.size}`;
  }
  const name = encodeURIComponent(file.name.toWellFormed()).replace(/['()*]/g, escape);
  return reply
    .headers({
      'Content-Type': preview ? 'image/jpeg' : file.type,
      ...rangeHeaders,
      'Content-Length': found.size - start,
      'Content-Disposition': `attachment; filename*=UTF-8''${name}`,
      'Content-Security-Policy': "default-src 'none'; sandbox",
      'X-Content-Type-Options': 'nosniff',
      // The bytes of an id never change.
      'Cache-Control': 'private, max-age=31536000, immutable',
    })
    .send(createReadStream(path, { start }));
}
