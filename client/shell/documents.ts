/**
 * Shows files in a layer over the page, in the web edition. A file that somebody sent never runs as a program: texts
 * are shown as text, and a frame holds only a PDF or the page of an online viewer, which has an address of its own.
 */
import { html } from 'lit-html';
import { extensionOf, fileKind } from '../../contract/files.ts';
import { mediaTypeOf } from '../device/media-types.ts';
import { drawn, store } from '../kit/draw.ts';
import { icon } from '../kit/icons.ts';
import { showInGallery } from './gallery.ts';

const state = store({
  name: '',
  /** How the file is shown. Empty when no file is open, and "none" when this browser can't show it. */
  kind: '' as '' | 'text' | 'player' | 'pdf' | 'viewer' | 'none',
  /** The address of what is shown, or the text itself. */
  content: '',
  loading: false,
  /** The address of the file on this device. */
  local: '',
  /** The id of the file if the server has it too, otherwise empty. */
  id: '',
});

/** Loads the page of an online viewer again while the viewer is busy. */
let retryTimer: ReturnType<typeof setTimeout> | undefined;
/** The element that had the focus before the file opened. It can be within the frame of a module. */
let focusBefore: HTMLElement | undefined;
function openLayer(shown: Partial<typeof state>) {
  const active = document.activeElement as HTMLIFrameElement | null;
  if (!state.kind) {
    focusBefore = (active?.contentDocument?.activeElement ?? active ?? undefined) as HTMLElement | undefined;
  }
  clearTimeout(retryTimer);
  // Without `local`, the layer shows the same file in another way.
  const isOtherFile = shown.local !== undefined;
  if (isOtherFile) releaseLater(state.local);
  Object.assign(state, shown);
  // Gives the focus to the content, so that the space key pauses a video and the arrow keys scroll a text.
  const findInLayer = (selector: string) => document.querySelector<HTMLElement>(`.document ${selector}`);
  void drawn().then(() => (findInLayer(':is(video, pre)') ?? findInLayer('.close'))?.focus());
}
/** Returns false when no file was open. */
export function closeDocument() {
  if (!state.kind) return false;
  clearTimeout(retryTimer);
  releaseLater(state.local);
  Object.assign(state, { kind: '', content: '', local: '', loading: false });
  void drawn().then(() => focusBefore?.focus({ preventScroll: true }));
  return true;
}
/** Frees the memory of a file, but only after a minute: a download that has just begun still reads the file. */
function releaseLater(address: string) {
  if (address) setTimeout(() => URL.revokeObjectURL(address), 60_000);
}

function download(name: string, address: string) {
  const link = document.createElement('a');
  link.href = address;
  link.download = name;
  link.click();
}

/** The most bytes of a text that are shown. */
const longestText = 1_000_000;
/** Decodes a text file: UTF-16 if its first two bytes say so, otherwise UTF-8, or the older encoding windows-1252. */
async function textOf(file: Blob) {
  const bytes = new Uint8Array(await file.slice(0, longestText).arrayBuffer());
  const firstBytes = [...bytes.subarray(0, 2)].map(byte => byte.toString(16)).join(' ');
  const utf16 = { 'ff fe': 'utf-16le', 'fe ff': 'utf-16be' }[firstBytes];
  const text = new TextDecoder(utf16).decode(bytes);
  // Bytes that are no UTF-8 become "\ufffd". At the end of a text that was cut off they say nothing: up to three bytes
  // can be left there of a letter that has four.
  const textBeforeCut = text.slice(0, -3);
  const isOlder = !utf16 && textBeforeCut.includes('\ufffd');
  const decoded = isOlder ? new TextDecoder('windows-1252').decode(bytes) : text;
  return file.size > longestText ? `${decoded}\n…` : decoded;
}

function wayToShow(name: string, type: string) {
  if (/^image\/(jpeg|png|gif|bmp)$/.test(type)) return 'picture';
  if (/^(audio|video)\//.test(type) || /audio|video/.test(fileKind(name))) return 'player';
  if (type === 'application/pdf' && navigator.pdfViewerEnabled) return 'pdf';
  return /^text\/(plain|csv)$/.test(type) ? 'text' : 'none';
}
/** The extensions of files that an online viewer can show when the browser can't. */
const viewerExtensions = /^(docx?|xlsx?|pptx?|pps|pdf|avi|mov|mpeg4|mp4)$/;

/** The address at which an online viewer shows a file of the server. Undefined when this deployment has no viewer. */
async function viewerAddressOf(name: string, id: string) {
  if (!id || !viewerExtensions.test(extensionOf(name))) return undefined;
  const files = window.getFileServer(id);
  const answer = await fetch(`${files}/viewer/${id}`, { credentials: 'include' }).catch(() => undefined);
  if (answer?.status !== 200) return undefined;
  const { viewer, ticket } = (await answer.json()) as { viewer: string; ticket: string };
  const page = new URL(viewer);
  page.searchParams.set('url', `${files}/downloadWeb/${id}?ticket=${ticket}`);
  page.searchParams.set('embedded', 'true');
  return page.href;
}

/** Numbers the files that were clicked: after quick clicks on several files, only the last one opens. */
let lastOpening = 0;
/** Shows a file in the gallery, the layer or an online viewer. A file that none of them can show is downloaded. */
export async function showFile(file: Blob, name: string, id = '') {
  const opening = ++lastOpening;
  const type = mediaTypeOf(name);
  const kind = wayToShow(name, type);
  // Opened in a window of its own, an HTML or SVG file would run as a page of this app. Without its type it can't.
  const isSafe = kind === 'picture' || kind === 'player' || kind === 'pdf';
  const local = URL.createObjectURL(file.slice(0, file.size, isSafe ? type : 'application/octet-stream'));
  if (kind === 'picture') return showInGallery([{ src: local, name }], 0);
  const text = kind === 'text' ? await textOf(file) : '';
  const viewer = kind === 'none' ? await viewerAddressOf(name, id) : undefined;
  if (opening !== lastOpening) return releaseLater(local);
  if (viewer) {
    showViewer(viewer, { name, local, id });
    return;
  }
  // No text has a zero character, so such a file is something else in spite of its name.
  const canBeShown = kind !== 'none' && !text.includes('\0');
  if (canBeShown) openLayer({ name, local, id, kind, content: kind === 'text' ? text : local });
  else download(name, local);
}
/** Called when the browser can't play a file. An online viewer may be able to. */
async function showUnplayable() {
  const { name, id, local } = state;
  const viewer = await viewerAddressOf(name, id);
  if (state.local !== local) return;
  if (viewer) showViewer(viewer);
  else state.kind = 'none';
}

const viewerFrame = () => document.getElementById('docIframe') as HTMLIFrameElement | null;
/**
 * Shows the page of an online viewer. A busy viewer may send nothing, so until its page has loaded, it is loaded again
 * after pauses of 3, 6, 12 and more seconds. Without `file`, the page belongs to the file that is open already.
 */
function showViewer(address: string, file?: { name: string; local: string; id: string }) {
  openLayer({ ...file, kind: 'viewer', content: address, loading: true });
  const reloadAfter = (pause: number) => {
    retryTimer = setTimeout(() => {
      viewerFrame()?.contentWindow?.location.replace(address);
      reloadAfter(pause * 2);
    }, pause);
  };
  reloadAfter(3000);
}
/** Called by other pages. Only the flag "2", which shows a web address, asks for something that this app has. */
export function showLMSOvly(flag: string, address: string) {
  if (flag !== '2' || !/^https?:/.test(address)) return;
  showViewer(address, { name: '', local: '', id: '' });
}
function endLoading() {
  clearTimeout(retryTimer);
  state.loading = false;
}

function contentView() {
  const { kind, content, name } = state;
  if (kind === 'text') return html`<pre tabindex="0">${content}</pre>`;
  if (kind === 'player') return html`<video src=${content} controls autoplay @error=${showUnplayable}></video>`;
  if (kind === 'pdf') return html`<iframe title=${name} src=${content}></iframe>`;
  if (kind === 'viewer') {
    return html`<iframe id="docIframe" title=${name} src=${content} @load=${endLoading} referrerpolicy="no-referrer"
      sandbox="allow-scripts allow-same-origin allow-forms allow-popups"></iframe>`;
  }
  return html`<p class="none">This file can't be shown here. Download it to open it.</p>`;
}
export const documentView = () =>
  state.kind
    ? html`<section class="document" role="dialog" aria-modal="true" aria-label=${state.name || 'Document'}>
        <header><b>${state.name}</b>
          ${
            state.local
              ? html`<a class="quiet" href=${state.local} download=${state.name}>${icon('download')}Download</a>`
              : ''
          }
          <button class="close" aria-label="Close" @click=${closeDocument}>${icon('close')}</button></header>
        ${contentView()}${state.loading ? html`<p class="wait" role="status">Loading...</p>` : ''}
      </section>`
    : '';
