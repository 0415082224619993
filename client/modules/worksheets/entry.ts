/** A worksheet in the module's table. Separately installed pages read the same table, so its short names stay. */
export interface Entry {
  /** The worksheet's own picture. Most worksheets have none and show `src.i`. */
  i?: string;
  /** The name of the drawing to colour, or the kind of task, such as "count". */
  cat: string;
  /*
   * The worksheet's page gets the next five fields in its address. The pages of this app use only `level`, the highest
   * number in the tasks, and `mode`, the kind of task. The others are for separately installed pages.
   */
  dcode: string;
  mcode: string;
  level: string;
  mode: string;
  db: string;
  /**
   * The page that plays it: its address (`u`), name (`h`), picture (`i`), colour of the cover (`c`), orientation (`o`).
   */
  src: { u: string; h: string; i: string; c?: string; o: string };
}
declare global {
  interface Window {
    wrkshtArr?: Record<string, Entry>;
    colordbarr?: Record<string, { i: string }>;
  }
}

/** The address of a worksheet's picture. Pages outside the module's folder give the path to it as `root`. */
export function pictureOf({ i, cat, src }: Entry, root = '') {
  const images = `${root}images/`;
  // Worksheets about letters and numbers have their own pictures in the menu's folder.
  if (i && src.u.includes('alphanum.html')) return `${images}menuImg/${i}.png`;
  if (i) return `${images}${i}.png`;
  if (src.i) return `${images}menuImg/${src.i}.png`;
  return `${images}drawing/${window.colordbarr?.[cat]?.i}.png`;
}
export const kindName = ({ src }: Entry) => src.h;
export const isColouring = (entry: Entry) => kindName(entry) === 'Colorpad';
/** The colour of the cover that the shell shows while a worksheet is loading. */
export const usualColour = '#60c4d8';
export const coverColour = ({ src }: Entry) => src.c ?? usualColour;
/** "p" for portrait, "l" for landscape. */
export const orientationOf = ({ src }: Entry) => src.o;
/** A homework, with the id and role of the account that opens it. */
interface Homework {
  id: string;
  member: string;
  role: string;
}
/** In the address of a worksheet, a value that doesn't apply is "NA". */
const practice: Homework = { id: 'NA', member: 'NA', role: 'NA' };
/** The address at which a worksheet is played, as homework or for practice. */
export const playerAddress = (code: string, entry: Entry, { id, member, role } = practice) => {
  const { cat, dcode, mcode, level, mode, db, src } = entry;
  const query = { wscode: code, cat, dcode, mcode, level, mode, db, wspid: 'NA', hwid: id, ovid: member, role };
  return `${src.u}?${new URLSearchParams(query)}`;
};
