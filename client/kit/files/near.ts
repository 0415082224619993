/** Downloads files without a tap once their element comes near the visible part of the page. */
import { ref } from 'lit-html/directives/ref.js';
import { fetchFile, type Received } from './received.ts';

const watchedFiles = new Map<Element, Received>();
const observer = new IntersectionObserver(
  entries => {
    for (const { target, isIntersecting } of entries) {
      const received = watchedFiles.get(target);
      if (!received) continue;
      received.isNear = isIntersecting;
      if (isIntersecting) void fetchFile(received);
    }
  },
  { rootMargin: '400px' },
);
function watch(element: Element, received: Received) {
  watchedFiles.set(element, received);
  observer.observe(element);
}
function stopWatching(element: Element) {
  watchedFiles.delete(element);
  observer.unobserve(element);
}

/** Returns the function that lit calls with the file's new element, and without one when the element is removed. */
function createCallback(received: Received) {
  let watched: Element | undefined;
  return (element?: Element) => {
    if (watched) stopWatching(watched);
    if (element) watch(element, received);
    watched = element;
  };
}
/** One callback for each file. With a new one, every drawing would stop watching the element and start again. */
const callbacks = new WeakMap<Received, ReturnType<typeof createCallback>>();
/** Written into the tag of a file's element: `<li ${downloadWhenNear(received)}>`. */
export function downloadWhenNear(received: Received) {
  const callback = callbacks.get(received) ?? createCallback(received);
  callbacks.set(received, callback);
  return ref(callback);
}
