/** The promotion whose page is open, and what stands on that page. */
import { ask } from '../../../kit/ask.ts';
import { createReading } from '../../../kit/reading.ts';
import { state } from '../records.ts';
import { readAgain, server } from './records.ts';

export const content = createReading<Awaited<ReturnType<typeof server.page>>>();
let open = '';
export const openId = () => open;
/** Nothing once it was deleted or withdrawn, also by somebody else. */
export const current = () => state.promotions.find(({ id }) => id === open);

export function read(id: string) {
  open = id;
  // Whoever taps a banner that was withdrawn meanwhile sees it go.
  return content.open(() => ask(server.page({ id }), { cover: true, failed: readAgain }));
}
/**
 * Saves something on the page, which then has it, with whatever a colleague has changed meanwhile. When the reply was lost,
 * it shows what has come.
 */
export async function save(call: Promise<unknown>, done?: string) {
  const saved = await ask(call, done ? { done } : {});
  await content.refresh();
  return !!saved;
}
