/**
 * The time by the server's clock: a phone can be off by a day, or stay in last year after its battery was empty. What the
 * last answer told is kept for all pages, and for the next start without a network.
 */
const keptUnder = 'clock';
/** Less is what an answer takes, and changes no day. */
const noticedMs = 60_000;

// Tests of rules run without a store.
const ahead = () => Number(globalThis.localStorage?.getItem(keptUnder) ?? 0);
export const serverNow = () => Date.now() + ahead();
/** The time that the server wrote over an answer. */
export function hearTime(text: string | null) {
  const told = Date.parse(text ?? '');
  if (Math.abs(told - serverNow()) > noticedMs) localStorage.setItem(keptUnder, String(told - Date.now()));
}
