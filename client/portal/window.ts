/**
 * Prepares the portal's window for the kit's screens, which expect the window of the app. `localStorage` is replaced by
 * one that lasts as long as the page: the browser's belongs to the app, and can be denied to a page in a frame of
 * another site. Calls and files go to the portal's own addresses.
 */
// Must be imported before the code below replaces `window.parent`, which `cookies.ts` reads.
import './cookies.ts';

const values = new Map<string, string>();
const storage: Pick<Storage, 'getItem' | 'setItem' | 'removeItem'> = {
  getItem: name => values.get(name) ?? null,
  setItem: (name, value) => {
    values.set(name, value);
  },
  removeItem: name => {
    values.delete(name);
  },
};
// The kit takes `window.parent` for the shell. In a frame that would be the institute's site, so `parent` is replaced
// by this window, as on a page without a shell.
Object.defineProperties(window, { parent: { value: window }, localStorage: { value: storage } });
try {
  // A browser that denies a page its storage throws an error here.
  window.sessionStorage;
} catch {
  Object.defineProperty(window, 'sessionStorage', { value: storage });
}

/** The address to which the portal sends its calls, at the server that signs people in. */
export const portalServer = `${window.OVConfig.account}/portal`;
const fileServer = `${portalServer}/Upload`;
Object.assign(window.OVConfig, { box_server: portalServer, fs: `${fileServer}/` });
window.getFileServer = () => fileServer;
