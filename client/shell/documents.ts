/**
 * Files open over the page in the web edition. What somebody sent never runs: texts are shown as text, and a frame holds
 * a PDF, or the page of a viewer that has its own address.
 */
import { html } from 'lit-html';
import { extensionOf, fileKind } from '../../contract/files.ts';
import { mediaTypeOf } from '../device/media-types.ts';
import { drawn, store } from '../kit/draw.ts';
import { icon } from '../kit/icons.ts';
import { launchGal } from './gallery.ts';

const state = store({
  name: '',
  kind: '' as '' | 'text' | 'player' | 'pdf' | 'viewer' | 'none',
  /** What is shown: an address, or the text itself. */
  content: '',
  loading: false,
  /** The file on this device, and its id where the server has it too. */
  local: '',
  id: '',
});

/** What had the focus, also within a module's page. */
let focusBefore: HTMLElement | undefined;
function open(shown: Partial<typeof state>) {
  const active = document.activeElement as HTMLIFrameElement | null;
  if (!state.kind)
    focusBefore = (active?.contentDocument?.activeElement ?? active ?? undefined) as HTMLElement | undefined;
  clearTimeout(retryTimer);
  if (shown.local) forget(state.local);
  Object.assign(state, shown);
  // Keys are for what is shown: blank pauses a video, and arrows move a text.
  const find = (what: string) => document.querySelector<HTMLElement>(`.document ${what}`);
  void drawn().then(() => (find(':is(video, pre)') ?? find('.close'))?.focus());
}
/** Answers false when no file was open. */
export function closeDocument() {
  if (!state.kind) return false;
  clearTimeout(retryTimer);
  forget(state.local);
  Object.assign(state, { kind: '', content: '', local: '', loading: false });
  void drawn().then(() => focusBefore?.focus({ preventScroll: true }));
  return true;
}
/** Not at once: a download that has just begun still reads the file. */
const forget = (address: string) => address && setTimeout(() => URL.revokeObjectURL(address), 60_000);

const save = (name: string, address: string) =>
  Object.assign(document.createElement('a'), { href: address, download: name }).click();

/** Bytes of a text that are shown. */
const longestText = 1_000_000;
/** Some programs say by the first two bytes how a text is written; older ones use the letters of Western Europe. */
async function textOf(file: Blob) {
  const bytes = new Uint8Array(await file.slice(0, longestText).arrayBuffer());
  const marked = { 'ff fe': 'utf-16le', 'fe ff': 'utf-16be' }[
    [...bytes.subarray(0, 2)].map(byte => byte.toString(16)).join(' ')
  ];
  const text = new TextDecoder(marked).decode(bytes);
  const isOlder = !marked && text.slice(0, -3).includes('\ufffd');
  return (isOlder ? new TextDecoder('windows-1252').decode(bytes) : text) + (file.size > longestText ? '\n…' : '');
}

function wayToShow(name: string, type: string) {
  if (/^image\/(jpeg|png|gif|bmp)$/.test(type)) return 'picture';
  if (/^(audio|video)\//.test(type) || /audio|video/.test(fileKind(name))) return 'player';
  if (type === 'application/pdf' && navigator.pdfViewerEnabled) return 'pdf';
  return /^text\/(plain|csv)$/.test(type) ? 'text' : 'none';
}
/** Endings of files that a viewer shows where the browser can't. */
const forViewers = /^(docx?|xlsx?|pptx?|pps|pdf|avi|mov|mpeg4|mp4)$/;

/** The page of a viewer for a file on the server, where this deployment has one. */
async function viewerOf(name: string, id: string) {
  if (!id || !forViewers.test(extensionOf(name))) return undefined;
  const files = window.getFileServer(id);
  const answer = await fetch(`${files}/viewer/${id}`, { credentials: 'include' }).catch(() => undefined);
  if (answer?.status !== 200) return undefined;
  const { viewer, ticket } = (await answer.json()) as { viewer: string; ticket: string };
  const page = new URL(viewer);
  page.searchParams.set('url', `${files}/downloadWeb/${id}?ticket=${ticket}`);
  page.searchParams.set('embedded', 'true');
  return page.href;
}

/** Counts the clicks on files: of quick ones on several files the last one counts. */
let lastOpening = 0;
/** Opens a file with what there is for it; what nothing here can show is saved. */
export async function showFile(file: Blob, name: string, id = '') {
  const opening = ++lastOpening;
  const type = mediaTypeOf(name);
  const kind = wayToShow(name, type);
  // A page or a drawing that somebody sent would run in a window of its own, as a page of ours: its type is left out.
  const isShown = kind === 'picture' || kind === 'player' || kind === 'pdf';
  const local = URL.createObjectURL(file.slice(0, file.size, isShown ? type : 'application/octet-stream'));
  if (kind === 'picture') return launchGal([{ src: local, name }], 0);
  const text = kind === 'text' ? await textOf(file) : '';
  const viewer = kind === 'none' ? await viewerOf(name, id) : undefined;
  if (opening !== lastOpening) return;
  if (viewer) {
    open({ name, local, id });
    showViewer(viewer);
  } else if (kind === 'none' || text.includes('\0')) save(name, local);
  else open({ name, local, id, kind, content: text || local });
}
/** The browser's player can't play this file. */
async function unplayable() {
  const { name, id, local } = state;
  const viewer = await viewerOf(name, id);
  if (state.local !== local) return;
  if (viewer) showViewer(viewer);
  else state.kind = 'none';
}

let retryTimer: ReturnType<typeof setTimeout> | undefined;
const viewerFrame = () => document.getElementById('docIframe') as HTMLIFrameElement | null;
/** Shows the page of a viewer. One that is busy answers with nothing: it is asked again, with longer pauses. */
function showViewer(address: string) {
  open({ kind: 'viewer', content: address, loading: true });
  const retry = (pause: number) => {
    retryTimer = setTimeout(() => {
      viewerFrame()?.contentWindow?.location.replace(address);
      retry(pause * 2);
    }, pause);
  };
  retry(3000);
}
/** For pages of others: a flag other than "2" asks for something that this app does not have. */
export function showLMSOvly(flag: string, address: string) {
  if (flag === '2' && /^https?:/.test(address)) showViewer(address);
}
function viewerLoaded() {
  clearTimeout(retryTimer);
  state.loading = false;
}

function content() {
  const { kind, content, name } = state;
  if (kind === 'text') return html`<pre tabindex="0">${content}</pre>`;
  if (kind === 'player') return html`<video src=${content} controls autoplay @error=${unplayable}></video>`;
  if (kind === 'pdf') return html`<iframe title=${name} src=${content}></iframe>`;
  if (kind === 'viewer') {
    return html`<iframe id="docIframe" title=${name} src=${content} @load=${viewerLoaded} referrerpolicy="no-referrer"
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
        ${content()}${state.loading ? html`<p class="wait" role="status">Loading...</p>` : ''}
      </section>`
    : '';
