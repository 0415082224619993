/** Tells whether the shell shows this page or another one. Work in the background can wait until this page is shown. */
import { shell } from '../frame/shell.ts';
import { settings } from './settings.ts';

const waiting: (() => void)[] = [];
/** A page that was opened without the shell is always on view. */
export const isOnView = () => shell.checkMenu?.(settings.menuItem) ?? true;
/** Resolves once the shell shows this page. */
export const untilOnView = () => (isOnView() ? Promise.resolve() : new Promise<void>(done => waiting.push(done)));

/** Resolves once somebody can see this page: the shell shows it, and the app is not in the background. */
export async function untilSeen() {
  await untilOnView();
  while (document.hidden) {
    await new Promise(done => document.addEventListener('visibilitychange', done, { once: true }));
  }
}

/** Called when the shell shows this page: starts the work that has waited for that. */
export const runWaitingWork = () => {
  for (const done of waiting.splice(0)) done();
};
