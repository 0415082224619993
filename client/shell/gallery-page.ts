/** The full-screen gallery. This script is loaded by `gallery.ts` when somebody opens the first picture. */
import PhotoSwipe from 'photoswipe';
import 'photoswipe/style.css';
import { shareFiles } from '../device/share.ts';
import type { Picture } from './gallery.ts';

let openGallery: PhotoSwipe | undefined;

async function fetchPicture({ src }: Picture) {
  const answer = await fetch(src, { credentials: 'include' });
  if (!answer.ok) throw new Error(`The picture could not be loaded: ${answer.status}`);
  return answer.blob();
}
async function share(picture: Picture) {
  const data = await fetchPicture(picture);
  const name = picture.name ?? `picture.${data.type.split('/').pop()}`;
  await shareFiles([new File([data], name, { type: data.type })]);
}
async function save(picture: Picture) {
  const address = URL.createObjectURL(await fetchPicture(picture));
  Object.assign(document.createElement('a'), { href: address, download: picture.name ?? 'picture' }).click();
  setTimeout(() => URL.revokeObjectURL(address), 60_000);
}

const shareDrawing = 'M9 17v7h14v-7M16 20V7m-5 5 5-5 5 5';
const downloadDrawing = 'M9 21v4h14v-4M16 7v13m-5-5 5 5 5-5';
const buttonIcon = (drawing: string) =>
  `<svg class="pswp__icn" viewBox="0 0 32 32"><path d="${drawing}" fill="none" stroke="#fff" stroke-width="2"/></svg>`;

/** The element that has the focus, also when it is in a module's page. */
function focusedElement() {
  const element = document.activeElement;
  return ((element as HTMLIFrameElement | null)?.contentDocument?.activeElement ?? element) as HTMLElement | null;
}

window.gallery = {
  open(pictures, index) {
    openGallery?.destroy();
    const tapped = focusedElement();
    const gallery = new PhotoSwipe({
      // A picture that couldn't be measured in time has the width and height 0.
      dataSource: pictures.map(({ src, w, h }) => ({ src, width: w || innerWidth, height: h || innerHeight, alt: '' })),
      index,
      bgOpacity: 1,
      closeTitle: 'Close (Esc)',
      zoomTitle: 'Zoom in/out',
      arrowPrevTitle: 'Previous (arrow left)',
      arrowNextTitle: 'Next (arrow right)',
      errorMsg: 'This picture could not be loaded.',
      // The Escape key is the app's back key, which closes the gallery already.
      escKey: false,
      // The library would focus the module's frame. The tapped picture in that frame gets the focus in "destroy" below.
      returnFocus: false,
    });
    gallery.on('uiRegister', () => {
      gallery.ui?.registerElement({
        name: 'share',
        title: 'Share',
        ariaLabel: 'Share',
        order: 8,
        isButton: true,
        html: buttonIcon(shareDrawing),
        onClick: () => {
          void share(pictures[gallery.currIndex]!).catch(() => {});
        },
      });
      if (WEB) {
        gallery.ui?.registerElement({
          name: 'save',
          title: 'Download',
          ariaLabel: 'Download',
          order: 7,
          isButton: true,
          html: buttonIcon(downloadDrawing),
          onClick: () => {
            void save(pictures[gallery.currIndex]!).catch(() => {});
          },
        });
      }
    });
    gallery.on('destroy', () => {
      if (openGallery === gallery) openGallery = undefined;
      tapped?.focus({ preventScroll: true });
    });
    openGallery = gallery;
    gallery.init();
  },
  close() {
    if (!openGallery) return false;
    openGallery.close();
    return true;
  },
};
