/** Takes the files that people upload. They stream to the disk while they arrive. */
import { open } from 'node:fs/promises';
import type { IncomingMessage } from 'node:http';
import { finished } from 'node:stream/promises';
import multipart, { type Multipart, type MultipartFile } from '@fastify/multipart';
import type { FastifyInstance, FastifyReply, FastifyRequest } from 'fastify';
import { isRefused, previewLimit, sizeLimit } from '../contract/uploads.ts';
import { type CookieNames, cookieReaders } from './cookies.ts';
import type { Caller } from './domain/accounts.ts';
import { hasRoom, hold, mayHold } from './domain/budget.ts';
import {
  type ArrivedFile,
  fileOf,
  findArrivedUpload,
  isFileUsed,
  keepFile,
  mayRemove,
  pictureType,
  receiveFile,
  removeFile,
} from './domain/files.ts';
import { log } from './log.ts';
import { isDiskFull } from './store/store.ts';

/** Ends an upload. The sender reads the message. */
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
/** The type with which a file is stored and sent. Anything that a browser could run gets a type that it only saves. */
const safeType = (type: string) =>
  pictureType.test(type) || /^((audio|video)\/[\w.+-]+|application\/pdf)$/.test(type) ? type : unknownType;
/** Whether the first bytes are those of a picture. The type that the sender gives can be wrong. */
async function isPicture(path: string) {
  const file = await open(path);
  try {
    const { buffer } = await file.read(Buffer.alloc(12), 0, 12, 0);
    return /^(\xff\xd8\xff|\x89PNG|GIF8|RIFF.{4}WEBP)/s.test(buffer.toString('latin1'));
  } finally {
    await file.close();
  }
}

export async function serveUploads(server: FastifyInstance, cookies: CookieNames) {
  await server.register(multipart, {
    throwFileSizeLimit: false,
    // An upload has up to two files: the file itself and its preview. A file has to be smaller than `sizeLimit`.
    limits: { fileSize: sizeLimit - 1, files: 2, fields: 10, fieldSize: 1000, parts: 12 },
    // @ts-expect-error The types lack this option. Without it names such as "ср.pdf" are garbled.
    defParamCharset: 'utf8',
  });

  // `callerIn` needs only the request. `senderIn` also takes the address of the page, which an upload sends in a field.
  const { callerIn, senderIn } = cookieReaders(cookies);

  server.post('/Upload/AppUpload', async (request, reply) => {
    try {
      const id = await takeUpload(request, page => senderIn(request, page));
      // Phones read the id from a list with this name.
      return { fileIdListBean: [id] };
    } catch (error) {
      return reportFailure(request.raw, reply, error as UploadError);
    }
  });

  // A browser reports an upload as sent long before its last bytes have arrived. So the device asks here how many
  // bytes have arrived. It only looks whether the number grows, so other requests on the same connection may count too.
  server.get<{ Params: { try: string } }>('/Upload/arriving/:try', async (request, reply) => {
    const upload = uploadsUnderWay.get(request.params.try);
    reply.header('Cache-Control', 'no-store');
    return upload ? { bytes: upload.socket.bytesRead, complete: upload.complete } : reply.code(404).send();
  });

  // This has to be a POST. With GET, a link or picture in a message could remove files of the person who reads it.
  server.post<{ Params: { id: string } }>('/Upload/RemoveFile/:id', async (request, reply) => {
    const caller = callerIn(request);
    const file = caller && fileOf(request.params.id);
    // When people leave a form, the form removes its files. But a saved record may already use the file.
    if (!file || !mayRemove(caller, file) || isFileUsed(file)) return reply.code(404).send();
    removeFile(file.id);
    return reply.code(204).send();
  });
}

type UploadError = Error & { statusCode?: number; code?: string };
function statusOf(error: UploadError, request: IncomingMessage) {
  if (isDiskFull(error)) return 507;
  if (error.statusCode) return error.statusCode;
  // An incomplete request was cut off on its way, and a malformed one can't be split into its parts. Neither is a fault
  // of the server.
  const isMalformed = /multipart/i.test(error.message);
  return request.complete && !isMalformed ? 500 : 400;
}
/** Tells the sender why an upload has failed. */
async function reportFailure(request: IncomingMessage, reply: FastifyReply, error: UploadError) {
  await readRest(request);
  const status = statusOf(error, request);
  if (status < 500) log('refused', { where: 'upload', error: error.message });
  else log('failed', { where: 'upload', error });
  const reason = isDiskFull(error) ? 'The server has no room for this file.' : error.message;
  // The text of an unexpected error is only for the log.
  const message = status === 500 ? undefined : reason;
  return reply.code(status).header('Connection', 'close').send({ fileIdListBean: [], message });
}
/**
 * Reads the rest of a refused upload, for at most 20 seconds. If the server closed the connection at once, the sender
 * would not get the reply that says why.
 */
async function readRest(request: IncomingMessage) {
  request.unpipe();
  request.resume();
  await finished(request, { signal: AbortSignal.timeout(20_000) }).catch(() => {});
}

/** The requests of uploads that are arriving, by the id that the device gave to this try. */
const uploadsUnderWay = new Map<string, IncomingMessage>();

/** What is known of an upload while it arrives. */
interface Upload {
  request: IncomingMessage;
  /**
   * The account whose page sends the file. The page's address is in the header `referer` and the field "page". Undefined
   * when the sender has no account open.
   */
  caller: Caller | undefined;
  /** The device's id for this try. Each try of the same upload has another one. */
  tryId: string;
  about: {
    name: string;
    type: string;
    /** The part of the app in which the file was attached, such as "CHAT". */
    module: string;
    /** The device's id for the upload, which stays the same when the device tries again. */
    uploadId: string;
    preview?: Buffer;
  };
  file: ArrivedFile | undefined;
  /** Whether the file has its record. Otherwise it is deleted at the end. */
  isKept: boolean;
  /** Has to be called at the end of an upload, because people can have only a few uploads at the same time. */
  release(): void;
}
/** Finds the account for which the page with this address was opened. */
type CallerOfPage = (page: string) => Caller | undefined;

function readField(upload: Upload, field: string, value: string, callerOf: CallerOfPage) {
  // The field "try" has the device's id for this try. An id that another arriving upload has already stays with it.
  if (field === 'try' && !upload.tryId && !uploadsUnderWay.has(value)) {
    upload.tryId = value;
    uploadsUnderWay.set(value, upload.request);
  }
  if (field === 'module') upload.about.module = value.slice(0, 20);
  if (field === 'sent') upload.about.uploadId = value.slice(0, 100);
  // Browsers may shorten the address in the header `referer`, and leave out the account. So the page also sends it.
  if (field === 'page') upload.caller = callerOf(value);
}
async function takeFile(upload: Upload, caller: Caller, part: MultipartFile) {
  const { about } = upload;
  // Browsers send a quote in a name as "%22". Long names are cut at the start, because the extension must stay.
  about.name = (part.filename || 'file').replaceAll('%22', '"').slice(-250);
  about.type = safeType(part.mimetype);
  if (isRefused(about.name)) throw new UploadRefused(415, 'File type not supported.');
  if (!mayHold('uploads', caller.phone))
    throw new UploadRefused(429, 'Please wait until your other files have arrived.');
  // How large the file is will be known only when it has arrived. Then `storeFile` checks the room again.
  if (!hasRoom(caller, 0)) throw new UploadRefused(413, noRoom);
  upload.release = hold('uploads', caller.phone);
  upload.file = await receiveFile(part.file);
  if (part.file.truncated) throw new UploadRefused(413, 'Upload Size Limit - 25MB');
  if (pictureType.test(about.type) && !(await isPicture(upload.file.path))) about.type = unknownType;
}
/** The id of the file if an earlier try of this upload has arrived, and only its reply was lost. */
const idOfEarlierTry = ({ caller, about }: Upload) =>
  caller && about.uploadId ? findArrivedUpload(caller, about.uploadId) : undefined;

/** The bytes of a preview. Undefined when there are none or too many. */
async function readPreview(data: AsyncIterable<Buffer>) {
  const chunks: Buffer[] = [];
  let size = 0;
  for await (const chunk of data) {
    size += chunk.length;
    if (size <= previewLimit) chunks.push(chunk);
  }
  return size && size <= previewLimit ? Buffer.concat(chunks) : undefined;
}

/** Takes one part of an upload: a field, the preview or the file. */
async function takePart(upload: Upload, part: Multipart, callerOf: CallerOfPage) {
  if (part.type === 'field') return readField(upload, part.fieldname, String(part.value), callerOf);
  if (!upload.caller) throw new UploadRefused(401, openAgain);
  if (part.fieldname === 'preview') {
    // A preview of another type is read too, because the next part arrives only after it.
    const preview = await readPreview(part.file);
    if (part.mimetype === 'image/jpeg') upload.about.preview = preview;
    return;
  }
  if (idOfEarlierTry(upload)) {
    // The file is stored already, so its bytes are read and thrown away.
    part.file.resume();
    return;
  }
  if (upload.file) throw new UploadRefused(400, 'One file at a time.');
  await takeFile(upload, upload.caller, part);
}
/** Stores the file of an upload that has arrived, and returns its id. */
async function storeFile(upload: Upload) {
  const { caller, about, file } = upload;
  if (!caller) throw new UploadRefused(401, openAgain);
  const earlier = idOfEarlierTry(upload);
  if (earlier) return earlier;
  if (!file?.size) throw new UploadRefused(400, 'This file is empty.');
  if (!hasRoom(caller, file.size)) throw new UploadRefused(413, noRoom);
  const id = await keepFile(file, caller, about);
  upload.isKept = true;
  return id;
}

/** Takes the file of a request and returns its id. */
async function takeUpload(request: FastifyRequest, callerOf: CallerOfPage) {
  const upload: Upload = {
    request: request.raw,
    caller: callerOf(request.headers.referer ?? ''),
    tryId: '',
    about: { name: '', type: '', module: '', uploadId: '' },
    file: undefined,
    isKept: false,
    release() {},
  };
  try {
    for await (const part of request.parts()) await takePart(upload, part, callerOf);
    return await storeFile(upload);
  } finally {
    upload.release();
    uploadsUnderWay.delete(upload.tryId);
    if (!upload.isKept) await upload.file?.discard();
  }
}
