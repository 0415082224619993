/**
 * The kit's screens expect a window as the app has it. The portal's is made like it here, with a store that lasts as long as
 * the page: the browser's own belongs to the app, and is closed to a page in the frame of another site. Calls and files have
 * addresses of the portal's own.
 */
// Must come first: it reads the window's parent, which is replaced below.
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
Object.defineProperties(window, { parent: { value: window }, localStorage: { value: storage } });
try {
  window.sessionStorage;
} catch {
  Object.defineProperty(window, 'sessionStorage', { value: storage });
}

export const server = `${window.OVConfig.account}/portal`;
Object.assign(window.OVConfig, { box_server: server, fs: `${server}/Upload/` });
window.getFileServer = () => `${server}/Upload`;
