/** Which screen of the sign-in block is on view, and where its back control leads. */
import { drawn, store } from '../kit/draw.ts';
import { leaveScreen } from './chrome.ts';

export type ScreenName = 'wait' | 'number' | 'target' | 'otp' | 'pin' | 'newPin' | 'accounts' | 'contact';

export const view = store({
  screen: 'wait' as ScreenName,
  /** The module frames are on view instead. */
  inModules: false,
  askExit: false,
  /** Logging out: nothing can be begun any more. */
  leaving: false,
});

/** Where each back control leads; sign-in says which of its screens came before the password's. */
export const back: Partial<Record<ScreenName, ScreenName>> = {
  target: 'number',
  otp: 'number',
  pin: 'number',
  contact: 'accounts',
};

let untilBack = new AbortController();
/** Aborted when the person goes back: an answer that comes later must not lead them on again. */
export const staying = () => untilBack.signal;

/** Follows the back control of the screen, when it has one. */
export function goBack(): boolean {
  const to = back[view.screen];
  if (!to) return false;
  untilBack.abort();
  untilBack = new AbortController();
  show(to);
  return true;
}

export function show(screen: ScreenName) {
  view.screen = screen;
  leaveScreen();
  focusScreen();
}
/** Whoever types or listens goes on where the eyes are: in the first field, else at the heading. */
export async function focusScreen() {
  await drawn();
  const first = (part: string) => document.querySelector<HTMLElement>(`#home ${part}`);
  (first('input') ?? first('h1'))?.focus();
}
