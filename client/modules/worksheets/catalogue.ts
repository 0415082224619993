/**
 * All worksheets by their codes. The chat loads this table too, to show a homework's name and picture and to open it.
 * In the finished app, the worksheet module is in the folder "tandrel".
 */
import type { CatalogueEntry } from './entry.ts';

/** A worksheet with tasks of one kind. No number in them is higher than `level`. `entry.ts` explains the fields. */
const numberTasks = (cat: 'count' | 'add', name: string, colour: string, level: number): CatalogueEntry => ({
  cat,
  dcode: '',
  mcode: '',
  level: String(level),
  mode: cat,
  db: '',
  src: { u: '../tandrel/count', h: name, i: cat, c: colour, o: 'p' },
});
/** A drawing to colour. `cat` is its name in `drawings.ts`. */
const colouring = (cat: string): CatalogueEntry => ({
  cat,
  dcode: '',
  mcode: '',
  level: '1',
  mode: 'colour',
  db: 'colordb',
  src: { u: '../tandrel/colour', h: 'Colorpad', i: '', c: '#63b9c0', o: 'p' },
});

const wrkshtArr: Record<string, CatalogueEntry> = {
  'count-5': numberTasks('count', 'Counting', '#60c4d8', 5),
  'count-10': numberTasks('count', 'Counting', '#60c4d8', 10),
  'add-10': numberTasks('add', 'Adding', '#80ad38', 10),
  'colour-fish': colouring('fish'),
  'colour-flower': colouring('flower'),
};
Object.assign(window, { wrkshtArr });
