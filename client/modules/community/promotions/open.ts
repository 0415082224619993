/** The promotion whose page is open, and what stands on that page. */
import { ask } from '../../../kit/ask.ts';
import { createReading } from '../../../kit/reading.ts';
import { state } from '../records.ts';
import { server } from './records.ts';

export const content = createReading<Awaited<ReturnType<typeof server.page>>>();
let open = '';
export const openId = () => open;
/** Nothing once it was deleted or withdrawn, also by somebody else. */
export const current = () => state.promotions.find(({ id }) => id === open);

export function read(id: string) {
  open = id;
  return content.open(() => ask(server.page({ id }), { cover: true }));
}
/** Saves something on the page, which then has it, with whatever a colleague has changed meanwhile. */
export async function save(call: Promise<unknown>, done?: string) {
  const saved = await ask(call, { cover: true, ...(done && { done }) });
  if (saved) await content.refresh();
  return !!saved;
}
