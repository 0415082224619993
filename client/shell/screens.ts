/** Opens the shell's own screens: sign-in, account list and contact. Knows where the back button of each one leads. */
import { drawn, store } from '../kit/draw.ts';
import { leaveScreen } from './chrome.ts';

/**
 * "wait" is the empty screen while the app starts. "target" asks to which number or mail address the one-time password
 * is sent.
 */
export type ScreenName = 'wait' | 'number' | 'target' | 'otp' | 'pin' | 'newPin' | 'accounts' | 'contact';

export const view = store({
  screen: 'wait' as ScreenName,
  /** The modules are on view, and none of these screens. */
  inModules: false,
  /** The question whether to exit the app is on view. */
  isAskingToExit: false,
  /** True during a Log Out, when nothing new may start. */
  isLoggingOut: false,
});

/** The screen to which each back button leads. `signin.ts` changes it for the screen of the one-time password. */
export const previousScreens: Partial<Record<ScreenName, ScreenName>> = {
  target: 'number',
  otp: 'number',
  pin: 'number',
  contact: 'accounts',
};

let untilBack = new AbortController();
/** A signal that is aborted when the person goes back, so that a late reply doesn't open the next screen. */
export const signalUntilBack = () => untilBack.signal;

/** Goes back from the open screen. Returns false when no screen comes before it. */
export function goBack(): boolean {
  const previous = previousScreens[view.screen];
  if (!previous) return false;
  untilBack.abort();
  untilBack = new AbortController();
  show(previous);
  return true;
}

/** Opens a screen, and removes the error messages of the one before. */
export function show(screen: ScreenName) {
  leaveScreen();
  view.screen = screen;
  focusScreen();
}
/** Focuses the screen's first field or else its heading, for people with a keyboard or a screen reader. */
export async function focusScreen() {
  await drawn();
  const first = (tag: string) => document.querySelector<HTMLElement>(`#home ${tag}`);
  (first('input') ?? first('h1'))?.focus();
}
