/**
 * What is open on the page: its screens, one on top of the other, and the layers over them. `screens.ts` opens and
 * leaves screens, `layers.ts` layers.
 */
import type { TemplateResult } from 'lit-html';
import type { IconName } from './icons.ts';
import { room } from './room.ts';

export interface HeadingAction {
  label: string;
  /** Shown in place of the label. */
  icon?: IconName;
  /** Has a dot, because something new waits behind this action. */
  marked?: boolean;
  /** Stays right of the title on a `full` screen too, because something else lies at its foot. */
  staysInHeading?: boolean;
  /** The action can't be undone. */
  danger?: boolean | undefined;
  run(): unknown;
}
export interface Screen {
  title: string | (() => string);
  view(): TemplateResult;
  /** A line under the heading, where the title alone doesn't say what the screen is there for. */
  purpose?: string | (() => string | undefined) | undefined;
  /** The class of its section: the screen's own styles are nested under it. */
  look?: string;
  /** Takes the whole window: the shell's bottom menu goes while it is on top. */
  full?: boolean;
  /** Stays on view beside what it opens, where there is room for two. */
  staysBeside?: boolean;
  /** Needs the whole width, so no list stays beside this screen. */
  needsWholeWidth?: boolean;
  /** Stays until it has what it asks for: no back control, and the back key leads to the account list. */
  hasNoWayBack?: boolean;
  /**
   * Buttons right of the title, in place of the shell's menu icon. On a `full` screen those without an icon, as
   * "Save", lie at the foot, the main one last.
   */
  actions?(): HeadingAction[];
  /** Left of the title of a page's first screen, where the others have their way back. */
  corner?(): HeadingAction | undefined;
  /** Something in place of the plain title. */
  heading?(): TemplateResult;
  /** Asked before the screen is left by its back control; false keeps it. */
  mayLeave?(): boolean | Promise<boolean>;
  /** What somebody loses who leaves without saving, where the title doesn't say it: "Marks of 7 B". */
  unsavedName?: string;
  /**
   * Whether something is written here that would be lost with the page: then a browser asks before the page is
   * closed.
   */
  hasUnsaved?(): boolean;
  /** Called once the screen was left. */
  afterLeaving?(): void;
  /**
   * Reads the screen's records anew, after other screens lay over it or a save has ended, well or badly. What comes
   * from `reading.ts` is read anew without this.
   */
  refresh?(): unknown;
  /** After a reload of the web edition: opens the record that was open over this screen, unless that is gone. */
  reopen?: ((record: string) => unknown) | undefined;
}

/** A screen that is open. */
export interface Entry {
  key: number;
  screen: Screen;
  /** The record that the screen shows. After a reload the screen below opens it again, by `reopen`. */
  record?: string | false;
  /** `changesSoFar()` when the screen was read: once there are more, it is read anew. */
  changesWhenRead: number;
  /** What opened it: the focus goes back there. */
  openedBy?: Element | null;
  /** The screen over this one was left, so this one slides in from the other side. */
  slidesBack?: boolean;
}
/** What lies over the screens. */
export interface Layer {
  key: number;
  label: string;
  /** Where it lies: a sheet at the bottom, a box in the middle, or the whole window. */
  kind: 'sheet' | 'box' | 'window';
  view(): TemplateResult;
  /** By the back key, Escape or a tap beside it. */
  dismiss?(): void;
  /** A tap beside it does nothing. */
  ignoresTapsBeside?: boolean;
}

export const stack: Entry[] = [];
export const layers: Layer[] = [];
let keys = 0;
export const newKey = () => ++keys;

export const top = () => stack.at(-1)!;
export const screenOnTop = () => top().screen;
export const isOnTop = (screen: Screen) => top()?.screen === screen;
export const screenTitle = ({ title }: Screen) => (typeof title === 'string' ? title : title());
/** The record of each screen over the first one; empty where nothing can open it again. */
export const recordsOpen = () => stack.slice(1).map(({ record }) => record || '');

/** The list that is on view beside the screen on top, where a window of the web edition has room for both. */
export function screenAside(): Screen | undefined {
  if (!WEB) return undefined;
  if (room.heldList) return room.heldList;
  if (!room.fitsTwo || screenOnTop().needsWholeWidth) return undefined;
  return stack.findLast(({ screen }) => screen.staysBeside && !isOnTop(screen))?.screen;
}
