/** The logo of an institute, read from a picture beside the institute's file. Exams and the website show it. */
import { readFileSync, statSync } from 'node:fs';
import { extname } from 'node:path';
import { store } from '../store/store.ts';

const types: Partial<Record<string, string>> = {
  '.png': 'image/png',
  '.jpg': 'image/jpeg',
  '.jpeg': 'image/jpeg',
  '.webp': 'image/webp',
};
/** In bytes. Students load the logo while an exam begins, so it has to be small. */
const largestLogo = 200_000;
/** Stands between the type and the content in a stored logo: "image/png;base64,iVBOR...". */
const separator = ';base64,';

/** Reads a picture into the text that is stored, or returns undefined when it is too large or no picture. */
export function readLogo(path: string) {
  const type = types[extname(path).toLowerCase()];
  const file = statSync(path, { throwIfNoEntry: false });
  if (!type || !file?.isFile() || file.size > largestLogo) return undefined;
  return type + separator + readFileSync(path, 'base64');
}
/** Stores the logo, and returns whether it differs from the one before. */
export const keepLogo = (organisation: number, logo: string) =>
  store.run('update organisation set logo = ? where id = ? and logo <> ?', logo, organisation, logo) > 0;
export const hasLogo = (organisation: number) =>
  !!store.one("select 1 from organisation where id = ? and logo <> ''", organisation);
export function logoOf(organisation: number) {
  const stored = store.one<{ logo: string }>('select logo from organisation where id = ?', organisation);
  const [type, content] = stored?.logo.split(separator) ?? [];
  return type && content ? { type, bytes: Buffer.from(content, 'base64') } : undefined;
}
