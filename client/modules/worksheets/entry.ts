/** A worksheet in the catalogue. Separately installed pages read it too, so the short names of its fields stay. */
export interface CatalogueEntry {
  /** The worksheet's own picture. Most worksheets have none and show that of their kind, `src.i`. */
  i?: string;
  /** The worksheet's category: "count" or "add" for tasks, and for a drawing its name, such as "fish". */
  cat: string;
  /*
   * The worksheet's page gets the next five fields in its address. The pages of this app use only `level`, the highest
   * number in the tasks, and `mode`, which is "add" for additions. The others are for separately installed pages.
   */
  dcode: string;
  mcode: string;
  level: string;
  mode: string;
  db: string;
  /**
   * What all worksheets of one kind share: the address of their page (`u`), the name of the kind, such as "Counting"
   * (`h`), a picture (`i`), the colour of the cover (`c`) and the orientation (`o`).
   */
  src: { u: string; h: string; i: string; c?: string; o: string };
}
declare global {
  interface Window {
    /** The catalogue: all worksheets by their codes. */
    wrkshtArr?: Record<string, CatalogueEntry>;
    /** The drawings to colour, by name. `i` is the name of the picture. */
    colordbarr?: Record<string, { i: string }>;
  }
}

/** The address of a worksheet's picture. Pages outside the module's folder give the path to it as `root`. */
export function pictureOf({ i, cat, src }: CatalogueEntry, root = '') {
  const images = `${root}images/`;
  // Worksheets about letters and numbers have their own pictures in the menu's folder.
  if (i && src.u.includes('alphanum.html')) return `${images}menuImg/${i}.png`;
  if (i) return `${images}${i}.png`;
  if (src.i) return `${images}menuImg/${src.i}.png`;
  // A drawing shows itself.
  return `${images}drawing/${window.colordbarr?.[cat]?.i}.png`;
}
export const kindName = ({ src }: CatalogueEntry) => src.h;
export const isColouring = (entry: CatalogueEntry) => kindName(entry) === 'Colorpad';
/** The colour of the cover that the shell shows while a worksheet is loading. */
export const usualColour = '#60c4d8';
export const coverColour = ({ src }: CatalogueEntry) => src.c ?? usualColour;
/** "p" for portrait, "l" for landscape. */
export const orientationOf = ({ src }: CatalogueEntry) => src.o;
/** A homework, with the id and role of the account that opens it. */
interface Homework {
  id: string;
  member: string;
  role: string;
}
/** In the address of a worksheet, a value that doesn't apply is "NA". */
const practice: Homework = { id: 'NA', member: 'NA', role: 'NA' };
/** The address that opens a worksheet, as homework or for practice. */
export const playerAddress = (code: string, entry: CatalogueEntry, { id, member, role } = practice) => {
  const { cat, dcode, mcode, level, mode, db, src } = entry;
  const query = { wscode: code, cat, dcode, mcode, level, mode, db, wspid: 'NA', hwid: id, ovid: member, role };
  return `${src.u}?${new URLSearchParams(query)}`;
};
