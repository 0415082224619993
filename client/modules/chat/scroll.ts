/** The place in the open thread. The list begins at its end: there the position is 0, and above it is below zero. */
import { drawn } from '../../kit/draw.ts';

const near = { top: 1000, bottom: 200 };
export const list = () => document.querySelector<HTMLElement>('.thread');

export const isNearTop = (place: HTMLElement) => place.scrollHeight - place.clientHeight + place.scrollTop <= near.top;
/** Whoever reads the end of the thread follows it. */
export const readsEnd = () => (list()?.scrollTop ?? 0) > -near.bottom;
export async function toEnd() {
  await drawn();
  list()?.scrollTo({ top: 0 });
}
