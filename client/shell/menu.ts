/**
 * The modules' frames and the menu that switches between them. The modules' pages call many of these functions by their
 * names, so names such as `showMenuIcn` can't change.
 */
import { html } from 'lit-html';
import { device } from '../device/device.ts';
import * as keys from '../device/keys.ts';
import { storage } from '../device/storage.ts';
import { drawNow, drawn, mount, store, wait } from '../kit/draw.ts';
import { type IconName, icon } from '../kit/icons.ts';
import { leaveScreen, showToast } from './chrome.ts';
import type { CallRecord } from './database.ts';
import { menuOrder, modules } from './modules.ts';
import { focusScreen, view } from './screens.ts';
import { goToAccounts } from './ways-out.ts';

export const state = store({
  /** Name of the open module; empty on the account list. */
  active: '',
  /** The module that was open when the person went to the account list. It opens again with the same account. */
  moduleBefore: '',
  /** Whether the student owes fees, and may only open the Activity page. */
  owes: false,
  isMenuShown: true,
  /** The toggle is the button that shows and hides the menu. */
  isToggleShown: true,
  /** Pixels that stay free below the frames, if a page has asked for some. Undefined leaves room for the menu. */
  spaceBelow: undefined as number | undefined,
});
/** True when the person has hidden the menu: then pages can't show it again. */
let isHiddenByPerson = false;

/** In the web edition the menu stands beside the frames, not below them. */
const menuHeight = WEB ? 0 : 55;
/** In the web edition, the Tab key leads through the frames in their order. Nobody gets past the Community's posts. */
const isEndless = ({ name }: { name: string }) => name === 'Community';
/**
 * All frames. The one of "Setting" stays empty, but separately installed pages may look for it. Those with names that
 * begin with "W" show the pages of the worksheets.
 */
const frames = [
  ...modules.flatMap(({ name, frame }) => (frame ? [{ name, id: frame.id }] : [])),
  { name: 'Setting', id: 'setting' },
  ...['WorksheetMenu', 'WsSubject', 'WsWorkbook', 'WsCompletion'].map(name => ({ name, id: name })),
].sort((one, other) => Number(isEndless(one)) - Number(isEndless(other)));
export const frameOf = (name: string) => {
  const id = frames.find(frame => frame.name === name)?.id;
  return id ? (document.getElementById(id) as HTMLIFrameElement | null) : null;
};
type PageFunction = (...args: unknown[]) => unknown;
/**
 * The window of a frame's page, with the functions that the page offers to the shell. The page also calls each function
 * whose name is pushed onto its `callQueue`.
 */
export type FramePage = Window & { callQueue?: CallRecord[] } & Record<string, PageFunction | undefined>;
export const pageOf = (name: string) => frameOf(name)?.contentWindow as FramePage | null | undefined;
/** Calls a function of a module's page. An error in that page is logged, so that the shell's own work goes on. */
export function attempt(act: () => unknown) {
  try {
    act();
  } catch (error) {
    console.error(error);
  }
}
/** Calls a function of a module's page, if the page has one of that name. */
const tellPage = (module: string, functionName: string) => attempt(() => pageOf(module)?.[functionName]?.());
/**
 * The address with which each frame is created, by module. A frame without an address is not created yet, because even
 * an empty frame costs as much as a small page.
 */
const firstAddresses: Record<string, string> = {};
/** The names of the frames that show a page. */
const filledFrames = new Set<string>();
/**
 * Shows a page in a module's frame, without a new entry in the window's history. `address` is relative to the shell's
 * page, also when a page in another folder calls this.
 */
export function showPage(name: string, address: string) {
  filledFrames.add(name);
  const page = new URL(address, document.baseURI).href;
  const frame = frameOf(name);
  if (frame) return frame.contentWindow?.location.replace(page);
  // Drawing creates the frame. That happens now, because the caller may use the frame next.
  firstAddresses[name] = page;
  drawNow();
}
export function blankPage(name: string) {
  if (filledFrames.delete(name)) frameOf(name)?.contentWindow?.location.replace('about:blank');
}
export const blankFrames = () => filledFrames.forEach(blankPage);
/** Removes all frames at a Log Out. Pages that are only blanked run on for a moment, and could store something. */
export function removeFrames() {
  for (const frame of document.querySelectorAll('iframe')) frame.remove();
}

export function showMenu() {
  if (!isHiddenByPerson) Object.assign(state, { isMenuShown: true, spaceBelow: undefined });
}
export const hideMenu = () => {
  // In the web edition the menu stands beside the frames, and stays there.
  if (!WEB) Object.assign(state, { isMenuShown: false, spaceBelow: undefined });
};
export const showMenuIcn = () => {
  state.isToggleShown = true;
};
export const hideMenuIcn = () => {
  state.isToggleShown = false;
};
function toggleMenu() {
  const hides = state.isMenuShown;
  isHiddenByPerson = hides;
  if (hides) hideMenu();
  else showMenu();
}

/** What was on view before an overlay was opened. */
let beforeOverlay = { isMenuShown: false, isToggleShown: false };
/** Hides the menu for an overlay that fills the window. `closeOvrly` shows again what was on view. */
export function openOvrly() {
  beforeOverlay = { isMenuShown: state.isMenuShown, isToggleShown: state.isToggleShown };
  hideMenu();
  hideMenuIcn();
}
export function closeOvrly() {
  if (beforeOverlay.isMenuShown) showMenu();
  if (beforeOverlay.isToggleShown) showMenuIcn();
  beforeOverlay = { isMenuShown: false, isToggleShown: false };
}

/** Updates `state.owes` and returns it. For a student who owes fees, the login or the Activity page has stored "N". */
const readDues = () => {
  state.owes = storage.readText(keys.mayOpenModules) === 'N';
  return state.owes;
};
/**
 * The web edition shows a second module beside the open one: Activity beside the Community, and the Community beside
 * all others. Worksheets, which have no entry in the menu, fill the window. A student who owes fees has only the
 * Activity page.
 */
function moduleBeside() {
  if (!WEB || !menuEntries[state.active] || state.owes) return undefined;
  return state.active === 'Community' ? 'Activity' : 'Community';
}
/** Whether a module is on view. */
export const checkMenu = (name: string) => state.active === name || moduleBeside() === name;
/** Whether a module is on view in the small frame beside the open module. */
export const isBeside = (name: string) => moduleBeside() === name;
/** The width that pages have. In a wide window the phone's app is only a column. */
export const getWidth = () => document.getElementById('frames')!.clientWidth || window.innerWidth;
export const getHeight = () => frameOf(state.active)?.clientHeight || window.innerHeight;

/**
 * Turns the screen: "l" is landscape, anything else portrait. In portrait `below` pixels stay free below the frames.
 */
export async function switchMode(mode: string, below = 0) {
  // A window on a desk can't be turned.
  if (WEB) return;
  device.lockOrientation(mode === 'l' ? 'landscape' : 'portrait');
  // A phone takes about a second to turn its screen.
  await wait(1000);
  // Without `below` there is room for the menu, if that is on view by now.
  state.spaceBelow = mode === 'l' ? 0 : below || undefined;
}

/** Opens the account list. The modules' pages stay loaded. */
export function openAccountList() {
  tellPage(state.active, 'unsetFrameFocus');
  state.moduleBefore = state.active;
  state.active = '';
  view.inModules = false;
  leaveScreen();
  void focusScreen();
}
export function showModules() {
  isHiddenByPerson = false;
  showMenu();
  showMenuIcn();
  view.inModules = true;
  void focusMenu();
}
/**
 * The account's row had the focus, and is gone. A screen reader then says which module has opened. In the web edition
 * the page is new, and the browser would draw a focus ring, also for people who use the mouse.
 */
async function focusMenu() {
  await drawn();
  if (document.activeElement === document.body)
    document.querySelector<HTMLElement>('.bottom [aria-current=page]')?.focus(WEB ? { focusVisible: false } : {});
}

/** The key under which `sessionStorage` has the open module, so that a reload opens it again. */
export const openModuleKey = 'module';
let tellModuleLeft = () => {};
/** Settles when the person goes to another module. Only the newest call settles, so callers need a time limit too. */
export const untilModuleIsLeft = () =>
  new Promise<void>(done => {
    tellModuleLeft = done;
  });
/** Opens a module. "Setting" leads to the account list. */
export function openModule(name: string) {
  if (name === 'Setting') return WEB ? goToAccounts() : openAccountList();
  // In the web edition, another window may have stored the dues of another account, such as a brother's.
  if (WEB ? state.owes : readDues()) showToast('Kindly pay your dues.');
  if (name === state.active) return tellPage(name, 'scrollPageTop');
  tellPage(state.active, 'unsetFrameFocus');
  state.active = state.owes ? 'Activity' : name;
  if (WEB) sessionStorage.setItem(openModuleKey, state.active);
  tellModuleLeft();
  leaveScreen();
  // The Activity page itself shows or hides the toggle.
  if (name !== 'Activity') showMenuIcn();
  focusPage();
}
/** Has to be called when the server has told whether the student owes fees. If so, the Activity page opens. */
export function followDues() {
  const { active, owes: owedBefore } = state;
  if (readDues() && active && active !== 'Activity') openModule('Activity');
  // When the fees are paid, the Community appears again beside the Activity page.
  if (WEB && owedBefore && !state.owes) focusPage();
}
/** Tells each page on view that people see it now. The page then shows or hides the menu as its screen needs it. */
export function focusPage() {
  for (const { name } of frames) {
    if (!checkMenu(name)) continue;
    tellPage(name, 'setFrameFocus');
    if (WEB) tellPage(name, isBeside(name) ? 'setMiniLayout' : 'setMaxLayout');
  }
}

const menuEntries: Record<string, { caption: string; icon: IconName }> = {
  ...Object.fromEntries(modules.flatMap(({ name, frame }) => (frame ? [[name, frame]] : []))),
  Setting: { caption: 'Switch', icon: 'switch' },
};

let areFramesDrawn = false;
/** Draws the frames when the first account opens. The account list appears sooner without them. */
export function prepareFrames() {
  if (areFramesDrawn) return;
  areFramesDrawn = true;
  const area = document.getElementById('frames')!;
  mount(area, () => {
    area.className = view.inModules ? 'open' : '';
    return frameArea();
  });
  // All frames are created after some seconds, because separately installed pages may look for any of them.
  void wait(5000).then(() => {
    for (const { name } of frames) firstAddresses[name] ??= 'about:blank';
    // The frames are drawn now, because the next call of `showPage` looks for them.
    drawNow();
  });
}

/** Frames are never moved in the document, because that would reload their pages. Closed frames are only hidden. */
const frameArea = () => html`
  <button class="menu-toggle" aria-label="Menu" aria-pressed=${state.isMenuShown} ?hidden=${!state.isToggleShown} @click=${toggleMenu}>
    ${icon('down')}</button>
  <nav class="bottom" aria-label="Modules" ?hidden=${!state.isMenuShown}>${menuOrder.map(name => {
    const { caption, icon: iconName } = menuEntries[name]!;
    return html`<button aria-current=${state.active === name ? 'page' : 'false'} @click=${() => openModule(name)}>
      ${icon(iconName)}<span>${caption}</span></button>`;
  })}</nav>
  ${frames.map(moduleFrame)}`;

function moduleFrame({ name, id }: (typeof frames)[number]) {
  const cssClass = `frame ${state.active === name ? 'open' : ''} ${isBeside(name) ? 'beside' : ''}`;
  const spaceForMenu = state.isMenuShown ? menuHeight : 0;
  const below = state.spaceBelow ?? spaceForMenu;
  const address = firstAddresses[name];
  return html`<div class=${cssClass} ?inert=${!checkMenu(name)} style="height:calc(100dvh - ${below}px)">${
    address
      ? html`<iframe id=${id} title=${menuEntries[name]?.caption ?? name} src=${address}
          allow="camera; microphone; geolocation; clipboard-write"></iframe>`
      : ''
  }</div>`;
}
