/**
 * Files open over the page in the web edition. What somebody sent never runs: texts are shown as text, and a frame holds
 * a PDF, or the page of a viewer that has its own address.
 */
import { html } from 'lit-html';
import { extensionOf, fileKind } from '../../contract/files.ts';
import { typeOf } from '../device/types.ts';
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
let before: HTMLElement | undefined;
function open(shown: Partial<typeof state>) {
  const active = document.activeElement as HTMLIFrameElement | null;
  if (!state.kind) before = (active?.contentDocument?.activeElement ?? active ?? undefined) as HTMLElement | undefined;
  clearTimeout(again);
  if (shown.local) forget(state.local);
  Object.assign(state, shown);
  // Keys are for what is shown: blank pauses a video, and arrows move a text.
  const find = (what: string) => document.querySelector<HTMLElement>(`.document ${what}`);
  void drawn().then(() => (find(':is(video, pre)') ?? find('.close'))?.focus());
}
/** Answers false when there was none. */
export function closeDocument() {
  if (!state.kind) return false;
  clearTimeout(again);
  forget(state.local);
  Object.assign(state, { kind: '', content: '', local: '', loading: false });
  void drawn().then(() => before?.focus({ preventScroll: true }));
  return true;
}
/** A download that has just begun still reads it. */
const forget = (address: string) => address && setTimeout(() => URL.revokeObjectURL(address), 60_000);

const save = (name: string, address: string) =>
  Object.assign(document.createElement('a'), { href: address, download: name }).click();

const longest = 1_000_000;
/** Some programs say how they write; older ones use the letters of Western Europe. */
async function textOf(file: Blob) {
  const bytes = new Uint8Array(await file.slice(0, longest).arrayBuffer());
  const marked = { 'ff fe': 'utf-16le', 'fe ff': 'utf-16be' }[
    [...bytes.subarray(0, 2)].map(byte => byte.toString(16)).join(' ')
  ];
  const text = new TextDecoder(marked).decode(bytes);
  const isOlder = !marked && text.slice(0, -3).includes('\ufffd');
  return (isOlder ? new TextDecoder('windows-1252').decode(bytes) : text) + (file.size > longest ? '\n…' : '');
}

const shownAs = (name: string, type: string) =>
  /^image\/(jpeg|png|gif|bmp)$/.test(type)
    ? 'picture'
    : /^(audio|video)\//.test(type) || /audio|video/.test(fileKind(name))
      ? 'player'
      : type === 'application/pdf' && navigator.pdfViewerEnabled
        ? 'pdf'
        : /^text\/(plain|csv)$/.test(type)
          ? 'text'
          : 'none';
/** What a viewer shows where the browser can't. */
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

/** Of quick clicks on several files the last one counts. */
let latest = 0;
/** Opens a file with what there is for it; what nothing here can show is saved. */
export async function showFile(file: Blob, name: string, id = '') {
  const turn = ++latest;
  const type = typeOf(name);
  const kind = shownAs(name, type);
  // An address of a page or drawing would run in a window of its own, as a page of ours: those are bytes.
  const isShown = kind === 'picture' || kind === 'player' || kind === 'pdf';
  const local = URL.createObjectURL(file.slice(0, file.size, isShown ? type : 'application/octet-stream'));
  if (kind === 'picture') return launchGal([{ src: local, name }], 0);
  const text = kind === 'text' ? await textOf(file) : '';
  const viewer = kind === 'none' ? await viewerOf(name, id) : undefined;
  if (turn !== latest) return;
  if (viewer) {
    open({ name, local, id });
    showLMSOvly('2', viewer);
  } else if (kind === 'none' || text.includes('\0')) save(name, local);
  else open({ name, local, id, kind, content: text || local });
}
/** The browser has a player, but not for this. */
async function unplayable() {
  const { name, id, local } = state;
  const viewer = await viewerOf(name, id);
  if (state.local !== local) return;
  if (viewer) showLMSOvly('2', viewer);
  else state.kind = 'none';
}

let again: ReturnType<typeof setTimeout> | undefined;
const page = () => document.getElementById('docIframe') as HTMLIFrameElement | null;
/** Shows an address in the frame. Viewers that are busy answer with nothing: they are asked again, with longer pauses. */
export function showLMSOvly(flag: string, address: string) {
  if (flag !== '2' || !/^https?:/.test(address)) return;
  open({ kind: 'viewer', content: address, loading: true });
  const retry = (pause: number) => {
    again = setTimeout(() => {
      page()?.contentWindow?.location.replace(address);
      retry(pause * 2);
    }, pause);
  };
  retry(3000);
}
function loaded() {
  clearTimeout(again);
  state.loading = false;
}

function content() {
  const { kind, content, name } = state;
  if (kind === 'text') return html`<pre tabindex="0">${content}</pre>`;
  if (kind === 'player') return html`<video src=${content} controls autoplay @error=${unplayable}></video>`;
  if (kind === 'pdf') return html`<iframe title=${name} src=${content}></iframe>`;
  if (kind === 'viewer') {
    return html`<iframe id="docIframe" title=${name} src=${content} @load=${loaded} referrerpolicy="no-referrer"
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
