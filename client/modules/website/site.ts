/** Where visitors find the website. */
import { html } from 'lit-html';
import { designs, ticks } from '../../../contract/website.ts';
import { account } from '../../frame/session.ts';
import { tell } from '../../frame/shell.ts';
import { icon } from '../../kit/icons.ts';
import { isDone } from './server.ts';

const address = `${window.OVConfig.website}/site/${account.branch}`;
/** Visitors find nothing before something is filled in; a design that is only tried shows the office what is there. */
export function showSite(design = ticks.some(tick => tick && isDone(tick)) ? '' : designs[0]) {
  tell('openBrowser', address + (design && `?design=${design}`));
}

/** The address to read, tap and pass on. */
export const siteAddress =
  () => html`<ul class="list"><li><button class="row" @click=${() => showSite()}>${icon('globe')}
  <span class="text"><b>Your website</b><small>${address.replace(/^https?:\/\//, '')}</small></span>${icon('next')}</button></li></ul>`;
