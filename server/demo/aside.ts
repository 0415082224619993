/** A demo that another version of the app made is set aside, so that the demo always starts. Real institutes stay. */
import { mkdirSync, readdirSync, renameSync } from 'node:fs';
import { join } from 'node:path';
import Sqlite from 'better-sqlite3';
import { today } from '../domain/clock.ts';
import { demoNames } from './classes.ts';

/** Whether all institutes in it are the demo's. */
function isDemo(folder: string) {
  const file = new Sqlite(join(folder, 'orvellium.sqlite'), { readonly: true });
  try {
    const names = file.prepare('select name from organisation').pluck().all() as string[];
    return names.every(name => demoNames().includes(name));
  } finally {
    file.close();
  }
}

const prefix = 'before-';
/** Answers where a demo lies now, or nothing when it is none. The folder itself stays: it may be a disk of its own. */
export function setDemoAside(folder: string) {
  if (!isDemo(folder)) return undefined;
  const found = readdirSync(folder).filter(name => !name.startsWith(prefix) && !name.startsWith('server.lock'));
  const times = readdirSync(folder).filter(name => name.startsWith(`${prefix}${today()}`)).length;
  const place = join(folder, `${prefix}${today()}${times ? `-${times + 1}` : ''}`);
  mkdirSync(place, { mode: 0o700 });
  for (const name of found) renameSync(join(folder, name), join(place, name));
  return place;
}
