/** The shell around this page. A page that is opened on its own does without: its wishes then have no effect. */
import type { Account } from '../../contract/records.ts';
import type { ShellServices } from '../shell/services.ts';

type ShellWindow = Partial<ShellServices> & { loginCookieString?: string; openAccount?: Account };
const around = (window.parent === window ? {} : window.parent) as ShellWindow;

/** Calls a service of the shell where there is one. */
export function tell<Name extends keyof ShellServices>(
  name: Name,
  ...args: ShellServices[Name] extends (...args: infer A) => unknown ? A : never
) {
  (around[name] as ((...args: unknown[]) => unknown) | undefined)?.(...args);
}
export const shell = around;
