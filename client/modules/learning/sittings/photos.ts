/** Photos of answers. They upload while the student goes on, and after the page was closed, from the phone's copy. */
import { readStoredList, toStoredList } from '../../../../contract/attachments.ts';
import { limits } from '../../../../contract/paper.ts';
import { photoModule } from '../../../../contract/services/exams.ts';
import { connection } from '../../../frame/server.ts';
import { type Composer, createComposer } from '../../../kit/composer.ts';
import { draftsNamed } from '../../../kit/drafts.ts';
import { wait } from '../../../kit/draw.ts';
import { save } from '../answering/answers.ts';
import { clock } from '../answering/clock.ts';
import { photoDraft, readAnswer } from '../answering/stored-answers.ts';

/** The photos of one answer. */
interface Photos {
  composer: Composer;
  /** Hears of every new list. `taken`: the server's time when they were added, however long they took to arrive. */
  changed(files: string, taken: number): void;
}
const open = new Map<string, Photos>();

/**
 * The photos of a question. `changed` hears of every new list, and also when the first photo is added: that begins the
 * answer, before the photo has arrived.
 */
export function photosOf(question: string, files: string, changed: Photos['changed']) {
  const found = open.get(question);
  if (found) {
    found.changed = changed;
    return found.composer;
  }
  let lastList = toStoredList(readStoredList(files));
  let taken: number | undefined;
  const composer = createComposer({
    module: photoModule,
    // Whoever sits at a computer has taken the photos with a phone.
    sources: WEB ? ['gallery'] : ['camera', 'gallery'],
    draft: photoDraft + question,
    saved: {
      files: readStoredList(files),
      changed() {
        const { busy, files } = photos.composer;
        const begins = busy && taken === undefined;
        const time = taken ?? clock.now();
        taken = busy ? time : undefined;
        const list = toStoredList(files.slice(0, limits.files));
        // An upload can end twice, after a retry: the same list would count as given now.
        if (list === lastList && !begins) return;
        lastList = list;
        photos.changed(list, time);
      },
    },
  });
  // Photos that an earlier run of the page left belong to the answer of then.
  if (composer.busy) taken = 0;
  const photos: Photos = { composer, changed };
  open.set(question, photos);
  return composer;
}
/** Questions with photos that have not reached the server. */
export const questionsWithPhotosLeft = () => draftsNamed(photoDraft).map(name => name.split(' ')[0]!);

/** Photos that arrive when their paper is closed are added to the answer as it was last given. */
export async function addToKept(question: string, files: string) {
  const entry = await readAnswer(question);
  if (entry) save({ question, sheet: entry.sheet, given: entry.given, files });
}
/** Goes on with photos that an earlier run of the page left. */
export async function sendLeftPhotos() {
  for (const question of questionsWithPhotosLeft()) {
    const entry = await readAnswer(question);
    if (entry && !open.has(question))
      photosOf(question, entry.files ?? '', files => {
        void addToKept(question, files);
      });
  }
  for (let pauseMs = 3000; [...open.values()].some(({ composer }) => composer.busy); pauseMs *= 2) {
    await wait(pauseMs);
    if (connection.online) retryPhotos();
  }
}
export function retryPhotos() {
  for (const { composer } of open.values()) composer.retry();
}
/** Forgets the photos that have arrived: when the paper is opened again they come from the server. */
export function closePhotos() {
  for (const [question, { composer }] of open) {
    if (!composer.busy) open.delete(question);
  }
}
