/**
 * Scrolling in the open thread. The stylesheet reverses the list, so `scrollTop` is 0 at the newest message and negative
 * above it.
 */
import { drawn } from '../../kit/draw.ts';

/** Up to this many pixels away from an end, the thread counts as scrolled to it. */
const nearbyPixels = { top: 1000, bottom: 200 };
export const threadElement = () => document.querySelector<HTMLElement>('.thread');

export function isNearTop({ scrollHeight, clientHeight, scrollTop }: HTMLElement) {
  const pixelsAbove = scrollHeight - clientHeight + scrollTop;
  return pixelsAbove <= nearbyPixels.top;
}
/** Whether the newest messages are on view. If so, the thread scrolls on when new messages come. */
export const isAtEnd = () => (threadElement()?.scrollTop ?? 0) > -nearbyPixels.bottom;
export async function scrollToEnd() {
  await drawn();
  threadElement()?.scrollTo({ top: 0 });
}
