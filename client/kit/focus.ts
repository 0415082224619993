/** Whether this page is the one on view: work in the background can wait for that. */
import { shell } from '../frame/shell.ts';
import { settings } from './settings.ts';

const waiting: (() => void)[] = [];
export const isOnView = () => shell.checkMenu?.(settings.item) ?? true;
export const untilOnView = () => (isOnView() ? Promise.resolve() : new Promise<void>(done => waiting.push(done)));

/** The shell put this page on view. */
export const runWaitingWork = () => {
  for (const done of waiting.splice(0)) done();
};
