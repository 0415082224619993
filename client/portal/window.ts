/**
 * What other pages expect of their window, as the portal has it. It keeps nothing where the app does, in the same
 * browser; in the frame of another site a browser denies it more than cookies. Its calls and files have addresses of
 * their own.
 */
/** The institute's site, when it shows the portal in a frame: nothing for the pages to ask. */
export const site = window.parent === window ? undefined : window.parent;

const kept = new Map<string, string>();
const storage: Pick<Storage, 'getItem' | 'setItem' | 'removeItem'> = {
  getItem: name => kept.get(name) ?? null,
  setItem: (name, value) => void kept.set(name, value),
  removeItem: name => void kept.delete(name),
};
Object.defineProperties(window, { parent: { value: window }, localStorage: { value: storage } });

export const server = `${window.OVConfig.account}/portal`;
Object.assign(window.OVConfig, { box_server: server, fs: `${server}/Upload/` });
window.getFileServer = () => `${server}/Upload`;

/** Lasts until the browser is closed; without a value it goes. */
export function writeCookie(name: string, value = '') {
  const across = site ? 'samesite=none; secure; partitioned' : 'samesite=lax';
  // biome-ignore lint/suspicious/noDocumentCookie: the other way is not in every browser
  document.cookie = `${name}=${value}; path=/portal; ${across}${value ? '' : '; max-age=0'}`;
}
