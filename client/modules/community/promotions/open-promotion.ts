/** The promotion whose page is open, and what stands on that page. */
import { ask } from '../../../kit/ask.ts';
import { createReading } from '../../../kit/reading.ts';
import { state } from '../records.ts';
import { readAgain, server } from './records.ts';

export function createPage(id: string) {
  const content = createReading<Awaited<ReturnType<typeof server.page>>>();
  return {
    id,
    content,
    /** Nothing once it was deleted or withdrawn, also by somebody else. */
    current: () => state.promotions.find(one => one.id === id),
    // Whoever taps a banner that was withdrawn meanwhile sees it go.
    read: () => content.open(() => ask(server.page({ promotion: id }), { cover: true, failed: readAgain })),
    /**
     * Saves something on the page, which then has it, with whatever a colleague has changed meanwhile. When the reply was
     * lost, it shows what has come.
     */
    async save(call: Promise<unknown>, done?: string) {
      const saved = await ask(call, done ? { done } : {});
      await content.refresh();
      return !!saved;
    },
  };
}
export type Page = ReturnType<typeof createPage>;
