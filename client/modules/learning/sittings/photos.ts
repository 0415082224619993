/**
 * The photos of answers. They upload in the background while the student goes on. The phone keeps a copy, so an upload
 * continues even after the page was closed.
 */
import { readStoredList, toStoredList } from '../../../../contract/attachments.ts';
import { limits } from '../../../../contract/paper.ts';
import { photoModule } from '../../../../contract/services/exams.ts';
import { connection } from '../../../frame/server.ts';
import { type Composer, createComposer } from '../../../kit/composer.ts';
import { draftsNamed } from '../../../kit/drafts.ts';
import { wait } from '../../../kit/draw.ts';
import { saveAnswer } from '../answering/answers.ts';
import { clock } from '../answering/clock.ts';
import { photoDraftPrefix, readAnswer } from '../answering/stored-answers.ts';

/** The photos of one answer. */
interface Photos {
  composer: Composer;
  /**
   * Called with each new list. `changedAt` is the server's time when the student added or removed photos, not when an
   * upload ended.
   */
  onChange(files: string, changedAt: number): void;
  /** Shows the photos that the answer has since a change in another window. */
  follow(files: string): void;
}
/** The photos that are on the screen or still uploading, by the id of their question. */
const openPhotos = new Map<string, Photos>();

/**
 * Returns the composer that shows and uploads the photos of a question, whose id is `question`. `onChange` is called
 * with each new list, and also as soon as a photo is added: the answer is then stored before the upload ends.
 */
export function photosOf(question: string, files: string, onChange: Photos['onChange']) {
  const alreadyOpen = openPhotos.get(question);
  if (alreadyOpen) {
    alreadyOpen.onChange = onChange;
    return alreadyOpen.composer;
  }
  const savedPhotos = readStoredList(files);
  let lastList = toStoredList(savedPhotos);
  /** When the photos that are uploading were added. Undefined while none is uploading. */
  let uploadingSince: number | undefined;
  const composer: Composer = createComposer({
    module: photoModule,
    // At a computer, students choose photos that they took with a phone.
    sources: WEB ? ['gallery'] : ['camera', 'gallery'],
    draft: photoDraftPrefix + question,
    saved: {
      files: savedPhotos,
      // If a photo is added at 10:00 and its upload ends at 10:02, `changedAt` is 10:00 both times.
      onChange() {
        const { hasPendingFiles, files: uploadedFiles } = composer;
        const isUploadStarting = hasPendingFiles && uploadingSince === undefined;
        const changedAt = uploadingSince ?? clock.now();
        uploadingSince = hasPendingFiles ? changedAt : undefined;
        const list = toStoredList(uploadedFiles.slice(0, limits.files));
        // After a retry an upload can end twice. The second time nothing has changed, so no new answer is saved.
        if (list === lastList && !isUploadStarting) return;
        lastList = list;
        photos.onChange(list, changedAt);
      },
    },
  });
  // If photos were still uploading when the page was closed, nobody knows when they were added. With the time 0,
  // `saveAnswer` counts them as given right after the question's last answer.
  if (composer.hasPendingFiles) uploadingSince = 0;
  const photos: Photos = {
    composer,
    onChange,
    follow(files) {
      lastList = files;
      composer.followRecord(readStoredList(files));
      if (!composer.hasPendingFiles) uploadingSince = undefined;
    },
  };
  openPhotos.set(question, photos);
  return composer;
}
/** Shows the photos that the student has added or removed in another window. */
export const followPhotos = (question: string, files: string) => openPhotos.get(question)?.follow(files);
/** The ids of the questions whose photos are not uploaded yet. For the draft "exam answer 12 files" this is "12". */
export const questionsWithPhotosLeft = () =>
  draftsNamed(photoDraftPrefix).map(draftEnd => draftEnd.replace(/ files$/, ''));

/** Adds photos to the stored answer, when their upload ends after the paper was closed. */
export async function addToStoredAnswer(question: string, files: string) {
  const answer = await readAnswer(question);
  if (answer) saveAnswer({ question, sheet: answer.sheet, given: answer.given, files });
}
/** Continues the uploads that were not finished when the page was closed. */
export async function sendLeftPhotos() {
  for (const question of questionsWithPhotosLeft()) {
    const answer = await readAnswer(question);
    if (answer && !openPhotos.has(question))
      photosOf(question, answer.files ?? '', files => {
        void addToStoredAnswer(question, files);
      });
  }
  const isUploading = () => [...openPhotos.values()].some(({ composer }) => composer.hasPendingFiles);
  for (let pauseMs = 3000; isUploading(); pauseMs *= 2) {
    await wait(pauseMs);
    if (connection.online) retryPhotos();
  }
}
export function retryPhotos() {
  for (const { composer } of openPhotos.values()) composer.retry();
}
/**
 * Forgets the photos that are uploaded. When the paper is opened again, the server sends these photos with the paper.
 */
export function forgetUploadedPhotos() {
  for (const [question, { composer }] of openPhotos) {
    if (!composer.hasPendingFiles) openPhotos.delete(question);
  }
}
