/** An institute's logo: a picture beside its file. Exams and the website show it. */
import { readFileSync, statSync } from 'node:fs';
import { extname } from 'node:path';
import { store } from '../store/store.ts';

const types: Partial<Record<string, string>> = {
  '.png': 'image/png',
  '.jpg': 'image/jpeg',
  '.jpeg': 'image/jpeg',
  '.webp': 'image/webp',
};
/** Pages load it while an exam begins. */
const most = 200_000;
const joint = ';base64,';

/** The picture as it is kept, or nothing when the file is none. */
export function readLogo(path: string) {
  const type = types[extname(path).toLowerCase()];
  const found = statSync(path, { throwIfNoEntry: false });
  return type && found?.isFile() && found.size <= most ? type + joint + readFileSync(path, 'base64') : undefined;
}
/** Answers whether it is another one than before. */
export const keepLogo = (organisation: number, logo: string) =>
  store.run('update organisation set logo = ? where id = ? and logo <> ?', logo, organisation, logo) > 0;
export const hasLogo = (organisation: number) =>
  !!store.one("select 1 from organisation where id = ? and logo <> ''", organisation);
export function logoOf(organisation: number) {
  const found = store.one<{ logo: string }>('select logo from organisation where id = ?', organisation);
  const [type, text] = found?.logo.split(joint) ?? [];
  return type && text ? { type, bytes: Buffer.from(text, 'base64') } : undefined;
}
