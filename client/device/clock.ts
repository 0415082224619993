/**
 * The time by the server's clock, because a phone's clock can be off by days. The difference between the two is learnt
 * from the server's replies, and stored for all pages and for a start without a network.
 */

const storageKey = 'clock';
/** Smaller differences are ignored: a reply takes some time to arrive. */
const minDifferenceMs = 60_000;

// Tests that run in Node.js have no localStorage.
const differenceMs = () => Number(globalThis.localStorage?.getItem(storageKey) ?? 0);
export const serverNow = () => Date.now() + differenceMs();
/** Learns the server's time from the header `Date` of a reply. */
export function learnServerTime(dateHeader: string | null) {
  if (!dateHeader) return;
  const serverTime = Date.parse(dateHeader);
  if (Math.abs(serverTime - serverNow()) > minDifferenceMs)
    localStorage.setItem(storageKey, String(serverTime - Date.now()));
}
