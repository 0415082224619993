/** All worksheets by their codes. The chat loads this table too, to show homework with its name and picture. */
import type { CatalogueEntry } from './entry.ts';

/** The folder that this module has in the finished app. */
const moduleFolder = '../tandrel';

/** A worksheet with tasks of one kind. No number in them is higher than `level`. `entry.ts` explains the fields. */
const numberTasks = (cat: 'count' | 'add', name: string, colour: string, level: number): CatalogueEntry => ({
  cat,
  dcode: '',
  mcode: '',
  level: String(level),
  mode: cat,
  db: '',
  src: { u: `${moduleFolder}/count`, h: name, i: cat, c: colour, o: 'p' },
});
/** A drawing to colour. `cat` is its name in `drawings.ts`. */
const colouring = (cat: string): CatalogueEntry => ({
  cat,
  dcode: '',
  mcode: '',
  level: '1',
  mode: 'colour',
  db: 'colordb',
  src: { u: `${moduleFolder}/colour`, h: 'Colorpad', i: '', c: '#63b9c0', o: 'p' },
});

const wrkshtArr: Record<string, CatalogueEntry> = {
  'count-5': numberTasks('count', 'Counting', '#60c4d8', 5),
  'count-10': numberTasks('count', 'Counting', '#60c4d8', 10),
  'add-10': numberTasks('add', 'Adding', '#80ad38', 10),
  'colour-fish': colouring('fish'),
  'colour-flower': colouring('flower'),
};
Object.assign(window, { wrkshtArr });
