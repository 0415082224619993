/**
 * What other pages expect of their window, as the portal has it. It keeps nothing where the app does, in the same
 * browser; in the frame of another site a browser denies it more than cookies. Its calls and files have addresses of
 * their own.
 */
// It asks for the window's parent before another one is put in its place.
import './cookies.ts';

const kept = new Map<string, string>();
const storage: Pick<Storage, 'getItem' | 'setItem' | 'removeItem'> = {
  getItem: name => kept.get(name) ?? null,
  setItem: (name, value) => {
    kept.set(name, value);
  },
  removeItem: name => {
    kept.delete(name);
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
