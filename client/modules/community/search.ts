/** Finds pages by a part of their name, also without a network. */
import { html } from 'lit-html';
import { store } from '../../kit/draw.ts';
import { go } from '../../kit/screens.ts';
import { nameContains } from '../../kit/search.ts';
import { searchScreen } from '../../kit/search-screen.ts';
import { pageRow } from './pages.ts';
import { state } from './records.ts';
import { isListed } from './rights.ts';

const search = store({ text: '' });
/** Undefined until something is typed. */
const matchingPages = () => {
  const text = search.text.trim();
  return text ? state.pages.filter(page => isListed(page) && nameContains(page.name, text)) : undefined;
};
const results = () => {
  const pages = matchingPages();
  if (!pages) return html`<p class="hint">Type a part of a page’s name.</p>`;
  if (!pages.length) return html`<p class="hint">No records found</p>`;
  return html`<h2 class="section">GROUPS</h2><ul class="list">${pages.map(page => html`<li>${pageRow(page)}</li>`)}</ul>`;
};

export function openSearch() {
  search.text = '';
  go(
    searchScreen({
      placeholder: 'Search',
      cssClass: 'finding',
      onChange: text => {
        search.text = text;
      },
      view: () => html`<div class="scroll">${results()}</div>`,
    }),
  );
}
