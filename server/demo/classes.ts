/** The demo's institutes with their branches, academic sessions, classes and subjects. */
import { today } from '../domain/clock.ts';
import { store } from '../store/store.ts';

const organisation = (id: number, name: string, type: 'S' | 'C', worksheets = 1) =>
  store.insert('insert into organisation(id, name, type, worksheets) values (?, ?, ?, ?)', id, name, type, worksheets);
const branch = (organisation: number, name: string, head = 1) =>
  store.insert('insert into branch(organisation, name, head) values (?, ?, ?)', organisation, name, head);

/** The year runs from April to March; there is always one before and one after. */
function addSessions(branch: number) {
  const year = Number(today().slice(0, 4)) - (today().slice(5) < '04-01' ? 1 : 0);
  return [year - 1, year, year + 1].map(first =>
    store.insert(
      'insert into academic_session(branch, name, starts, ends) values (?, ?, ?, ?)',
      branch,
      `${first}-${String(first + 1).slice(2)}`,
      `${first}-04-01`,
      `${first + 1}-03-31`,
    ),
  );
}
function addClass(session: number, branches: number[], name: string, sections: string) {
  const [head] = branches;
  const level = Number(name);
  const id = store.insert(
    'insert into class(branch, academic_session, name, level, position) values (?, ?, ?, ?, ?)',
    ...[head, session, name, level, level],
  );
  for (const place of branches)
    for (const section of sections.split(' ').filter(Boolean))
      store.run('insert into section(class, branch, name) values (?, ?, ?)', id, place, section);
  for (const subject of ['English', 'Hindi', 'Mathematics', 'Science', 'History'])
    store.run('insert into subject(branch, class, name) values (?, ?, ?)', head, id, subject);
}

export function fillInstitutes() {
  organisation(12, 'Greenfield School', 'S', 0);
  organisation(40, 'Summit Classes', 'C');
  organisation(197, 'Mossbeck School', 'S');
  organisation(500, 'Sunrise School', 'S');
  const main = branch(12, 'Main');
  const lakeside = branch(12, 'Lakeside', 0);
  for (const session of addSessions(main)) {
    for (const name of ['5', '6', '7', '8', '9']) addClass(session, [main, lakeside], name, 'A B');
    addClass(session, [main, lakeside], '10', '');
  }
  const mossbeck = branch(197, 'Mossbeck School');
  const sunrise = branch(500, 'Sunrise School');
  for (const place of [mossbeck, sunrise])
    for (const session of addSessions(place)) addClass(session, [place], '7', 'A');
  const summit = branch(40, 'Summit Classes');
  addSessions(summit);
  // Nothing stands in it yet: its administrator begins with the first session.
  organisation(600, 'Riverside School', 'S');
  const riverside = branch(600, 'Riverside School');
  organisation(601, 'Harbour Classes', 'C');
  const harbour = branch(601, 'Harbour Classes');
  return { main, lakeside, summit, mossbeck, sunrise, riverside, harbour };
}
export type Institutes = ReturnType<typeof fillInstitutes>;
