/**
 * Texts with links that work; those of messages, posts and notices also with the tags that are allowed, without
 * pictures.
 */
import { html, type TemplateResult } from 'lit-html';
import { unsafeHTML } from 'lit-html/directives/unsafe-html.js';
import { sanitise } from '../../contract/sanitise.ts';
import { tell } from '../frame/shell.ts';
import { type Link, linksIn } from './links.ts';
import { settings } from './settings.ts';

/** Links leave the app; others than of the web, mail and phone are dead. */
function follow(event: Event) {
  const link = (event.target as Element).closest('a');
  if (!link) return;
  event.preventDefault();
  const address = link.getAttribute('href');
  if (address) tell('openBrowser', address);
}

/** A word without https:// is an address only with these endings: a text has many words with a dot between them. */
const endings = new Set(
  (
    'com in net org youtube co biz live app info xyz online club site io travel us aisa asia me website store space ' +
    'world shop work tech one gl'
  ).split(' '),
);
const hostEnding = (address: string) => address.split('/')[2]!.split('.').at(-1)!;
/** Of "example.org/notes" it is "org", of "example.org/notes.pdf" it is "pdf". */
const lastEnding = (typed: string) => typed.split('.').at(-1)!.split(/[/-]/)[0]!;
const isLive = ({ typed, address, isBare }: Link) =>
  !isBare || endings.has(settings.linksFiles ? hostEnding(address) : lastEnding(typed));

const escapeText = (text: string) => text.replace(/&/g, '&amp;').replace(/</g, '&lt;').replace(/>/g, '&gt;');
function withLinks(text: string) {
  let shown = '';
  let end = 0;
  for (const { at, typed, address } of linksIn(text).filter(isLive)) {
    const target = escapeText(address).replace(/"/g, '&quot;');
    shown += `${escapeText(text.slice(end, at))}<a href="${target}">${escapeText(typed)}</a>`;
    end = at + typed.length;
  }
  return shown + escapeText(text.slice(end));
}

/** Texts between tags get their links; what stands in a link already stays. */
function toHtml(text: string) {
  if (!/[<&]/.test(text)) return withLinks(text);
  const safe = document.createElement('template');
  safe.innerHTML = sanitise(text.replace(/&/g, '&amp;'));
  const walker = document.createTreeWalker(safe.content, NodeFilter.SHOW_TEXT);
  const found: Text[] = [];
  while (walker.nextNode()) found.push(walker.currentNode as Text);
  for (const node of found) {
    if (node.parentElement?.closest('a')) continue;
    const part = document.createElement('template');
    part.innerHTML = withLinks(node.data);
    node.replaceWith(part.content);
  }
  return safe.innerHTML;
}

const drawn = new Map<string, TemplateResult>();
/**
 * A text as it was typed, with its links: what looks like a tag was meant to be read. `markup`: tags do what they say,
 * in messages, posts and notices.
 */
export function richText(text: string, { markup = false } = {}): TemplateResult {
  const key = `${markup}${text}`;
  let found = drawn.get(key);
  if (!found) {
    found = html`<span class="rich" @click=${follow}>${unsafeHTML(markup ? toHtml(text) : withLinks(text))}</span>`;
    if (drawn.size > 2000) drawn.clear();
    drawn.set(key, found);
  }
  return found;
}

/** The text alone, for a line that shows how something begins. */
export function plainText(text: string): string {
  if (!/[<&]/.test(text)) return text;
  const safe = document.createElement('template');
  safe.innerHTML = sanitise(text.replace(/&/g, '&amp;'));
  return safe.content.textContent ?? '';
}
