/** The address of the website, and how the office opens it. */
import { html } from 'lit-html';
import { designs } from '../../../contract/website.ts';
import { account } from '../../frame/session.ts';
import { tell } from '../../frame/shell.ts';
import { icon } from '../../kit/icons.ts';
import { isWebsiteEmpty } from './server.ts';

const address = `${window.OVConfig.website}/site/${account.branch}`;
/** Opens the website, or a preview in another design. An empty website can only be opened as a preview. */
export function showSite(design = isWebsiteEmpty() ? designs[0] : '') {
  const query = design ? `?design=${design}` : '';
  tell('openBrowser', address + query);
}

/** A row that shows the website's address and opens it. */
export function addressRow() {
  const addressText = address.replace(/^https?:\/\//, '');
  return html`<ul class="list"><li><button class="row" @click=${() => showSite()}>${icon('globe')}
  <span class="text"><b>Your website</b><small>${addressText}</small></span>${icon('next')}</button></li></ul>`;
}
