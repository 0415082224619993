/** The shell around this page. Where a page is opened on its own there is none, and what it tells the shell has no effect. */
import type { Account } from '../../contract/records.ts';
import type { ShellServices } from '../shell/services.ts';

type ShellWindow = Partial<ShellServices> & { loginCookieString?: string; openAccount?: Account };
export const shell = (window.parent === window ? {} : window.parent) as ShellWindow;

/** Calls a service of the shell, if there is a shell. */
export function tell<Name extends keyof ShellServices>(
  name: Name,
  ...args: ShellServices[Name] extends (...args: infer A) => unknown ? A : never
) {
  (shell[name] as ((...args: unknown[]) => unknown) | undefined)?.(...args);
}
