/**
 * Draws texts in which people can tap web addresses. Messages, posts and notices can also have the HTML tags that
 * `sanitise` allows.
 */
import { html, type TemplateResult } from 'lit-html';
import { unsafeHTML } from 'lit-html/directives/unsafe-html.js';
import { linksToTap } from '../../contract/links.ts';
import { sanitise } from '../../contract/sanitise.ts';
import { tell } from '../frame/shell.ts';
import { settings } from './settings.ts';

/** Opens a tapped link outside the app. */
function follow(event: Event) {
  const link = (event.target as Element).closest('a');
  if (!link) return;
  event.preventDefault();
  const address = link.getAttribute('href');
  if (address) tell('openBrowser', address);
}

const escapeText = (text: string) => text.replace(/&/g, '&amp;').replace(/</g, '&lt;').replace(/>/g, '&gt;');
function withLinks(text: string) {
  let shown = '';
  let end = 0;
  for (const { at, typed, address } of linksToTap(text, settings)) {
    const target = escapeText(address).replace(/"/g, '&quot;');
    shown += `${escapeText(text.slice(end, at))}<a href="${target}">${escapeText(typed)}</a>`;
    end = at + typed.length;
  }
  return shown + escapeText(text.slice(end));
}

/** Parses a text with markup, and keeps only the allowed tags. */
function parseMarkup(text: string) {
  const safe = document.createElement('template');
  // Texts are stored as people typed them, so "&lt;" is shown like that, and not as "<".
  safe.innerHTML = sanitise(text.replace(/&/g, '&amp;'));
  return safe;
}
/** Keeps the allowed tags, and turns the addresses between them into links. */
function markupWithLinks(text: string) {
  if (!/[<&]/.test(text)) return withLinks(text);
  const safe = parseMarkup(text);
  const walker = document.createTreeWalker(safe.content, NodeFilter.SHOW_TEXT);
  // All texts are collected first: the walker would lose its way when they are replaced.
  const textNodes: Text[] = [];
  while (walker.nextNode()) textNodes.push(walker.currentNode as Text);
  for (const node of textNodes) {
    if (node.parentElement?.closest('a')) continue;
    const withItsLinks = document.createElement('template');
    withItsLinks.innerHTML = withLinks(node.data);
    node.replaceWith(withItsLinks.content);
  }
  return safe.innerHTML;
}

/** Texts that were drawn before. A screen is drawn again and again, mostly with the same texts. */
const cachedTexts = new Map<string, TemplateResult>();
const mostCachedTexts = 2000;
/**
 * Draws a text as it was typed, with its links. People see tags as text, unless `markup` allows them, as in messages,
 * posts and notices.
 */
export function richText(text: string, { markup = false } = {}): TemplateResult {
  const key = `${markup}${text}`;
  let drawnText = cachedTexts.get(key);
  if (!drawnText) {
    drawnText = html`<span class="rich" @click=${follow}>${unsafeHTML(markup ? markupWithLinks(text) : withLinks(text))}</span>`;
    if (cachedTexts.size > mostCachedTexts) cachedTexts.clear();
    cachedTexts.set(key, drawnText);
  }
  return drawnText;
}

/** A text without its tags, for a preview in one line. */
export function plainText(text: string): string {
  if (!/[<&]/.test(text)) return text;
  return parseMarkup(text).content.textContent ?? '';
}
