/** The demo's institutes with their branches, academic sessions, classes and subjects. */
import { readFileSync } from 'node:fs';
import { fileURLToPath } from 'node:url';
import { today } from '../domain/clock.ts';
import { applyFile, type Part } from '../domain/institutes.ts';
import { readInstitute } from '../institute-file.ts';
import { store } from '../store/store.ts';

const fileNames = ['greenfield', 'mossbeck', 'sunrise', 'summit', 'riverside', 'harbour'] as const;
/** The path of an institute's file. The demo's institutes have files like those of real institutes. */
const pathOf = (name: string) => fileURLToPath(new URL(`institutes/${name}.yaml`, import.meta.url));
/** Applies the file with this name, or only some parts of it. */
const apply = (name: string, parts?: readonly Part[]) =>
  applyFile(pathOf(name), readFileSync(pathOf(name), 'utf8'), parts);
/** The names of the demo's institutes. */
export const demoNames = () => fileNames.map(name => readInstitute(readFileSync(pathOf(name), 'utf8')).name);
/** Applies the whole files. The classes, subjects and people that they name have to exist already. */
export const applyFiles = () => {
  for (const name of fileNames) apply(name);
};
/** `organisation` is the institute's number in its file, such as 12 for Greenfield School. */
const branchOf = (organisation: number, name: string) =>
  store.one<{ id: number }>('select id from branch where organisation = ? and name = ?', organisation, name)!.id;

/** Adds the sessions of last year, this year and next year. Each runs from April to March. */
function addSessions(branch: number) {
  const calendarYear = Number(today().slice(0, 4));
  const isBeforeApril = today().slice(5) < '04-01';
  const thisYear = isBeforeApril ? calendarYear - 1 : calendarYear;
  return [thisYear - 1, thisYear, thisYear + 1].map(firstYear =>
    store.add('academic_session', {
      branch,
      name: `${firstYear}-${String(firstYear + 1).slice(2)}`,
      starts: `${firstYear}-04-01`,
      ends: `${firstYear + 1}-03-31`,
    }),
  );
}
/**
 * Adds a class with five subjects. The first of the branches is the head branch. `sections` is a text such as "A B":
 * each branch gets them all. With an empty text the class has no sections.
 */
function addClass(session: number, branches: number[], name: string, sections: string) {
  const [head] = branches;
  const position = Number(name);
  // Levels are the numbers in `standardClasses`. These begin with "Less than 1", so class 7 has level 8.
  const id = store.add('class', { branch: head, academic_session: session, name, level: position + 1, position });
  for (const branch of branches) {
    for (const section of sections.split(' ').filter(Boolean)) {
      store.addWithoutId('section', { class: id, branch, name: section });
    }
  }
  for (const subject of ['English', 'Hindi', 'Mathematics', 'Science', 'History']) {
    store.addWithoutId('subject', { branch: head, class: id, name: subject });
  }
}

export function fillInstitutes() {
  // At first only the institutes, their branches and the folders of their drives are taken from the files. What the files
  // say about classes and people follows in `applyFiles`.
  for (const name of fileNames) apply(name, ['folders']);
  const main = branchOf(12, 'Main');
  const lakeside = branchOf(12, 'Lakeside');
  for (const session of addSessions(main)) {
    for (const name of ['5', '6', '7', '8', '9']) addClass(session, [main, lakeside], name, 'A B');
    addClass(session, [main, lakeside], '10', '');
  }
  const mossbeck = branchOf(197, 'Mossbeck School');
  const sunrise = branchOf(500, 'Sunrise School');
  for (const branch of [mossbeck, sunrise]) {
    for (const session of addSessions(branch)) addClass(session, [branch], '7', 'A');
  }
  // `fillCoaching` adds the courses and batches of Summit Classes later.
  const summit = branchOf(40, 'Summit Classes');
  // Riverside School and Harbour Classes have only an administrator, who begins with the first session or course.
  const riverside = branchOf(600, 'Riverside School');
  const harbour = branchOf(601, 'Harbour Classes');
  return { main, lakeside, summit, mossbeck, sunrise, riverside, harbour };
}
/**
 * The ids of the demo's branches. `main` and `lakeside` belong to Greenfield School, `summit` and `harbour` are
 * coaching institutes, and the others are schools with one branch.
 */
export type DemoBranches = ReturnType<typeof fillInstitutes>;
