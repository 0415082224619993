/** Photos of answers. They upload while the student goes on, and after the page was closed, from the phone's copy. */
import { readStoredList, toStoredList } from '../../../../contract/attachments.ts';
import { limits } from '../../../../contract/paper.ts';
import { connection } from '../../../frame/server.ts';
import { type Composer, createComposer } from '../../../kit/composer.ts';
import { draftsNamed } from '../../../kit/drafts.ts';
import { wait } from '../../../kit/draw.ts';
import { save } from '../answering/answers.ts';
import { clock } from '../answering/clock.ts';
import { photoDraft, readAnswer } from '../answering/stored-answers.ts';

interface Photos {
  composer: Composer;
  /** `taken`: the server's time when they were added, however long they took to arrive. */
  changed(files: string, taken: number): void;
}
const open = new Map<string, Photos>();

/** The photos of a question; `changed` hears when the first is added, which begins the answer, and of every new list. */
export function photosOf(question: string, files: string, changed: Photos['changed']) {
  const found = open.get(question);
  if (found) {
    found.changed = changed;
    return found.composer;
  }
  let told = toStoredList(readStoredList(files));
  let taken: number | undefined;
  const composer = createComposer({
    module: 'LMSASMTA',
    // Whoever sits at a computer has taken them with a phone.
    sources: WEB ? ['gallery'] : ['camera', 'gallery'],
    draft: photoDraft + question,
    saved: {
      files: readStoredList(files),
      changed() {
        const { busy, files } = own.composer;
        const begins = busy && taken === undefined;
        const time = taken ?? clock.now();
        taken = busy ? time : undefined;
        const list = toStoredList(files.slice(0, limits.files));
        // An upload can end twice, after a retry: what is told again would count as given now.
        if (list === told && !begins) return;
        told = list;
        own.changed(list, time);
      },
    },
  });
  // Those of an earlier run of the page belong to what was given then.
  if (composer.busy) taken = 0;
  const own: Photos = { composer, changed };
  open.set(question, own);
  return composer;
}
/** Questions with photos that have not reached the server. */
export const withPhotosLeft = () => draftsNamed(photoDraft).map(name => name.split(' ')[0]!);

/** Photos whose paper is closed belong to the answer as it was last given. */
export async function addToKept(question: string, files: string) {
  const entry = await readAnswer(question);
  if (entry) save({ question, sheet: entry.sheet, given: entry.given, files });
}
/** Goes on with those of an earlier run of the page. */
export async function sendLeftPhotos() {
  for (const question of withPhotosLeft()) {
    const entry = await readAnswer(question);
    if (entry && !open.has(question))
      photosOf(question, entry.files ?? '', files => {
        void addToKept(question, files);
      });
  }
  for (let pause = 3000; [...open.values()].some(({ composer }) => composer.busy); pause *= 2) {
    await wait(pause);
    if (connection.online) retryPhotos();
  }
}
export function retryPhotos() {
  for (const { composer } of open.values()) composer.retry();
}
/** What is at the server comes from there when the paper is opened again. */
export function closePhotos() {
  for (const [question, { composer }] of open) {
    if (!composer.busy) open.delete(question);
  }
}
