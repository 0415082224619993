/**
 * Sends the files that people have uploaded, so that no browser runs them as a page of this site: anybody could upload a
 * page with a script.
 */
import { createReadStream } from 'node:fs';
import { stat } from 'node:fs/promises';
import type { FastifyInstance, FastifyReply, FastifyRequest } from 'fastify';
import { type CookieNames, cookieReaders } from './cookies.ts';
import { minute, now } from './domain/clock.ts';
import { fileOf, mayRead, pathOf, pictureType, previewPathOf, type StoredFile } from './domain/files.ts';
import { logoOf } from './domain/logo.ts';
import { idOfKey, signedKey } from './domain/secrets.ts';
import { isOnWebsite } from './domain/website.ts';
import { settings } from './settings.ts';

/** How long an outside document viewer can download a file with its ticket. */
const ticketLife = 10 * minute;
const ticketKind = 'viewer';
/** A ticket has the time at which it ends, and the id of its file. */
const ticketFor = (file: StoredFile) => signedKey(ticketKind, `${now() + ticketLife} ${file.id}`);
function isTicketFor(id: string, ticket: string) {
  const [end, fileId] = (idOfKey(ticketKind, ticket) ?? '').split(' ');
  return fileId === id && Number(end) > now();
}

interface FileAddress {
  Params: { id: string };
}
export async function serveDownloads(server: FastifyInstance, cookies: CookieNames) {
  const { sessionIn } = cookieReaders(cookies);

  /** The file with an id, if the sender of the request can read it. */
  const readableFile = (request: FastifyRequest, id: string) => {
    const file = fileOf(id);
    if (!file) return undefined;
    const isReadable = mayRead(sessionIn(request), file) || isOnWebsite(file);
    return isReadable ? file : undefined;
  };
  const onlyPicture = (file: StoredFile | undefined) => (file && pictureType.test(file.type) ? file : undefined);
  server.get<FileAddress>('/Upload/download/:id', async (request, reply) =>
    sendFile(reply, readableFile(request, request.params.id)),
  );
  // A document viewer on another site has no session. It gets a ticket, with which it can download this one file.
  server.get<FileAddress>('/Upload/viewer/:id', async (request, reply) => {
    const file = readableFile(request, request.params.id);
    // When the app gets no ticket, it downloads the file instead.
    if (!file || !settings.viewer) return reply.code(204).send();
    return reply.header('Cache-Control', 'no-store').send({ viewer: settings.viewer, ticket: ticketFor(file) });
  });
  server.get<FileAddress & { Querystring: { ticket?: string } }>('/Upload/downloadWeb/:id', async (request, reply) => {
    const { id } = request.params;
    const hasTicket = isTicketFor(id, String(request.query.ticket ?? ''));
    return sendFile(reply, hasTicket ? fileOf(id) : readableFile(request, id));
  });
  // Pages ask for the photo of a person as "f12.jpeg".
  server.get<FileAddress>('/Upload/downloadImg/:id', async (request, reply) => {
    return sendFile(reply, onlyPicture(readableFile(request, request.params.id.replace(/\.jpeg$/, ''))));
  });
  // Everybody can see the logo of an institute, like its website. Pages ask for the logo of institute 12 as "12.jpeg".
  server.get<FileAddress>('/School/downloadOrg/:id', (request, reply) => {
    const logo = logoOf(Number.parseInt(request.params.id, 10) || 0);
    if (!logo) return reply.code(404).send();
    return reply
      .headers({ 'Cache-Control': 'max-age=3600', 'X-Content-Type-Options': 'nosniff' })
      .type(logo.type)
      .send(logo.bytes);
  });
  server.get<FileAddress>('/Upload/thumbnail/:id', async (request, reply) => {
    const file = readableFile(request, request.params.id);
    if (file?.preview) return sendFile(reply, file, { preview: true });
    return sendFile(reply, onlyPicture(file));
  });
}

/** Where a download goes on: the header "bytes=500-" means that the device already has the first 500 bytes. */
const firstByteAsked = (range = '') => Number(/^bytes=(\d{1,15})-$/.exec(range)?.[1] ?? 0);

/** Sends a file so that a browser saves or shows it but never runs it. Without a file the status is 404. */
async function sendFile(reply: FastifyReply, file: StoredFile | undefined, { preview = false } = {}) {
  const path = file && (preview ? previewPathOf(file.id) : pathOf(file.id));
  const stored = path && (await stat(path).catch(() => undefined));
  if (!stored) return reply.code(404).header('Cache-Control', 'no-store').send();
  const start = firstByteAsked(reply.request.headers.range);
  const rangeHeaders: Record<string, string> = { 'Accept-Ranges': 'bytes' };
  // A whole file begins at 0, even if it is empty.
  const isBeyondEnd = start > 0 && start >= stored.size;
  if (isBeyondEnd) return reply.code(416).header('Content-Range', `bytes */${stored.size}`).send();
  if (start) {
    reply.code(206);
    rangeHeaders['Content-Range'] = `bytes ${start}-${stored.size - 1}/${stored.size}`;
  }
  // `encodeURIComponent` throws if a name was cut off within an emoji, which `toWellFormed` mends. It also leaves the
  // signs '()* as they are, which the header doesn't allow.
  const name = encodeURIComponent(file.name.toWellFormed()).replace(
    /['()*]/g,
    sign => `%${sign.charCodeAt(0).toString(16).toUpperCase()}`,
  );
  return reply
    .headers({
      'Content-Type': preview ? 'image/jpeg' : file.type,
      ...rangeHeaders,
      'Content-Length': stored.size - start,
      'Content-Disposition': `attachment; filename*=UTF-8''${name}`,
      'Content-Security-Policy': "default-src 'none'; sandbox",
      'X-Content-Type-Options': 'nosniff',
      // The file of an id never changes, so browsers can cache it for ever.
      'Cache-Control': 'private, max-age=31536000, immutable',
    })
    .send(createReadStream(path, { start }));
}
