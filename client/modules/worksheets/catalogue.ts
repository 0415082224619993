/** All worksheets by their codes. The chat loads this table too, to show homework with its name and picture. */
import type { CatalogueEntry } from './entry.ts';

/** The folder that this module has in the finished app. */
const moduleFolder = '../tandrel';

type Kind = Record<'page' | 'name' | 'picture' | 'colour', string>;
/** What all worksheets of one kind share, under the short names that `entry.ts` explains. */
const kindOf = ({ page, name, picture, colour }: Kind): CatalogueEntry['src'] => ({
  u: `${moduleFolder}/${page}`,
  h: name,
  i: picture,
  c: colour,
  o: 'p',
});
/** A worksheet with tasks of one kind. No number in them is higher than `level`. `entry.ts` explains the fields. */
const numberTasks = (cat: 'count' | 'add', name: string, colour: string, level: number): CatalogueEntry => ({
  cat,
  dcode: '',
  mcode: '',
  level: String(level),
  mode: cat,
  db: '',
  src: kindOf({ page: 'count', name, picture: cat, colour }),
});
/** A drawing to colour. `cat` is its name in `drawings.ts`. */
const colouring = (cat: string): CatalogueEntry => ({
  cat,
  dcode: '',
  mcode: '',
  level: '1',
  mode: 'colour',
  db: 'colordb',
  src: kindOf({ page: 'colour', name: 'Colorpad', picture: '', colour: '#63b9c0' }),
});

const wrkshtArr: Record<string, CatalogueEntry> = {
  'count-5': numberTasks('count', 'Counting', '#60c4d8', 5),
  'count-10': numberTasks('count', 'Counting', '#60c4d8', 10),
  'add-10': numberTasks('add', 'Adding', '#80ad38', 10),
  'colour-fish': colouring('fish'),
  'colour-flower': colouring('flower'),
};
Object.assign(window, { wrkshtArr });
