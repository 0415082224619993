/** Where a composer's attachments come from: the camera, photos, documents and the microphone. */
import { fileKind } from '../../contract/files.ts';
import { pickFiles, takePhoto } from '../device/capture.ts';
import { newName } from '../device/media.ts';
import { fitPicture } from '../device/pictures.ts';
import type { Group, Outgoing } from './files/outgoing.ts';
import { recordInto } from './files/recording.ts';
import { say } from './messages.ts';

export type Source = 'camera' | 'gallery' | 'document' | 'recorder';

/** What the sources need from the composer. */
interface Attaching {
  items(): readonly Outgoing[];
  /** Adds the row of a file that is still to come. */
  add(group: Group, name: string): Outgoing;
  /** Gives a row its file. */
  setFile(item: Outgoing, data: Blob): unknown;
  /** Removes a row that gets no file, and tells the person why. */
  refuse(item: Outgoing, problem: string): void;
}

const maxPictures = 15;
const tooManyPictures = 'You can add upto 15 Photos in one post';

/** Lets the person pick documents. Photos are refused, because only the buttons for photos make them smaller. */
export async function pickDocuments({ multiple = true } = {}) {
  const files = await pickFiles({ multiple });
  const documents = files.filter(({ name }) => fileKind(name) !== 'image');
  if (documents.length < files.length) say('Please upload image using gallery.');
  return documents;
}

/**
 * By source: what a tap on its button does. A source is done as soon as the rows of the picked files are there. Several
 * files can be picked at once only if `multiple` is true.
 */
export function createSources(
  { items, add, setFile, refuse }: Attaching,
  { multiple }: { multiple: boolean },
): Record<Source, () => unknown> {
  const roomForPictures = () => maxPictures - items().filter(({ group }) => group === 'pictures').length;

  async function addPictures(files: readonly Blob[], { maxSide, quality }: { maxSide: number; quality: number }) {
    const room = roomForPictures();
    if (files.length > room) say(tooManyPictures);
    // All rows are added before the first picture is ready, so that they keep the order in which the person picked
    // them.
    const rows = files.slice(0, room).map(file => ({ file, item: add('pictures', newName('jpg')) }));
    for (const { file, item } of rows) {
      const picture = await fitPicture(file, maxSide, quality);
      if (item.removed) continue;
      if (picture) void setFile(item, picture);
      else refuse(item, 'This file is not a picture that can be shown.');
    }
  }

  return {
    async camera() {
      if (roomForPictures() <= 0) return say(tooManyPictures);
      const photo = await takePhoto();
      if (photo) void addPictures([photo], { maxSide: 1000, quality: 1 });
    },
    async gallery() {
      if (roomForPictures() <= 0) return say(tooManyPictures);
      const pictures = await pickFiles({ accept: 'image/*', multiple });
      void addPictures(pictures, { maxSide: 1200, quality: 0.8 });
    },
    async document() {
      for (const file of await pickDocuments({ multiple })) void setFile(add('documents', file.name), file);
    },
    async recorder() {
      if (items().some(({ state }) => state === 'recording')) return;
      const item = add('media', '');
      const sound = await recordInto(item).catch(() => refuse(item, 'The microphone can not be used.'));
      if (sound) await setFile(item, sound);
    },
  };
}
