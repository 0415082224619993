/** What is open on the page: its screens, one on top of the other, and the layers over them. Nothing is done here. */
import type { TemplateResult } from 'lit-html';
import type { IconName } from './icons.ts';
import { room } from './room.ts';

export interface HeadingAction {
  label: string;
  /** Shown in place of the label. */
  icon?: IconName;
  /** Something new waits behind it. */
  marked?: boolean;
  /** Stays in the heading of a full screen, whose foot is taken. */
  above?: boolean;
  /** What it does can't be undone. */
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
  stays?: boolean;
  /** Has no list beside it: it needs the room itself. */
  alone?: boolean;
  /** Stays until it has what it asks for: no back control, and the back key leads to the account list. */
  firm?: boolean;
  /**
   * Right of the title; while there are any, the shell's menu icon makes room. On a full screen those without an icon
   * are what it is there for: they lie at its foot, the main one last.
   */
  actions?(): HeadingAction[];
  /** Left of the title of a page's first screen, where the others have their way back. */
  corner?(): HeadingAction | undefined;
  /** Something in place of the plain title. */
  heading?(): TemplateResult;
  /** Asked before the screen is left by its back control; false keeps it. */
  mayLeave?(): boolean | Promise<boolean>;
  /** What is lost then, where the title doesn't say it: "Marks of 7 B". */
  loses?: string;
  /** Something is written here that would end with the page: a browser asks before it is closed or loaded anew. */
  unsaved?(): boolean;
  /** After it was left. */
  afterLeaving?(): void;
  /** Reads anew what no reading shows: after others lay over it, or once a save has ended, well or badly. */
  refresh?(): unknown;
  /** Opens the record that was open over it before a reload, unless that is gone. Only a desk asks for it. */
  reopen?: ((record: string) => unknown) | undefined;
}

/** A screen that is open. */
export interface Entry {
  key: number;
  screen: Screen;
  /** The record that it shows: after a reload the screen below opens that again. */
  record?: string | false;
  /** The changes that had been made when it was read. */
  changesThen: number;
  /** What opened it: the focus goes back there. */
  openedBy?: Element | null;
  /** The one over it was left: it comes back from the other side. */
  returns?: boolean;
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
  firm?: boolean;
}

export const stack: Entry[] = [];
export const layers: Layer[] = [];
let keys = 0;
export const newKey = () => ++keys;

export const top = () => stack.at(-1)!;
export const screenOnTop = () => top().screen;
export const isOnTop = (screen: Screen) => top()?.screen === screen;
export const nameOf = ({ title }: Screen) => (typeof title === 'string' ? title : title());
/** The record of each screen over the first one; empty where nothing can open it again. */
export const recordsOpen = () => stack.slice(1).map(({ record }) => record || '');

/** The list that is on view beside the screen on top. */
export function screenAside(): Screen | undefined {
  if (!WEB) return undefined;
  if (room.heldList) return room.heldList;
  if (!room.fitsTwo || screenOnTop().alone) return undefined;
  return stack.findLast(({ screen }) => screen.stays && !isOnTop(screen))?.screen;
}
