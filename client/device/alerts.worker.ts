/** Shows news that come while nobody looks at the app. A tap opens it where they are. */
import { type Alert, type AlertPlace, tagOf } from '../../contract/topics.ts';
import { dataRoot } from './installed.ts';

declare const self: ServiceWorkerGlobalScope;

/** The app's windows, the one that was used last first. */
async function windows() {
  const all = await self.clients.matchAll({ type: 'window' });
  return all.filter(({ frameType, url }) => {
    const path = decodeURIComponent(new URL(url).pathname);
    return frameType === 'top-level' && (path === '/' || path.startsWith(dataRoot));
  });
}

/** Somebody looks at a window with this account open: its pages name it in their addresses. */
async function isInFront(account: string) {
  const pages = await self.clients.matchAll({ type: 'window' });
  return pages.some(
    ({ visibilityState, url }) => visibilityState === 'visible' && new URL(url).searchParams.get('account') === account,
  );
}

async function show({ title, text, time, about, ...place }: Alert) {
  const tag = tagOf({ ...place, about });
  if (await isInFront(place.account)) {
    // What it says there is no longer the newest.
    for (const older of await self.registration.getNotifications({ tag })) older.close();
    return;
  }
  await self.registration.showNotification(title, {
    body: text,
    tag,
    // A group that talks is heard once.
    renotify: place.word !== 'chat',
    timestamp: time,
    data: place satisfies AlertPlace,
  } as NotificationOptions);
}
async function open(place: AlertPlace) {
  const [window] = await windows();
  if (!window) return self.clients.openWindow(`/#${new URLSearchParams({ ...place })}`);
  window.postMessage(place);
  return window.focus();
}

self.addEventListener('push', event => event.waitUntil(show(event.data!.json())));
self.addEventListener('notificationclick', event => {
  event.notification.close();
  event.waitUntil(open(event.notification.data));
});
