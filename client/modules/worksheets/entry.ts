/** What is known of a worksheet. */
export interface Entry {
  /** A picture of its own; most show that of their kind. */
  i?: string;
  /** The drawing of a colouring, else the kind of task. */
  cat: string;
  dcode: string;
  mcode: string;
  level: string;
  mode: string;
  db: string;
  /** Of the player: address (`u`), name (`h`), picture (`i`), colour of the cover (`c`) and orientation (`o`). */
  src: { u: string; h: string; i: string; c?: string; o: string };
}
declare global {
  interface Window {
    wrkshtArr?: Record<string, Entry>;
    colordbarr?: Record<string, { i: string }>;
  }
}

/** The picture of a worksheet; `root` leads to the module's folder. */
export function pictureOf({ i, cat, src }: Entry, root: string) {
  const images = `${root}images/`;
  if (i) return `${images}${src.u.includes('alphanum.html') ? 'menuImg/' : ''}${i}.png`;
  return src.i ? `${images}menuImg/${src.i}.png` : `${images}drawing/${window.colordbarr?.[cat]?.i}.png`;
}
export const kindName = ({ src }: Entry) => src.h;
export const isColouring = (entry: Entry) => kindName(entry) === 'Colorpad';
/** Of the shell's cover while a worksheet is loaded. */
export const usualColour = '#60c4d8';
export const coverColour = ({ src }: Entry) => src.c ?? usualColour;
/** "p" upright, "l" on its side. */
export const orientationOf = ({ src }: Entry) => src.o;
/** Where a worksheet is played; `homework` is "NA" when it is none. */
export const playerAddress = (code: string, entry: Entry, homework: string, member: string, role: string) => {
  const { cat, dcode, mcode, level, mode, db, src } = entry;
  const query = { wscode: code, cat, dcode, mcode, level, mode, db, wspid: 'NA', hwid: homework, ovid: member, role };
  return `${src.u}?${new URLSearchParams(query)}`;
};
