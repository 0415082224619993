/**
 * Serves the installed app from the device's data root. It may be stopped at any moment, so it holds nothing that it
 * could miss.
 */
import './alerts.worker.ts';
import { pagePolicy } from '../../contract/page-policy.ts';
import { folder, names } from './files.ts';
import { dataRoot, installed, shellPage, versionPath, versionsChanged } from './installed.ts';

declare const self: ServiceWorkerGlobalScope;
declare const UPDATE_KEY: string;

/** The start page opens without a network; what it was served last time is renewed behind its back. */
const startPage = ['/', '/install.js', '/config.js', '/icon.svg'];

async function fromCache(event: FetchEvent, address: string) {
  const cache = await caches.open('start');
  const renew = async () => {
    const answer = await fetch(address, { cache: 'no-cache' });
    if (answer.ok) await cache.put(address, answer.clone());
    return answer;
  };
  // The installer needs the server anyway: an older one would refuse what this server sends.
  if (address.endsWith('.js')) {
    const answer = await renew().catch(() => undefined);
    if (answer?.ok) return answer;
  }
  const kept = await cache.match(address);
  if (!kept) return renew();
  event.waitUntil(renew().catch(() => {}));
  return kept;
}

/** An installed app opens at once; one that another server signed is installed anew. */
async function openApp(event: FetchEvent) {
  if ((await liveRecord())?.key !== UPDATE_KEY) return fromCache(event, '/');
  // In place of a redirect, which takes its time: the page sets its own address.
  return fromDevice(event, shellPage);
}

const types: Record<string, string> = {
  html: 'text/html; charset=utf-8',
  js: 'text/javascript; charset=utf-8',
  css: 'text/css; charset=utf-8',
  wasm: 'application/wasm',
  json: 'application/json',
  svg: 'image/svg+xml',
  png: 'image/png',
};
/** The record is read once, and again after the installer has switched it. */
let live: ReturnType<typeof installed> | undefined;
async function liveRecord() {
  live ??= installed();
  const asked = live;
  const found = await asked;
  if (!found && live === asked) live = undefined;
  return found;
}
self.addEventListener('message', ({ data, ports }) => {
  if (data !== versionsChanged) return;
  live = undefined;
  held.clear();
  ports[0]?.postMessage(versionsChanged);
});

/** What was unpacked never changes, so its folder is looked up once. */
const opened = new Map<string, Promise<FileSystemDirectoryHandle>>();
async function readVersion(version: string, path: string): Promise<File | undefined> {
  const [name, ...folders] = path.split('/').reverse();
  const place = [versionPath(version), ...folders.reverse()].join('/');
  try {
    const found = opened.get(place) ?? folder(place.split('/'), false);
    opened.set(place, found);
    return await (await (await found).getFileHandle(name!)).getFile();
  } catch {
    opened.delete(place);
    return undefined;
  }
}

/** A page that was open before an update still loads parts of its own version: their names tell what they hold. */
async function readEarlier(module: string, name: string) {
  if (!/^part-\w+\.\w+$/.test(name)) return undefined;
  for (const version of await names(versionPath(''))) {
    const found = version.startsWith(`${module}-`) && (await readVersion(version, name));
    if (found) return found;
  }
  return undefined;
}

/** What the first screen waits for comes from memory while this worker lives. Names begin with a version. */
const held = new Map<string, Promise<unknown>>();
function hold<T>(name: string, make: () => Promise<T | undefined>) {
  const known = held.get(name) as Promise<T | undefined> | undefined;
  if (known) return known;
  const made = make();
  held.set(name, made);
  const forget = () => {
    held.delete(name);
  };
  made.then(found => {
    if (found === undefined) forget();
  }, forget);
  return made;
}
const [shellFolder, shellName] = shellPage.split('/') as [string, string];
const shellText = (version: string, name: string) =>
  hold(`${version}/${name}`, async () => (await readVersion(version, name))?.text());

/**
 * The shell's page with its styles and its first script in it, so that the first screen waits for one request. The large
 * script, which follows, is read ahead.
 */
async function composeShell(version: string) {
  void shellText(version, `${shellName}.js`);
  const page = await shellText(version, `${shellName}.html`);
  if (!page) return undefined;
  const tags = [...page.matchAll(/<link rel="stylesheet" href="(.+)">|<script src="(.+)"><\/script>/g)];
  const contents = await Promise.all(
    tags.map(([, style, script]) => shellText(version, (style ?? script)!.replace(`../${shellFolder}/`, ''))),
  );
  let body = page.replace('<head>', `<head><base href="${encodeURI(dataRoot + shellPage)}">`);
  let hashes = '';
  for (const [at, [tag, style]] of tags.entries()) {
    const text = contents[at]?.replace(/<\/(?=script|style)/gi, '<\\/');
    if (text === undefined) continue;
    body = body.replace(tag, () => (style ? `<style>${text}</style>` : `<script>${text}</script>`));
    if (style) continue;
    const hash = new Uint8Array(await crypto.subtle.digest('SHA-256', new TextEncoder().encode(text)));
    hashes += ` 'sha256-${btoa(String.fromCharCode(...hash))}'`;
  }
  return { body, hashes };
}

/** A page is named without its ending. */
async function fromDevice(event: FetchEvent, path: string) {
  const slash = path.indexOf('/');
  const module = path.slice(0, slash);
  const version = (await liveRecord())?.modules[module];
  const rest = path.slice(slash + 1);
  const name = rest.includes('.') ? rest : `${rest}.html`;
  const type = name.split('.').pop()!;
  let body: BodyInit | undefined;
  let hashes = '';
  if (version && path === shellPage) {
    const page = await hold(version, () => composeShell(version));
    if (page) ({ body, hashes } = page);
  } else if (version) {
    const isText = module === shellFolder && ['js', 'css'].includes(type);
    body = await (isText ? shellText(version, name) : readVersion(version, name));
    body ??= await readEarlier(module, name);
  }
  if (body === undefined) {
    // Nothing installed, or not any more: the start page installs the app again.
    if (event.request.mode === 'navigate' && event.request.destination === 'document') return fromCache(event, '/');
    return new Response('Not installed', { status: 404 });
  }
  return new Response(body, {
    headers: {
      'Content-Type': types[type] ?? 'application/octet-stream',
      'Content-Security-Policy': pagePolicy(hashes),
      'X-Content-Type-Options': 'nosniff',
    },
  });
}

self.addEventListener('install', event => {
  void self.skipWaiting();
  event.waitUntil(caches.open('start').then(cache => cache.addAll(startPage)));
  // Calls to the server need not wake this worker.
  const routes = event as unknown as { addRoutes?: (rules: unknown[]) => Promise<void> };
  const patterns = [...startPage, '/device/*'].map(pathname => ({
    urlPattern: new URLPattern({ pathname, baseURL: location.origin }),
  }));
  void routes.addRoutes?.([{ condition: { not: { or: patterns } }, source: 'network' }]);
});
self.addEventListener('activate', event => event.waitUntil(self.clients.claim()));
self.addEventListener('fetch', event => {
  const url = new URL(event.request.url);
  if (url.origin !== location.origin || event.request.method !== 'GET') return;
  const path = decodeURIComponent(url.pathname);
  if (path === '/' && !url.search) event.respondWith(openApp(event));
  else if (startPage.includes(path)) event.respondWith(fromCache(event, path));
  else if (path.startsWith(dataRoot)) event.respondWith(fromDevice(event, path.slice(dataRoot.length)));
});
