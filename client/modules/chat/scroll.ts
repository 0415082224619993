/** The place in the open thread. The list begins at its end: there the position is 0, and above it is below zero. */
import { drawn } from '../../kit/draw.ts';

/** In pixels. */
const near = { top: 1000, bottom: 200 };
export const threadElement = () => document.querySelector<HTMLElement>('.thread');

export const isNearTop = ({ scrollHeight, clientHeight, scrollTop }: HTMLElement) =>
  scrollHeight - clientHeight + scrollTop <= near.top;
/** Whoever reads the end of the thread is shown what comes. */
export const readsEnd = () => (threadElement()?.scrollTop ?? 0) > -near.bottom;
export async function toEnd() {
  await drawn();
  threadElement()?.scrollTo({ top: 0 });
}
