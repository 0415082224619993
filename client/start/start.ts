/** Stands in the start page itself and runs before it is drawn: an installed app takes over at once. */

/** Where the installed app begins; nothing when it has to be installed first. */
function installedApp() {
  // The servers are named "localhost", and cookies go only to the name that set them.
  if (location.hostname === '127.0.0.1') return location.href.replace('127.0.0.1', 'localhost');
  try {
    localStorage.setItem('android', '1.9');
    localStorage.setItem('ios', '1.1');
    // Another server, or this one set up anew: its archives would all be refused, so the app is installed again.
    if (localStorage.getItem('updatekey') !== UPDATE_KEY) localStorage.removeItem('extroot');
    const root = localStorage.getItem('extroot');
    // The device answers its own addresses with this page only when the app is gone.
    if (root && navigator.serviceWorker?.controller && !location.pathname.startsWith('/device/'))
      return `${root}app/login`;
  } catch {
    // A browser that stores nothing: the installer tells so.
  }
  return undefined;
}

const app = installedApp();
if (app) location.replace(app);
else
  for (const name of ['config', 'install']) {
    const script = document.createElement('script');
    script.src = `/${name}.js`;
    script.async = false;
    document.head.append(script);
  }

export {};
