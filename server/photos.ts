/**
 * Receives what teachers draw on photos of answers. The new picture replaces the student's photo, which stays stored.
 */
import { Readable } from 'node:stream';
import type { FastifyInstance } from 'fastify';
import { type Drawing, drawingReply, photoModule, readDrawing } from '../contract/services/exams.ts';
import { type CookieNames, cookieReaders } from './cookies.ts';
import type { Caller } from './domain/accounts.ts';
import { hasRoom } from './domain/budget.ts';
import { now } from './domain/clock.ts';
import { replacePhoto } from './domain/exam-answers.ts';
import { keepFile, receiveFile, removeFile, removeUnusedFiles } from './domain/files.ts';
import { sittingByKey } from './domain/sittings.ts';
import { log } from './log.ts';

/** The bytes of a JPEG from its data address, "data:image/jpeg;base64,...". Undefined for anything else. */
function readPicture(address = '') {
  const [, data] = /^data:image\/jpeg;base64,([\w+/ =]+)$/.exec(address) ?? [];
  // Some pages don't escape the form's field, so each "+" arrives as a blank.
  const bytes = Buffer.from((data ?? '').replaceAll(' ', '+'), 'base64');
  const isJpeg = bytes.subarray(0, 3).toString('hex') === 'ffd8ff';
  return isJpeg ? bytes : undefined;
}

/** Replaces a photo by the teacher's picture and returns the picture's id, or undefined when it is refused. */
export async function takeDrawing(
  caller: Caller,
  { picture: address, photo = '', sitting: sittingKey = '', question, module }: Partial<Drawing>,
) {
  const picture = readPicture(address);
  const sitting = sittingByKey(caller, sittingKey);
  if (!picture || module !== photoModule || !sitting?.sheet) return undefined;
  // Answers are checked only after the exam: until then the student can still change them.
  if (now() < sitting.exam.ends) return undefined;
  if (!hasRoom(caller, picture.length)) return undefined;
  const received = await receiveFile(Readable.from(picture));
  const about = { name: 'checked.jpg', type: 'image/jpeg', module: photoModule };
  const id = await keepFile(received, caller, about);
  const isReplaced = replacePhoto(sitting.sheet, Number(question), photo, { id, size: picture.length });
  if (!isReplaced) {
    // A colleague has drawn on the photo in the meantime, and the answer has the colleague's picture now.
    removeFile(id);
    return undefined;
  }
  // If the replaced photo was itself a teacher's drawing, no answer uses it any more.
  removeUnusedFiles();
  return id;
}

export async function servePhotos(server: FastifyInstance, cookies: CookieNames) {
  const { callerIn } = cookieReaders(cookies);
  // People who have not signed in are refused before the body is read, because they could send a lot.
  server.addHook('onRequest', async (request, reply) => (callerIn(request) ? undefined : reply.code(401).send()));
  server.addContentTypeParser('application/x-www-form-urlencoded', { parseAs: 'string' }, (_, body, done) =>
    done(null, Object.fromEntries(new URLSearchParams(String(body)))),
  );
  server.post<{ Body: object | undefined }>('/Orvell/uploadCanvas', async (request, reply) => {
    const id = await takeDrawing(callerIn(request)!, readDrawing(request.body ?? {}));
    if (id) return drawingReply(id);
    log('refused', { where: 'drawing' });
    // Like `drawingReply`, but without the id of a picture.
    return reply.code(403).send({ dta: {} });
  });
}
