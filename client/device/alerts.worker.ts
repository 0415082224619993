/** Shows push messages as notifications while nobody looks at the app. A tap on one opens the app at its news. */
import { type Alert, type AlertTarget, tagOf } from '../../contract/topics.ts';
import { dataRoot } from './installed.ts';

declare const self: ServiceWorkerGlobalScope;

/** The windows that show the app. The window that was used last comes first. */
async function appWindows() {
  const windows = await self.clients.matchAll({ type: 'window' });
  return windows.filter(({ frameType, url }) => {
    // The installed app opens at "/" or below `dataRoot`. The portal, for example, has another address.
    const path = decodeURIComponent(new URL(url).pathname);
    return frameType === 'top-level' && (path === '/' || path.startsWith(dataRoot));
  });
}

/** Whether somebody sees a page of this account. Pages have the account's id in their addresses. */
async function isVisible(account: string) {
  const pages = await self.clients.matchAll({ type: 'window' });
  return pages.some(
    ({ visibilityState, url }) => visibilityState === 'visible' && new URL(url).searchParams.get('account') === account,
  );
}

async function notify({ title, text, time, ...target }: Alert) {
  const tag = tagOf(target);
  const isAppOpen = await isVisible(target.account);
  // While the app is open, its pages show the news. But an older notification about the same thing can still be there,
  // as long as the person has not gone to these pages. Then the new one replaces it, without a sound: if it only went
  // away, somebody who closes the app soon would never hear of either.
  if (isAppOpen && !(await self.registration.getNotifications({ tag })).length) return;
  await self.registration.showNotification(title, {
    body: text,
    tag,
    // Chat messages can come one after another: while one is shown, the next replaces it without a sound.
    renotify: target.word !== 'chat' && !isAppOpen,
    timestamp: time,
    data: target satisfies AlertTarget,
    // TypeScript's own type lacks `renotify` and `timestamp`.
  } as NotificationOptions);
}

async function openApp(target: AlertTarget) {
  const [lastUsedWindow] = await appWindows();
  if (!lastUsedWindow) return self.clients.openWindow(`/#${new URLSearchParams({ ...target })}`);
  lastUsedWindow.postMessage(target);
  return lastUsedWindow.focus();
}

self.addEventListener('push', event => event.waitUntil(notify(event.data!.json())));
self.addEventListener('notificationclick', event => {
  event.notification.close();
  event.waitUntil(openApp(event.notification.data));
});
