/** The address of the website, and how the office opens it. */
import { html } from 'lit-html';
import { designs, ticks } from '../../../contract/website.ts';
import { account } from '../../frame/session.ts';
import { tell } from '../../frame/shell.ts';
import { icon } from '../../kit/icons.ts';
import { isDone } from './server.ts';

const address = `${window.OVConfig.website}/site/${account.branch}`;
/** Whether no section is filled in. Some places in `ticks` have an empty name, and are not in use. */
const isEmpty = () => !ticks.some(tick => tick && isDone(tick));
/** Opens the website, or a preview in another design. An empty website can only be opened as a preview. */
export function showSite(design = isEmpty() ? designs[0] : '') {
  const query = design ? `?design=${design}` : '';
  tell('openBrowser', address + query);
}

/** A row that shows the website's address and opens it. */
export const siteAddress =
  () => html`<ul class="list"><li><button class="row" @click=${() => showSite()}>${icon('globe')}
  <span class="text"><b>Your website</b><small>${address.replace(/^https?:\/\//, '')}</small></span>${icon('next')}</button></li></ul>`;
