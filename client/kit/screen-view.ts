/** Draws a screen with its heading and its foot, and the layers over it. */
import { html } from 'lit-html';
import { connection } from '../frame/server.ts';
import { backButton } from './back-button.ts';
import { icon } from './icons.ts';
import { room } from './room.ts';
import { type HeadingAction, type Layer, type Screen, screenTitle } from './stack.ts';

function actionButton({ label, icon: iconName, hasNews, run }: HeadingAction) {
  // A window that is wide enough for the menu beside the page also has room for words: "Add Route" in place of a plus.
  const isInWords = !iconName || (room.hasMenu && iconName === 'plus');
  if (isInWords) return html`<button class="word" @click=${run}>${label}</button>`;
  return html`<button aria-label=${hasNews ? `${label}, new` : label} @click=${run}>
        ${icon(iconName)}${hasNews ? html`<span class="mark"></span>` : ''}</button>`;
}

/** Screens without the bottom menu have buttons such as "Save" in its place, and not in the heading. */
const isAtFoot = ({ hidesMenu }: Screen, { icon, staysInHeading }: HeadingAction) =>
  !!hidesMenu && !icon && !staysInHeading;
function foot(screen: Screen) {
  const actions = screen.actions?.().filter(action => isAtFoot(screen, action)) ?? [];
  if (!actions.length) return '';
  const mainAction = actions.at(-1);
  const classOf = (action: HeadingAction) => {
    if (action.danger) return 'danger';
    return action === mainAction ? '' : 'soft';
  };
  return html`<div class="do">${actions.map(
    action => html`<button class="main ${classOf(action)}" @click=${action.run}>${action.label}</button>`,
  )}</div>`;
}

/** The number of letters that fit into one line on a narrow phone. A longer title is set in smaller letters. */
const lettersInOneLine = 22;
export const titleView = (title: string) =>
  html`<h1 tabindex="-1" class=${title.length > lettersInOneLine ? 'long' : ''}>${title}</h1>`;

/** Stands where a button is missing. It keeps the title off the screen's edge and off the shell's menu icon. */
const emptySide = html`<span class="side"></span>`;
/** A page's first screen can have a button of its own where the others have the back button. */
function leftOfTitle(screen: Screen, isFirst: boolean, goBack: () => unknown) {
  const ownButton = isFirst && screen.corner?.();
  if (ownButton) return actionButton(ownButton);
  return isFirst || screen.hasNoWayBack ? emptySide : backButton(goBack);
}
function heading(screen: Screen, isFirst: boolean, goBack: () => unknown) {
  const actions = screen.actions?.().filter(action => !isAtFoot(screen, action)) ?? [];
  return html`
    <header class="heading">
      ${leftOfTitle(screen, isFirst, goBack)}
      ${screen.heading?.() ?? titleView(screenTitle(screen))}
      ${actions.length ? actions.map(actionButton) : emptySide}
    </header>`;
}

export function screenView(screen: Screen, isFirst: boolean, goBack: () => unknown) {
  try {
    const subtitle = typeof screen.subtitle === 'function' ? screen.subtitle() : screen.subtitle;
    return html`${heading(screen, isFirst, goBack)}
      ${connection.online ? '' : html`<p class="no-net" role="status">${connection.isAccountClosed ? 'This account is closed' : 'Offline'}</p>`}
      ${subtitle ? html`<p class="subtitle">${subtitle}</p>` : ''}
      <div class="body">${screen.view()}</div>${foot(screen)}`;
  } catch (error) {
    console.error(error);
    const view = () => html`<p class="none" role="alert">This screen could not be shown.</p>`;
    // A screen that can't be drawn still has its back button.
    return html`${heading({ title: '', view }, isFirst, goBack)}<div class="body">${view()}</div>`;
  }
}

export const layerView = (layer: Layer) => html`
  <div class="layer ${layer.kind}" @click=${(event: Event) => {
    if (event.target === event.currentTarget && !layer.ignoresTapsBeside) layer.dismiss?.();
  }}>
    <div class="panel" tabindex="-1" role="dialog" aria-modal="true" aria-label=${layer.label}>${layer.view()}</div>
  </div>`;
