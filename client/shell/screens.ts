/** Which screen of the sign-in block is on view, and where its back control leads. */
import { store } from '../kit/draw.ts';

export type ScreenName = 'wait' | 'number' | 'target' | 'otp' | 'pin' | 'newPin' | 'accounts' | 'contact';

export const view = store({
  screen: 'wait' as ScreenName,
  /** The module frames are on view instead. */
  inModules: false,
  askExit: false,
  updateApp: false,
});

const back: Partial<Record<ScreenName, ScreenName>> = {
  target: 'number',
  otp: 'number',
  pin: 'number',
  contact: 'accounts',
};
/** Follows the back control of the screen, when it has one. */
export function goBack(): boolean {
  const to = back[view.screen];
  if (to) view.screen = to;
  return !!to;
}
