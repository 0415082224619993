/** The module frames, the bottom menu and what frames ask of them. */
import { html } from 'lit-html';
import { alerts } from '../device/alerts.ts';
import { device } from '../device/device.ts';
import * as keys from '../device/keys.ts';
import { storage } from '../device/storage.ts';
import { drawNow, mount, store, wait } from '../kit/draw.ts';
import { type IconName, icon } from '../kit/icons.ts';
import { leaveScreen, showError } from './chrome.ts';
import { modules, menu as order } from './modules.ts';
import { focusScreen, view } from './screens.ts';
import { goToAccounts } from './ways-out.ts';

export const state = store({
  /** Name of the open module; empty on the account list. */
  active: '',
  /** The module that was open when the person went to the account list, for the way back. */
  left: '',
  /** The student is held back for dues, as the Activity page or the login said last. */
  owes: false,
  menu: true,
  icon: true,
  /** Pixels that a page has asked for below the frames when it turned the screen; else the menu's height is free. */
  below: undefined as number | undefined,
});
/** The person has switched the menu off: no page brings it back. */
let switchedOff = false;

/** In the web edition the menu stands beside the frames, not below them. */
const menuHeight = WEB ? 0 : 55;
const frames = [
  ...modules.flatMap(({ name, frame }) => (frame ? [{ name, id: frame.id }] : [])),
  { name: 'Setting', id: 'setting' },
  ...['WorksheetMenu', 'WsSubject', 'WsWorkbook', 'WsCompletion'].map(name => ({ name, id: name })),
];
export const frameOf = (name: string) => {
  const id = frames.find(frame => frame.name === name)?.id;
  return id ? (document.getElementById(id) as HTMLIFrameElement | null) : null;
};
/** A page of a frame, with whatever it offers; pages of other origins offer nothing. */
export type FramePage = Window & Record<string, ((...args: unknown[]) => unknown) | undefined>;
export const pageOf = (name: string) => frameOf(name)?.contentWindow as FramePage | null | undefined;
/** What a module's page does wrong, or has no function for, is no reason for the person's tap to end half way. */
export function attempt(act: () => unknown) {
  try {
    act();
  } catch (error) {
    console.error(error);
  }
}
const tellPage = (name: string, what: string) => attempt(() => pageOf(name)?.[what]?.());
/** The address with which each frame is made. Even an empty frame costs as much as a small page: it has to be needed. */
const firstAddresses: Record<string, string> = {};
/** Frames that show a page. */
const filled = new Set<string>();
/**
 * Puts a page into a frame without a step in the window's history. Addresses are the shell's: the browser would take them
 * from the page that asks, which can lie deeper.
 */
export function showPage(name: string, address: string) {
  filled.add(name);
  const page = new URL(address, document.baseURI).href;
  const frame = frameOf(name);
  if (frame) return frame.contentWindow?.location.replace(page);
  // The frame is made by the next drawing: nothing else may run before that.
  firstAddresses[name] = page;
  drawNow();
}
export function blankPage(name: string) {
  if (filled.delete(name)) frameOf(name)?.contentWindow?.location.replace('about:blank');
}
export const blankFrames = () => filled.forEach(blankPage);
/** Removes all pages at once: one that is only being left still runs, and would write again what Log Out clears. */
export function endPages() {
  for (const frame of document.querySelectorAll('iframe')) frame.remove();
}

export function showMenu() {
  if (!switchedOff) Object.assign(state, { menu: true, below: undefined });
}
export const hideMenu = () => {
  if (!WEB) Object.assign(state, { menu: false, below: undefined });
};
export const showMenuIcn = () => {
  state.icon = true;
};
export const hideMenuIcn = () => {
  state.icon = false;
};
function toggleMenu() {
  switchedOff = state.menu;
  if (switchedOff) hideMenu();
  else showMenu();
}

let beforeOverlay = { menu: false, icon: false };
/** An overlay takes the whole window; closing it brings back what it hid. */
export function openOvrly() {
  beforeOverlay = { menu: state.menu, icon: state.icon };
  hideMenu();
  hideMenuIcn();
}
export function closeOvrly() {
  if (beforeOverlay.menu) showMenu();
  if (beforeOverlay.icon) showMenuIcn();
  beforeOverlay = { menu: false, icon: false };
}

const readDues = () => {
  state.owes = storage.get(keys.isLetIn) === 'N';
  return state.owes;
};
/**
 * A wide window has room for two modules: the institute's news stand beside whatever else is open, and beside the news
 * stands what there is to do. Whoever is held back for dues has the one page alone.
 */
function moduleBeside() {
  if (!WEB || !menuEntries[state.active] || state.owes) return undefined;
  return state.active === 'Community' ? 'Activity' : 'Community';
}
/** Whether a module is on view. */
export const checkMenu = (name: string) => state.active === name || moduleBeside() === name;
/** Whether a module stands in the small frame. */
export const isBeside = (name: string) => moduleBeside() === name;
/** The column's size: the app is as wide as a phone, whatever the window is. */
export const getWidth = () => document.getElementById('frames')!.clientWidth || window.innerWidth;
export const getHeight = () => frameOf(state.active)?.clientHeight || window.innerHeight;

/** Turns the screen: "l" for landscape, anything else for portrait, there with room below the frames. */
export async function switchMode(mode: string, below = 0) {
  // A window on a desk can't be turned.
  if (WEB) return;
  device.lockOrientation(mode === 'l' ? 'landscape' : 'portrait');
  // A phone takes about so long to turn its screen.
  await wait(1000);
  // Without a height from the page the menu decides, which may be back by now.
  state.below = mode === 'l' ? 0 : below || undefined;
}

/** The account list, with the modules kept as they are. */
export function routeSwitch() {
  tellPage(state.active, 'unsetFrameFocus');
  state.left = state.active;
  state.active = '';
  view.inModules = false;
  leaveScreen();
  void focusScreen();
}
export function showModules() {
  switchedOff = false;
  showMenu();
  showMenuIcn();
  view.inModules = true;
}

/** Under this name the window keeps the module on view: a reload opens it again. */
export const lastModule = 'module';
let tellModuleLeft = () => {};
/** Settles when the person goes to another module. */
export const leftModule = () =>
  new Promise<void>(done => {
    tellModuleLeft = done;
  });
export function openModule(name: string) {
  if (name === 'Setting') return WEB ? goToAccounts() : routeSwitch();
  if (readDues()) showError('Kindly pay your dues.');
  if (name === state.active) return tellPage(name, 'scrollPageTop');
  tellPage(state.active, 'unsetFrameFocus');
  state.active = state.owes ? 'Activity' : name;
  if (WEB) sessionStorage.setItem(lastModule, state.active);
  tellModuleLeft();
  leaveScreen();
  if (name !== 'Activity') showMenuIcn();
  focusPage();
}
/** The server has said whether the student is held back: then the Activity page is the one to see. */
export function followDues() {
  const { active, owes } = state;
  if (readDues() && active && active !== 'Activity') openModule('Activity');
  // The dues are paid: the news come back beside the Activity page.
  if (WEB && owes && !state.owes) focusPage();
}
/** Tells the pages on view that they are: each shows or hides menu and icon as its own screen needs them. */
export function focusPage() {
  for (const { name } of frames) {
    if (checkMenu(name)) {
      tellPage(name, 'setFrameFocus');
      const word = modules.find(module => module.name === name)?.push?.word;
      if (word) alerts.removeSeen(word);
      if (WEB) tellPage(name, isBeside(name) ? 'setMiniLayout' : 'setMaxLayout');
    }
  }
}

const menuEntries: Record<string, { caption: string; icon: IconName }> = {
  ...Object.fromEntries(modules.flatMap(({ name, frame }) => (frame ? [[name, frame]] : []))),
  Setting: { caption: 'Switch', icon: 'switch' },
};

let areMounted = false;
/** The frames come with the first account: the list is there sooner without them. */
export function prepareFrames() {
  if (areMounted) return;
  areMounted = true;
  const place = document.getElementById('frames')!;
  mount(place, () => {
    place.className = view.inModules ? 'open' : '';
    return frameArea();
  });
  // Pages that were installed separately may look for any of them.
  void wait(5000).then(() => {
    for (const { name } of frames) firstAddresses[name] ??= 'about:blank';
    // Drawn at once: a page that is shown next looks for its frame.
    drawNow();
  });
}

/** Frames are made once and never moved: that would load them anew. Closed ones keep their layout and their place. */
const frameArea = () => html`
  <button class="menu-toggle" aria-label="Menu" aria-pressed=${state.menu} ?hidden=${!state.icon} @click=${toggleMenu}>
    ${icon('down')}</button>
  <nav class="bottom" aria-label="Modules" ?hidden=${!state.menu}>${order.map(name => {
    const { caption, icon: iconName } = menuEntries[name]!;
    return html`<button aria-current=${state.active === name ? 'page' : 'false'} @click=${() => openModule(name)}>
      ${icon(iconName)}<span>${caption}</span></button>`;
  })}</nav>
  ${frames.map(moduleFrame)}`;

function moduleFrame({ name, id }: (typeof frames)[number]) {
  const look = `frame ${state.active === name ? 'open' : ''} ${isBeside(name) ? 'beside' : ''}`;
  const below = state.below ?? (state.menu ? menuHeight : 0);
  const address = firstAddresses[name];
  return html`<div class=${look} ?inert=${!checkMenu(name)} style="height:calc(100dvh - ${below}px)">${
    address
      ? html`<iframe id=${id} title=${menuEntries[name]?.caption ?? name} src=${address}
          allow="camera; microphone; geolocation; clipboard-write"></iframe>`
      : ''
  }</div>`;
}
