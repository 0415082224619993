/** The file server: uploads and downloads stream to and from disk. No file ever acts as a page of ours. */
import { createReadStream } from 'node:fs';
import { open, stat } from 'node:fs/promises';
import type { IncomingMessage } from 'node:http';
import { finished } from 'node:stream/promises';
import multipart from '@fastify/multipart';
import type { FastifyInstance, FastifyReply, FastifyRequest } from 'fastify';
import { isRefused, previewLimit, sizeLimit } from '../contract/uploads.ts';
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
import { type Cookies, knownBy } from './known.ts';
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

const noRoom = 'You have stored as much as one person may. Please ask your institute.';

const unknownType = 'application/octet-stream';
const pictureType = /^image\/(jpeg|png|gif|webp)$/;
/** Types that say no more than what a file shows or plays; everything else is bytes. */
const safeType = (type: string) =>
  pictureType.test(type) || /^((audio|video)\/[\w.+-]+|application\/pdf)$/.test(type) ? type : unknownType;
/** Whether a file begins as pictures do: a name and a type are easily written. */
async function isPicture(path: string) {
  const file = await open(path);
  try {
    const { buffer } = await file.read(Buffer.alloc(12), 0, 12, 0);
    return /^(\xff\xd8\xff|\x89PNG|GIF8|RIFF.{4}WEBP)/s.test(buffer.toString('latin1'));
  } finally {
    await file.close();
  }
}

/** For as long as a viewer needs to fetch a file. */
const ticketLife = 10 * minute;

export async function serveFiles(server: FastifyInstance, cookies: Cookies) {
  await server.register(multipart, {
    throwFileSizeLimit: false,
    limits: { fileSize: sizeLimit - 1, files: 2, fields: 10, fieldSize: 1000, parts: 12 },
    // @ts-expect-error the parser's own option: names come as they are
    defParamCharset: 'utf8',
  });

  const { sessionIn, callerIn, senderIn } = knownBy(cookies);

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

  // A device hands over the last bytes long before they are here: it asks whether they still come.
  server.get<{ Params: { try: string } }>('/Upload/arriving/:try', async (request, reply) => {
    const found = uploadsUnderWay.get(request.params.try);
    reply.header('Cache-Control', 'no-store');
    return found ? { bytes: found.socket.bytesRead, complete: found.complete } : reply.code(404).send();
  });

  interface FileAddress {
    Params: { id: string };
  }
  // No GET: pictures and links that somebody sent would remove the files of their reader.
  server.post<FileAddress>('/Upload/RemoveFile/:id', async (request, reply) => {
    const acting = callerIn(request);
    const file = acting && fileOf(request.params.id);
    // A form that was left, or whose reply was lost, may not know that its file has arrived.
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
  /** A viewer has no session: it gets an address of this one file, which ends soon. */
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
  /** For everybody, as the websites are. */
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

/** A sender that is cut off never hears why: what is still on its way is read, but not for long. */
async function readRest(request: IncomingMessage) {
  request.unpipe();
  request.resume();
  await finished(request, { signal: AbortSignal.timeout(20_000) }).catch(() => {});
}

/** Uploads on their way, by what their devices call them. */
const uploadsUnderWay = new Map<string, IncomingMessage>();
async function takeUpload(request: FastifyRequest, callerOf: (page: string) => Caller | undefined) {
  let arrived: ArrivedFile | undefined;
  let kept = false;
  let release = () => {};
  let attempt = '';
  let caller = callerOf(request.headers.referer ?? '');
  const about = { name: '', type: '', module: '', sent: '', preview: undefined as Buffer | undefined };
  const before = () => (caller && about.sent ? arrivedAs(caller, about.sent) : undefined);
  try {
    for await (const part of request.parts()) {
      if (part.type === 'field') {
        const value = String(part.value);
        if (part.fieldname === 'try' && !attempt && !uploadsUnderWay.has(value)) {
          attempt = value;
          uploadsUnderWay.set(attempt, request.raw);
        }
        if (part.fieldname === 'module') about.module = value.slice(0, 20);
        if (part.fieldname === 'sent') about.sent = value.slice(0, 100);
        // Browsers may shorten the address that they tell by themselves.
        if (part.fieldname === 'page') caller = callerOf(value);
      } else if (!caller) throw new UploadRefused(401, 'Please open your account again.');
      else if (part.fieldname === 'preview') {
        const preview = await readPreview(part.file);
        if (part.mimetype === 'image/jpeg') about.preview = preview;
      } else if (before()) part.file.resume();
      else if (arrived) throw new UploadRefused(400, 'One file at a time.');
      else {
        // Browsers escape only the quotes of a name. Of a long one the ending counts.
        about.name = (part.filename || 'file').replaceAll('%22', '"').slice(-250);
        about.type = safeType(part.mimetype);
        if (isRefused(about.name)) throw new UploadRefused(415, 'File type not supported.');
        if (!mayHold('uploads', caller.phone))
          throw new UploadRefused(429, 'Please wait until your other files have arrived.');
        if (!hasRoom(caller, 0)) throw new UploadRefused(413, noRoom);
        release = hold('uploads', caller.phone);
        arrived = await receiveFile(part.file);
        if (part.file.truncated) throw new UploadRefused(413, 'Upload Size Limit - 25MB');
        if (pictureType.test(about.type) && !(await isPicture(arrived.path))) about.type = unknownType;
      }
    }
    if (!caller) throw new UploadRefused(401, 'Please open your account again.');
    const earlier = before();
    if (earlier) return earlier;
    if (!arrived?.size) throw new UploadRefused(400, 'This file is empty.');
    if (!hasRoom(caller, arrived.size)) throw new UploadRefused(413, noRoom);
    const id = await keepFile(arrived, caller, about);
    kept = true;
    return id;
  } finally {
    release();
    uploadsUnderWay.delete(attempt);
    if (!kept) await arrived?.discard();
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

/** From which byte on a device asks: it has the others already. */
const firstByteAsked = (range = '') => Number(/^bytes=(\d{1,15})-$/.exec(range)?.[1] ?? 0);

/** Sends a file to be saved or shown, never to run; nothing at all when there is none. */
async function sendFile(reply: FastifyReply, file: StoredFile | undefined, preview = false) {
  const path = file && pathOf(file.id, preview);
  const found = path && (await stat(path).catch(() => undefined));
  if (!found) return reply.code(404).header('Cache-Control', 'no-store').send();
  const start = firstByteAsked(reply.request.headers.range);
  const rest: Record<string, string> = { 'Accept-Ranges': 'bytes' };
  if (start >= found.size && start) return reply.code(416).header('Content-Range', `bytes */${found.size}`).send();
  if (start) {
    reply.code(206);
    rest['Content-Range'] = `bytes ${start}-${found.size - 1}/${found.size}`;
  }
  const name = encodeURIComponent(file.name.toWellFormed()).replace(/['()*]/g, escape);
  return reply
    .headers({
      'Content-Type': preview ? 'image/jpeg' : file.type,
      ...rest,
      'Content-Length': found.size - start,
      'Content-Disposition': `attachment; filename*=UTF-8''${name}`,
      'Content-Security-Policy': "default-src 'none'; sandbox",
      'X-Content-Type-Options': 'nosniff',
      // An id never stands for other bytes.
      'Cache-Control': 'private, max-age=31536000, immutable',
    })
    .send(createReadStream(path, { start }));
}
