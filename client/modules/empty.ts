/** A module whose screens are still to come: its heading, an empty state, and the push message that refreshes it. */
import '../kit/page.css';
import { html } from 'lit-html';
import { startPage } from '../frame/page.ts';
import { store } from '../kit/draw.ts';
import { type IconName, icon } from '../kit/icons.ts';
import { modules } from '../shell/modules.ts';

const folder = location.pathname.split('/').at(-2);
const module = modules.find(one => one.folder === folder)!;
const { id, caption } = module.frame!;
const drawings: Record<string, IconName> = { Share: 'share', Chat: 'chat', Learn: 'learn', Erp: 'activity' };

const state = store({ refreshed: 0 });
const refresh = () => {
  state.refreshed++;
};

startPage({
  frame: id,
  item: module.name,
  callbacks: module.push && { [module.push.refresh]: refresh },
  home: {
    title: caption,
    view: () => html`<div class="nothing">${icon(drawings[caption]!)}
      <b>Nothing here yet</b><p>What your institute shares appears on this page.</p>
      ${state.refreshed ? html`<p role="status">Up to date</p>` : ''}</div>`,
  },
});
