/** Chooses the website's design. The choice is final, so each design can be previewed. */
import { html } from 'lit-html';
import { readDesigns } from '../../../contract/services/website.ts';
import { ask } from '../../kit/ask.ts';
import { store } from '../../kit/draw.ts';
import { icon } from '../../kit/icons.ts';
import { say } from '../../kit/messages.ts';
import { askSure, go, type Screen } from '../../kit/screens.ts';
import { save, server } from './server.ts';
import { showSite } from './site.ts';

const state = store({
  /** The website's final design. Empty until the office has chosen one. */
  final: '',
  /** The designs on offer. There are none once the final one is chosen. */
  designs: [] as readonly string[],
  /** The design that is selected on the screen, but not saved. */
  selected: '',
});

async function choose() {
  const design = state.selected;
  if (!design) return say('Please select design');
  if (!(await askSure(`Design: ${design}`))) return;
  if (await save(server.chooseDesign({ design }))) Object.assign(state, { final: design, designs: [] });
}

/** Opens the website in the selected design. If none is selected, `showSite` chooses the design. */
const preview = () => showSite(state.selected || undefined);

async function read() {
  const reply = await ask(server.design(), { coversPage: true });
  if (reply) Object.assign(state, { final: reply.design, designs: readDesigns(reply.choice) });
  return !!reply;
}

const designButton = (design: string) =>
  html`<button type="button" role="radio" aria-checked=${design === state.selected} @click=${() => {
    state.selected = design;
  }}>${design}</button>`;
const screen: Screen = {
  title: 'Design',
  cssClass: 'website',
  hidesMenu: true,
  refresh: read,
  actions: () => (state.designs.length ? [{ label: 'Save', run: choose }] : []),
  view: () => html`<div class="form">
    ${state.final ? html`<p class="card theme"><b>Theme Name</b> ${state.final} ${icon('check')}</p>` : ''}
    ${
      state.designs.length
        ? html`<span class="choices" role="radiogroup" aria-label="Designs">${state.designs.map(designButton)}</span>`
        : ''
    }
    <button class="main soft" @click=${preview}>${icon('globe')}Preview</button>
    <section class="note"><h2>Note:</h2><ol>
      <li>Preview shows your website in a browser, in the design that you have picked.</li>
      <li>Design goes live within 4 hours.</li>
      <li>Design once confirmed, can not be changed.</li>
      <li>Contact customer support for any assistance.</li></ol></section></div>`,
};
export async function showDesign() {
  state.selected = '';
  if (await read()) go(screen);
}
