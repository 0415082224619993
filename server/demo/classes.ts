/** The demo's institutes with their branches, academic sessions, classes and subjects. */
import { readFileSync } from 'node:fs';
import { fileURLToPath } from 'node:url';
import { today } from '../domain/clock.ts';
import { applyFile } from '../domain/institutes.ts';
import { readInstitute } from '../institute-file.ts';
import { store } from '../store/store.ts';

const names = ['greenfield', 'mossbeck', 'sunrise', 'summit', 'riverside', 'harbour'] as const;
/** The demo's institutes have files as real ones do. */
const pathOf = (name: string) => fileURLToPath(new URL(`institutes/${name}.yaml`, import.meta.url));
const apply = (name: string, parts?: Parameters<typeof applyFile>[2]) =>
  applyFile(pathOf(name), readFileSync(pathOf(name), 'utf8'), parts);
/** What the institutes are called. */
export const demoNames = () => names.map(name => readInstitute(readFileSync(pathOf(name), 'utf8')).name);
/** Called once there are classes, subjects and people, of whom the files say something too. */
export const applyFiles = () => {
  for (const name of names) apply(name);
};
const branchOf = (organisation: number, name: string) =>
  store.one<{ id: number }>('select id from branch where organisation = ? and name = ?', organisation, name)!.id;

/** The year runs from April to March; there is always one before and one after. */
function addSessions(branch: number) {
  const year = Number(today().slice(0, 4)) - (today().slice(5) < '04-01' ? 1 : 0);
  return [year - 1, year, year + 1].map(first =>
    store.add('academic_session', {
      branch,
      name: `${first}-${String(first + 1).slice(2)}`,
      starts: `${first}-04-01`,
      ends: `${first + 1}-03-31`,
    }),
  );
}
function addClass(session: number, branches: number[], name: string, sections: string) {
  const [head] = branches;
  const position = Number(name);
  const id = store.add('class', { branch: head, academic_session: session, name, level: position + 1, position });
  for (const place of branches) {
    for (const section of sections.split(' ').filter(Boolean))
      store.addWithoutId('section', { class: id, branch: place, name: section });
  }
  for (const subject of ['English', 'Hindi', 'Mathematics', 'Science', 'History'])
    store.addWithoutId('subject', { branch: head, class: id, name: subject });
}

export function fillInstitutes() {
  for (const name of names) apply(name, ['folders']);
  const main = branchOf(12, 'Main');
  const lakeside = branchOf(12, 'Lakeside');
  for (const session of addSessions(main)) {
    for (const name of ['5', '6', '7', '8', '9']) addClass(session, [main, lakeside], name, 'A B');
    addClass(session, [main, lakeside], '10', '');
  }
  const mossbeck = branchOf(197, 'Mossbeck School');
  const sunrise = branchOf(500, 'Sunrise School');
  for (const place of [mossbeck, sunrise]) {
    for (const session of addSessions(place)) addClass(session, [place], '7', 'A');
  }
  const summit = branchOf(40, 'Summit Classes');
  addSessions(summit);
  // Riverside School has nothing yet: its administrator begins with the first session.
  const riverside = branchOf(600, 'Riverside School');
  const harbour = branchOf(601, 'Harbour Classes');
  return { main, lakeside, summit, mossbeck, sunrise, riverside, harbour };
}
export type Institutes = ReturnType<typeof fillInstitutes>;
