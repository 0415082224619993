/** The window of the shell, which shows this page in a frame. An empty object when the page is opened on its own. */
import type { Account } from '../../contract/records.ts';
import type { ShellServices } from '../shell/services.ts';

type ShellWindow = Partial<ShellServices> & {
  /** The cookies of the sign-in. Uploads send the key that is in them. */
  loginCookieString?: string;
  openAccount?: Account;
};
export const shell = (window.parent === window ? {} : window.parent) as ShellWindow;

/** Calls a service of the shell. Does nothing when the page has no shell. */
export function tell<Name extends keyof ShellServices>(
  name: Name,
  ...args: ShellServices[Name] extends (...args: infer A) => unknown ? A : never
) {
  (shell[name] as ((...args: unknown[]) => unknown) | undefined)?.(...args);
}
