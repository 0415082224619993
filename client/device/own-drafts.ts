/**
 * At a computer people may write in two windows at once, so each window of the web edition has drafts of its own. The next
 * window that is opened takes over those of closed ones.
 */
import { storage } from './storage.ts';
import { holdLock } from './windows.ts';

/** The word for this window in the keys of its drafts: "7" for the account 7, or "7.2" when another window has "7". */
export const draftOwner = (account: string) => (WEB && sessionStorage.getItem(`drafts ${account}`)) || account;
/** Finds the drafts of an account that are stored on this device, also those of other windows. */
export const storedDrafts = (account: string) =>
  storage.keys().flatMap(key => {
    const [, owner, name] = /^draft (\S+) (.+)$/s.exec(key) ?? [];
    return owner && name && owner.split('.')[0] === account ? [{ key, owner, name }] : [];
  });

/** Has to be called before the account's pages load. */
export async function takeOverDrafts(account: string) {
  const draftsOf = (owner: string) => storedDrafts(account).filter(draft => draft.owner === owner);
  // A window holds the locks on its drafts until it closes.
  const take = (owner: string) => holdLock(`drafts ${owner}`, { ifAvailable: true });
  let own = draftOwner(account);
  if (!(await take(own))) {
    own = `${account}.${Date.now()}`;
    await take(own);
  }
  sessionStorage.setItem(`drafts ${account}`, own);
  for (const owner of new Set(storedDrafts(account).map(draft => draft.owner))) {
    // A form can show only one of two notices. The other one waits for the next window, together with its recipients.
    const isWritingSame = draftsOf(owner).some(({ name }) => storage.readText(`draft ${own} ${name}`));
    if (isWritingSame || !(await take(owner))) continue;
    for (const { key, name } of draftsOf(owner)) {
      storage.writeText(`draft ${own} ${name}`, storage.readText(key)!);
      storage.remove(key);
    }
  }
}
