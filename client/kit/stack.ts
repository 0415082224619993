/**
 * The screens that are open on the page, one on top of the other, and the layers over them. `screens.ts` opens and
 * closes screens, `layers.ts` layers.
 */
import type { TemplateResult } from 'lit-html';
import type { IconName } from './icons.ts';
import { room } from './room.ts';

export interface HeadingAction {
  label: string;
  /** The button shows the icon in place of the label, which is then for screen readers. */
  icon?: IconName;
  /** The button has a dot, because it leads to something new. */
  hasNews?: boolean;
  /** Keeps the button beside the title on a screen with `hidesMenu`, where buttons without an icon lie at the foot. */
  staysInHeading?: boolean;
  /** The action can't be undone. */
  danger?: boolean | undefined;
  run(): unknown;
}
export interface Screen {
  title: string | (() => string);
  view(): TemplateResult;
  /** A line under the title, which says what the screen is for or whom it is about. */
  subtitle?: string | (() => string | undefined) | undefined;
  /** The CSS class of the screen, under which its own styles are nested. */
  cssClass?: string;
  /** The shell hides its bottom menu while the screen is on top, so that the screen fills the window. */
  hidesMenu?: boolean;
  /** The screen stays on view beside the one that it opens, where there is room for two. */
  staysBeside?: boolean;
  /** No list stays on view beside this screen. */
  needsWholeWidth?: boolean;
  /** The person can't go back from this screen: it has no back button, and the back key leads to the account list. */
  hasNoWayBack?: boolean;
  /**
   * Buttons right of the title, in place of the shell's menu icon. On a screen with `hidesMenu`, buttons without an
   * icon, such as "Save", lie at the foot, the main one last.
   */
  actions?(): HeadingAction[];
  /** The button left of the title on a page's first screen. Other screens have their back button there. */
  corner?(): HeadingAction | undefined;
  /** Drawn in place of the plain title. */
  heading?(): TemplateResult;
  /**
   * Called when the person goes back. The screen stays open when the answer is false. Without it the person is asked
   * only if `hasUnsaved` is true.
   */
  mayLeave?(): boolean | Promise<boolean>;
  /** What the person would lose by leaving without a save, as "Marks of 7 B". The title when it is left out. */
  unsavedName?: string;
  /**
   * Whether the screen has changes that would be lost with the page. Then the person is asked before the screen closes,
   * and by the browser before the page closes.
   */
  hasUnsaved?(): boolean;
  /** Called once the screen is closed. */
  afterLeaving?(): void;
  /**
   * Reads the screen's records again. Called after a screen over this one was closed, after every save, whether it went
   * well or not, and on a new day. Values from `createReading` are read again without this.
   */
  refresh?(): unknown;
  /** Called after a reload of the web edition: opens the record that was open over this screen, if it still exists. */
  reopen?: ((record: string) => unknown) | undefined;
}

/** A screen that is open. */
export interface OpenScreen {
  /** A number that tells the open screens and layers apart. */
  key: number;
  screen: Screen;
  /**
   * The id of the record that the screen shows. After a reload of the web edition, the screen below opens it again by
   * `reopen`. Left out for a screen that isn't opened again.
   */
  record?: string;
  /** The path of the side menu's entry that has opened the screen. */
  menuPath?: string;
  /**
   * The value of `changesSoFar()`, which counts saves and new days, when the screen's records were read. Once it has
   * grown, they are read again.
   */
  changesWhenRead: number;
  /** The button or row that opened the screen. It gets the focus back when the screen closes. */
  openedBy?: Element | null;
  /** Scrolls the screen to where it was when another one was opened over it. */
  returnToPlaces?: () => void;
  /** The screen over this one was left, so this one slides in from the other side. */
  slidesBack?: boolean;
}
/** Something that lies over the screens, such as a question or a menu. */
export interface Layer {
  key: number;
  /** The name of the layer for screen readers. */
  label: string;
  /** The place of the layer: a sheet at the bottom, a box in the middle, or the whole window. */
  kind: 'sheet' | 'box' | 'window';
  view(): TemplateResult;
  /** Called on the back key, on Escape and on a tap beside the layer. */
  dismiss?(): void;
  /** A tap beside the layer does nothing. */
  ignoresTapsBeside?: boolean;
}

export const stack: OpenScreen[] = [];
/**
 * In the web edition, the screens over the first one while the page is a small frame beside another module. They come
 * back with the room for them.
 */
export const putAside: OpenScreen[] = [];
export const layers: Layer[] = [];
let lastKey = 0;
export const newKey = () => ++lastKey;

/** The entry of the screen on top. */
export const top = () => stack.at(-1)!;
export const screenOnTop = () => top().screen;
/** False also while the page is starting and has no screen yet. */
export const isOnTop = (screen: Screen) => top()?.screen === screen;
export const screenTitle = ({ title }: Screen) => (typeof title === 'string' ? title : title());
/** The record of each screen over the first one; "" for a screen that can't be opened again after a reload. */
export const recordsOpen = () => stack.slice(1).map(({ record }) => record ?? '');

/** The list that is on view beside the screen on top, where a window of the web edition has room for both. */
export function screenAside(): Screen | undefined {
  if (!WEB) return undefined;
  // While a click on the list replaces the record beside it, the list keeps its place.
  if (room.heldList) return room.heldList;
  if (!room.fitsTwo || screenOnTop().needsWholeWidth) return undefined;
  return stack.findLast(({ screen }) => screen.staysBeside && !isOnTop(screen))?.screen;
}
