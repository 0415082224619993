/** Stands in the start page itself and runs before it is drawn: an installed app takes over at once. */
localStorage.setItem('android', '1.9');
localStorage.setItem('ios', '1.1');

/** Another server, or this one set up anew: its archives would all be refused, so the app is installed again. */
if (localStorage.getItem('updatekey') !== UPDATE_KEY) localStorage.removeItem('extroot');

const root = localStorage.getItem('extroot');
const worker = navigator.serviceWorker?.controller;
// The device answers its own addresses with this page only when the app is gone: then it has to be installed again.
if (root && worker && !location.pathname.startsWith('/device/')) location.replace(`${root}app/login`);
else
  for (const name of ['config', 'install']) {
    const script = document.createElement('script');
    script.src = `/${name}.js`;
    script.async = false;
    document.head.append(script);
  }

export {};
