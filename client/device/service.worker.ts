/**
 * Serves the installed app from the files on this device. The browser can stop a service worker at any moment, so what
 * it has in memory is only a cache.
 */
import './alerts.worker.ts';
import { pagePolicy } from '../../contract/page-policy.ts';
import { entryNames, openFolder } from './files.ts';
import { dataRoot, readInstalled, shellPage, versionPath, versionsChanged, versionsRoot } from './installed.ts';

declare const self: ServiceWorkerGlobalScope;
/** The public key with which archives of the app are verified. The build sets it. */
declare const UPDATE_KEY: string;

/** The files of the start page. They are cached, so that the page opens without a network. */
const startPageFiles = ['/', '/install.js', '/config.js', '/icon.svg'];

/** Serves a file of the start page from the cache, and renews the cache in the background. */
async function fromCache(event: FetchEvent, address: string) {
  const cache = await caches.open('start');
  const renew = async () => {
    const answer = await fetch(address, { cache: 'no-cache' });
    if (answer.ok) await cache.put(address, answer.clone());
    return answer;
  };
  // An old installer would refuse the archives that the server has now, so cached scripts are only used offline.
  if (address.endsWith('.js')) {
    const answer = await renew().catch(() => undefined);
    if (answer?.ok) return answer;
  }
  const cached = await cache.match(address);
  if (!cached) return renew();
  event.waitUntil(renew().catch(() => {}));
  return cached;
}

/** Serves the installed app, or the start page when no app is installed or another server's key has signed it. */
async function openApp(event: FetchEvent) {
  if ((await liveRecord())?.key !== UPDATE_KEY) return fromCache(event, '/');
  // The address "/" shows the shell's page without a redirect, which would take time. The page then changes its address.
  return fromDevice(event, shellPage);
}

/** Content types by the extension of a file's name. */
const contentTypes: Record<string, string> = {
  html: 'text/html; charset=utf-8',
  js: 'text/javascript; charset=utf-8',
  css: 'text/css; charset=utf-8',
  wasm: 'application/wasm',
  json: 'application/json',
  svg: 'image/svg+xml',
  png: 'image/png',
};
/**
 * The files that the first screen waits for, by version and name: "app-m1x2/login.js". The shell's page, as
 * `composeShell` returns it, is stored by its version alone.
 */
const cachedFiles = new Map<string, Promise<unknown>>();
let cachedRecord: ReturnType<typeof readInstalled> | undefined;
/**
 * The record that names the live version of each module. It is read once, and again after an update. A missing record
 * is not cached.
 */
async function liveRecord() {
  cachedRecord ??= readInstalled();
  const reading = cachedRecord;
  const record = await reading;
  // After an update, `cachedRecord` can already be a newer reading, which must stay.
  if (!record && cachedRecord === reading) cachedRecord = undefined;
  return record;
}
self.addEventListener('message', ({ data, ports }) => {
  if (data !== versionsChanged) return;
  cachedRecord = undefined;
  cachedFiles.clear();
  // The page that has installed the update waits for this reply.
  ports[0]?.postMessage(versionsChanged);
});

/** The folders of unpacked versions, by path. They never move, so each is opened once. */
const knownFolders = new Map<string, Promise<FileSystemDirectoryHandle>>();
/** Reads a file of an unpacked version. Undefined when the version has no such file. */
async function readVersion(version: string, path: string): Promise<File | undefined> {
  const fullPath = `${versionPath(version)}/${path}`;
  const slash = fullPath.lastIndexOf('/');
  const folderPath = fullPath.slice(0, slash);
  try {
    const opening = knownFolders.get(folderPath) ?? openFolder(folderPath.split('/'));
    knownFolders.set(folderPath, opening);
    const folder = await opening;
    const file = await folder.getFileHandle(fullPath.slice(slash + 1));
    return await file.getFile();
  } catch {
    knownFolders.delete(folderPath);
    return undefined;
  }
}

/**
 * Finds a part of a script in an old version, for a page that has been open since before an update. The name of a part
 * has a hash of its content, so it can't be the wrong one.
 */
async function readOldPart(module: string, name: string) {
  if (!/^part-\w+\.\w+$/.test(name)) return undefined;
  for (const version of await entryNames(versionsRoot)) {
    const file = version.startsWith(`${module}-`) && (await readVersion(version, name));
    if (file) return file;
  }
  return undefined;
}

/** Loads something once and then takes it from `cachedFiles`. A failure or a missing file is not cached. */
function loadOnce<T>(key: string, load: () => Promise<T | undefined>) {
  const cached = cachedFiles.get(key) as Promise<T | undefined> | undefined;
  if (cached) return cached;
  const loading = load();
  cachedFiles.set(key, loading);
  const forget = () => {
    cachedFiles.delete(key);
  };
  loading.then(value => {
    if (value === undefined) forget();
  }, forget);
  return loading;
}
/** The folder and the name of the shell's page: "app" and "login". */
const [shellFolder, shellName] = shellPage.split('/') as [string, string];
const shellText = (version: string, name: string) =>
  loadOnce(`${version}/${name}`, async () => (await readVersion(version, name))?.text());

/** How a page's security policy names an inline script that it allows: by the hash of its text. */
async function hashSource(script: string) {
  const hash = new Uint8Array(await crypto.subtle.digest('SHA-256', new TextEncoder().encode(script)));
  return `'sha256-${btoa(String.fromCharCode(...hash))}'`;
}
/** The shell's page with its styles and its first script inlined, so that the first screen waits for one request. */
async function composeShell(version: string) {
  // The shell's large script is read now, because the page asks for it next.
  void shellText(version, `${shellName}.js`);
  const page = await shellText(version, `${shellName}.html`);
  if (!page) return undefined;
  const tags = [...page.matchAll(/<link rel="stylesheet" href="(.+)">|<script src="(.+)"><\/script>/g)];
  const linkedFiles = await Promise.all(
    tags.map(async ([tag, styleAddress, scriptAddress]) => ({
      tag,
      element: styleAddress ? 'style' : 'script',
      text: await shellText(version, (styleAddress ?? scriptAddress)!),
    })),
  );
  // The page is also shown at the address "/", so the browser has to know from which folder its links start.
  let body = page.replace('<head>', `<head><base href="${encodeURI(dataRoot + shellPage)}">`);
  const scriptHashes: string[] = [];
  for (const { tag, element, text } of linkedFiles) {
    if (text === undefined) continue;
    // A closing tag in the text would end the inlined script or style.
    const inlineText = text.replace(/<\/(?=script|style)/gi, '<\\/');
    body = body.replace(tag, () => `<${element}>${inlineText}</${element}>`);
    if (element === 'script') scriptHashes.push(await hashSource(inlineText));
  }
  return { body, scriptHashes };
}

/** Reads a file of the installed app. Undefined when the app is not installed or has no such file. */
async function readFromApp(path: string, module: string, name: string) {
  const version = (await liveRecord())?.modules[module];
  if (!version) return undefined;
  if (path === shellPage) return loadOnce(version, () => composeShell(version));
  const isCached = module === shellFolder && /\.(js|css)$/.test(name);
  const file = await (isCached ? shellText(version, name) : readVersion(version, name));
  const body = file ?? (await readOldPart(module, name));
  return body === undefined ? undefined : { body, scriptHashes: [] };
}
/** Serves a file of the installed app. The address of a page has no ".html": "chat/index". */
async function fromDevice(event: FetchEvent, path: string) {
  const slash = path.indexOf('/');
  const module = path.slice(0, slash);
  const pathInModule = path.slice(slash + 1);
  const name = pathInModule.includes('.') ? pathInModule : `${pathInModule}.html`;
  const file = await readFromApp(path, module, name);
  if (!file) {
    // The app is not installed, or the browser has deleted it. The start page installs it.
    if (event.request.mode === 'navigate' && event.request.destination === 'document') return fromCache(event, '/');
    return new Response('Not installed', { status: 404 });
  }
  const { body, scriptHashes } = file;
  const extension = name.split('.').pop()!;
  return new Response(body, {
    headers: {
      'Content-Type': contentTypes[extension] ?? 'application/octet-stream',
      'Content-Security-Policy': pagePolicy({ scriptHashes }),
      'X-Content-Type-Options': 'nosniff',
    },
  });
}

self.addEventListener('install', event => {
  void self.skipWaiting();
  event.waitUntil(caches.open('start').then(cache => cache.addAll(startPageFiles)));
  // Tells the browser which addresses need this worker: the start page, and the installed app, which is below
  // "/device/". The browser sends all other requests straight to the server, without starting the worker. Some browsers
  // don't have this function.
  const installEvent = event as unknown as { addRoutes?: (rules: unknown[]) => Promise<void> };
  const patterns = [...startPageFiles, '/device/*'].map(pathname => ({
    urlPattern: new URLPattern({ pathname, baseURL: location.origin }),
  }));
  void installEvent.addRoutes?.([{ condition: { not: { or: patterns } }, source: 'network' }]);
});
self.addEventListener('activate', event => event.waitUntil(self.clients.claim()));
self.addEventListener('fetch', event => {
  const url = new URL(event.request.url);
  if (url.origin !== location.origin || event.request.method !== 'GET') return;
  const path = decodeURIComponent(url.pathname);
  // The address "/?install" opens the start page, even when an app is installed.
  if (path === '/' && !url.search) event.respondWith(openApp(event));
  else if (startPageFiles.includes(path)) event.respondWith(fromCache(event, path));
  else if (path.startsWith(dataRoot)) event.respondWith(fromDevice(event, path.slice(dataRoot.length)));
});
