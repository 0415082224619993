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

const state = store({ current: '', designs: [] as readonly string[], chosen: '' });

async function choose() {
  const { chosen: design } = state;
  if (!design) return say('Please select design');
  if (!(await askSure(`Design: ${design}`))) return;
  if (await save(server.chooseDesign({ design }))) Object.assign(state, { current: design, designs: [] });
}

async function read() {
  const reply = await ask(server.design(), { coversPage: true });
  if (reply) Object.assign(state, { current: reply.design, designs: readDesigns(reply.choice) });
  return !!reply;
}

const screen: Screen = {
  title: 'Design',
  cssClass: 'website',
  full: true,
  refresh: read,
  actions: () => (state.designs.length ? [{ label: 'Save', run: choose }] : []),
  view: () => html`<div class="form">
    ${state.current ? html`<p class="card theme"><b>Theme Name</b> ${state.current} ${icon('check')}</p>` : ''}
    ${
      state.designs.length
        ? html`<span class="choices" role="radiogroup" aria-label="Designs">${state.designs.map(
            design =>
              html`<button type="button" role="radio" aria-checked=${design === state.chosen} @click=${() => {
                state.chosen = design;
              }}>${design}</button>`,
          )}</span>`
        : ''
    }
    <button class="main soft" @click=${() => showSite(state.chosen || undefined)}>${icon('globe')}Preview</button>
    <section class="note"><h2>Note:</h2><ol>
      <li>Preview shows your website in a browser, in the design that you have picked.</li>
      <li>Design goes live within 4 hours.</li>
      <li>Design once confirmed, can not be changed.</li>
      <li>Contact customer support for any assistance.</li></ol></section></div>`,
};
export async function showDesign() {
  state.chosen = '';
  if (await read()) go(screen);
}
