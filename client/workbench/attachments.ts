/**
 * Files in rows of words, as two earlier editions of the app had them. Each edition is a record of options; what takes
 * in, sends, keeps and fetches the files is what the app has today.
 */
import { html } from 'lit-html';
import { extensionOf, joinName, nameParts, sizeText } from '../../contract/files.ts';
import { pickFiles, takePhoto } from '../device/capture.ts';
import { newName } from '../device/media.ts';
import { fitPicture } from '../device/pictures.ts';
import { tell } from '../frame/shell.ts';
import { store } from '../kit/draw.ts';
import { forget, newOutgoing, type Outgoing, problemOf, send, takeIn } from '../kit/files/outgoing.ts';
import { cancelFetch, fetchFile, openLocal, received } from '../kit/files/received.ts';
import { say } from '../kit/messages.ts';
import { askSure } from '../kit/screens.ts';
import { tabBar } from '../kit/tabs.ts';

interface Edition {
  /** Whether size and kind are looked at before the server does. */
  checks: boolean;
  /** Letters that a file's name may have before its last dot. */
  name: number;
  /** Pixels of a photo's longer side, and its quality. */
  photo: [most: number, quality: number];
  /** Asks before a file travels. */
  asks: boolean;
}
const editions = {
  Earlier: { checks: true, name: 40, photo: [1200, 0.8], asks: false },
  First: { checks: false, name: 60, photo: [600, 0.9], asks: true },
} satisfies Record<string, Edition>;

const state = store({ edition: 'Earlier' as keyof typeof editions, items: [] as readonly Outgoing[] });
const edition = (): Edition => editions[state.edition];
const mayTravel = async (name: string) => !edition().asks || askSure(`Transfer: ${name}`);

async function take(group: 'pictures' | 'documents', file: Blob, full: string) {
  const { name, extension } = nameParts(full);
  const item = newOutgoing(group, joinName(name.slice(0, edition().name), extension));
  const problem = edition().checks && problemOf(file, item.name);
  if (problem) return say(problem);
  if (!(await mayTravel(item.name))) return;
  state.items = [...state.items, item];
  await takeIn(item, file, 'WORKBENCH');
}
async function photo() {
  const taken = await takePhoto();
  const fitted = taken && (await fitPicture(taken, ...edition().photo));
  if (fitted) await take('pictures', fitted, newName('jpg'));
}
async function documents() {
  for (const file of await pickFiles({ multiple: true })) await take('documents', file, file.name);
}
function remove(item: Outgoing) {
  forget(item);
  state.items = state.items.filter(one => one !== item);
}

const word = (label: string, { name }: { name: string }, run: () => unknown) =>
  html`<button class="chip" aria-label=${`${label}: ${name}`} @click=${run}>${label}</button>`;
const percent = (part: number) => `${Math.ceil(part * 100)}%`;
const row = (file: { name: string; size: number | string }, more: unknown) =>
  html`<li class="words-row">${extensionOf(file.name)} - ${file.name} - ${sizeText(file.size)} ${more}</li>`;

const outgoing = (item: Outgoing) =>
  row(
    item,
    item.state === 'uploading'
      ? html`${percent(item.part)} ${word('Cancel', item, () => item.control?.abort())}`
      : html`${
          item.state === 'sent'
            ? word('Open', item, () => item.data && tell('openFile', item.data, item.name))
            : word('Retry', item, () => send(item, 'WORKBENCH'))
        }${word('Delete', item, () => remove(item))}`,
  );
/** What has arrived, as whoever gets it has it. */
function incoming({ id, name, size, duration }: Outgoing) {
  const one = received({ id, name, size, duration });
  const words = {
    looking: () => '',
    away: () => word('Download', one.file, async () => (await mayTravel(name)) && fetchFile(one, true)),
    moving: () => html`${percent(one.part)} ${word('Cancel download', one.file, () => cancelFetch(one))}`,
    here: () => word('Open download', one.file, () => openLocal(one)),
    missing: () => 'File Not Found',
  };
  return row(one.file, words[one.state]());
}

export const attachments = () => html`<section class="card">
  <h2>Attachments of before</h2>
  ${tabBar(Object.keys(editions) as (keyof typeof editions)[], state.edition, name => {
    state.edition = name;
  })}
  <div class="line"><button class="main soft" @click=${photo}>Photo</button>
    <button class="main soft" @click=${documents}>Others</button></div>
  <ul aria-label="Attachments">${state.items.map(outgoing)}</ul>
  <ul aria-label="Download Attachments">${state.items.filter(item => item.state === 'sent').map(incoming)}</ul>
</section>`;
