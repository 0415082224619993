/** Runs before the start page is drawn: an installed app takes over at once. */
localStorage.setItem('android', '1.9');
localStorage.setItem('ios', '1.1');

/** Another server, or this one set up anew: its archives would all be refused, so the app is installed again. */
const { updateKey } = window.appConfig as unknown as { updateKey: string };
if (localStorage.getItem('updatekey') !== updateKey) localStorage.removeItem('extroot');

const root = localStorage.getItem('extroot');
const worker = navigator.serviceWorker?.controller;
// The device answers its own addresses with this page only when the app is gone: then it has to be installed again.
if (root && worker && !location.pathname.startsWith('/device/')) location.replace(`${root}app/login`);
else {
  const installer = document.createElement('script');
  installer.src = '/install.js';
  installer.defer = true;
  document.head.append(installer);
}

export {};
