/** The section "Picture Gallery": the albums, and the pictures of each. */
import { html } from 'lit-html';
import { readStoredList } from '../../../contract/attachments.ts';
import { picturesIn, seenFile } from '../../../contract/services/website.ts';
import { forms } from '../../../contract/website.ts';
import { addPictures } from '../../kit/add-pictures.ts';
import { ask } from '../../kit/ask.ts';
import { hideBrokenPicture } from '../../kit/avatar.ts';
import { previewAddress } from '../../kit/files/addresses.ts';
import { openPictures } from '../../kit/files/gallery.ts';
import { type Received, receivedFile } from '../../kit/files/received.ts';
import { icon } from '../../kit/icons.ts';
import { texts } from '../../kit/messages.ts';
import { createNames } from '../../kit/names.ts';
import { noRows } from '../../kit/no-rows.ts';
import { createReading } from '../../kit/reading.ts';
import { askSure, go, type Screen } from '../../kit/screens.ts';
import { module } from './pictures.ts';
import { save, server } from './server.ts';

interface Album {
  /** The album's key. The list of albums, like others of this kind, calls it `id`. */
  id: string;
  name: string;
  /** The album's first picture, as a stored list. */
  files: string | null;
  /** What `seenFile` has returned for all of its pictures. */
  seen: string;
}
const thumbnail = (id: string) =>
  html`<img src=${previewAddress(id)} alt="" loading="lazy" @error=${hideBrokenPicture}>`;

interface Picture {
  /** The key for `deletePicture`. */
  key: string;
  /** The file, and whether it is already on this device. */
  received: Received;
}
async function loadPictures(album: string): Promise<Picture[] | undefined> {
  const reply = await ask(server.pictures({ album }), { coversPage: true });
  // The reply lists only this album, with its pictures.
  const [albumRow] = reply?.albums ?? [];
  if (!albumRow) return undefined;
  return picturesIn(albumRow).flatMap(({ files, key }) =>
    readStoredList(files).map(file => ({ key, received: receivedFile(file) })),
  );
}

async function showAlbum({ id, name }: Album) {
  const pictures = createReading<readonly Picture[]>();
  const add = () =>
    addPictures(`website album ${id}`, { module, nothingToSend: 'Nothing to save' }, (files, composer) =>
      save(server.addPictures({ album: id, pictures: files }, composer)),
    );
  async function remove({ key }: Picture) {
    if (!(await askSure('Delete: 1 picture', { danger: true }))) return;
    if (await save(server.deletePicture({ picture: key }), texts.deleted)) await pictures.refresh();
  }
  const tiles = (shown: readonly Picture[]) => {
    if (!shown.length) return noRows('picture', { text: 'No pictures yet' });
    const files = shown.map(({ received }) => received);
    const tile = (picture: Picture, index: number) => {
      const { received } = picture;
      const number = index + 1;
      return html`<li class="picture-place">
        <button aria-label="Picture ${number}"
          @click=${() => openPictures(files, received)}>${thumbnail(received.file.id)}</button>
        <button class="tool" aria-label="Delete picture ${number}"
          @click=${() => remove(picture)}>${icon('bin')}</button></li>`;
    };
    return html`<ul class="places" aria-label="Pictures">${shown.map(tile)}</ul>`;
  };
  const albumScreen: Screen = {
    title: name,
    cssClass: 'website',
    hidesMenu: true,
    actions: () => [{ label: 'Add Images', run: add }],
    refresh: pictures.refresh,
    view: () => pictures.view(tiles),
  };
  if (await pictures.open(() => loadPictures(id))) go(albumScreen);
}

const [nameField] = forms.album;
const albums = createNames<Album>({
  rowKind: 'Gallery',
  rule: nameField.rule,
  async add(name, writtenIn) {
    const added = await save(server.addAlbum({ name }, writtenIn));
    return added && { id: added.id, name, files: null, seen: seenFile('') };
  },
  rename: ({ id }, name) => save(server.renameAlbum({ album: id, name })),
  remove: ({ id, seen }) => save(server.deleteAlbum({ album: id, seen }), texts.deleted),
  pictureOf: ({ files }) => readStoredList(files).map(({ id }) => thumbnail(id)),
  open: showAlbum,
});
const loadAlbums = async () => (await ask(server.albums(), { coversPage: true }))?.albums;
const galleryScreen: Screen = {
  title: 'Picture Gallery',
  cssClass: 'website',
  hidesMenu: true,
  /** A row shows its album's first picture, which may have changed while the album was open. */
  refresh: albums.refresh,
  view: albums.view,
};
export async function showGallery() {
  if (await albums.load(loadAlbums)) go(galleryScreen);
}
