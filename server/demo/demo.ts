/** The demo institute: people whom testers and the documents know by name. Modules add to it; these people stay. */
import { now, today } from '../domain/clock.ts';
import { hashCode } from '../domain/secrets.ts';
import { store } from '../store/store.ts';
import { fillChat } from './chat.ts';
import { fillCommunity } from './community.ts';
import { fillFeed } from './feed.ts';
import { fillNotices } from './notices.ts';
import { fillOffice } from './office.ts';

const access = {
  classTeacher: 'mnMnu_2@mnMnu_17@mnMnu_36@mChat',
  none: 'NA',
  office: '@@@mShare,mChat',
};

export async function fillDemo() {
  if (store.one('select 1 from organisation')) return;
  const pin = await hashCode('1234');
  store.transaction(() => {
    const institutes = fillInstitutes();
    fillPeople(institutes, pin);
    fillChat(institutes);
    fillCommunity(institutes);
    fillOffice(institutes);
    fillFeed(institutes);
    fillNotices(institutes);
  });
}

type Institutes = ReturnType<typeof fillInstitutes>;
function fillInstitutes() {
  const organisation = (id: number, name: string, type: 'S' | 'C', worksheets = 1) =>
    store.insert(
      'insert into organisation(id, name, type, worksheets) values (?, ?, ?, ?)',
      id,
      name,
      type,
      worksheets,
    );
  const branch = (organisation: number, name: string, head = 1) => {
    const id = store.insert('insert into branch(organisation, name, head) values (?, ?, ?)', organisation, name, head);
    // The year runs from April to March; there is always one before and one after.
    const year = Number(today().slice(0, 4)) - (today().slice(5) < '04-01' ? 1 : 0);
    for (const first of [year - 1, year, year + 1])
      store.run(
        'insert into academic_session(branch, name, starts, ends, current) values (?, ?, ?, ?, ?)',
        id,
        `${first}-${String(first + 1).slice(2)}`,
        `${first}-04-01`,
        `${first + 1}-03-31`,
        first === year ? 1 : 0,
      );
    return id;
  };
  const classOf = (branch: number, name: string, level: number, sections: string) => {
    const id = store.insert(
      'insert into class(branch, name, level, position) values (?, ?, ?, ?)',
      branch,
      name,
      level,
      level,
    );
    for (const section of sections.split(' ').filter(Boolean))
      store.run('insert into section(class, name) values (?, ?)', id, section);
  };

  organisation(12, 'Greenfield School', 'S', 0);
  organisation(40, 'Summit Classes', 'C');
  organisation(197, 'Mossbeck School', 'S');
  organisation(500, 'Sunrise School', 'S');
  const main = branch(12, 'Main');
  const lakeside = branch(12, 'Lakeside', 0);
  for (const place of [main, lakeside]) {
    for (const level of [5, 6, 7, 8, 9]) classOf(place, String(level), level, 'A B');
    classOf(place, '10', 10, '');
    for (const subject of ['English', 'Hindi', 'Mathematics', 'Science', 'History'])
      store.run('insert into subject(branch, name) values (?, ?)', place, subject);
  }
  const mossbeck = branch(197, 'Mossbeck School');
  const sunrise = branch(500, 'Sunrise School');
  for (const place of [mossbeck, sunrise]) classOf(place, '7', 7, 'A');
  return { main, lakeside, summit: branch(40, 'Summit Classes'), mossbeck, sunrise };
}

function fillPeople({ main, summit, mossbeck, sunrise }: Institutes, pin: string) {
  const phone = (number: string, hash: string | null = pin, mail: string | null = null) => {
    store.run('insert into phone(number, pin, recovery_email) values (?, ?, ?)', number, hash, mail);
    return number;
  };
  const person = (phone: string, name = '') => {
    const [first, last] = name.split(' ');
    return store.insert(
      'insert into person(phone, first_name, last_name, joined) values (?, ?, ?, ?)',
      phone,
      first || null,
      last ?? null,
      name ? now() : null,
    );
  };
  const account = (person: number, branch: number, role: string, access: string | null = null, member = 1) =>
    store.insert(
      'insert into account(person, branch, role, access, member, since) values (?, ?, ?, ?, ?, ?)',
      person,
      branch,
      role,
      access,
      member,
      now(),
    );
  const student = (person: number, branch: number, place = '') => {
    const id = account(person, branch, 'S');
    const [className, section = null] = place.split(' ');
    store.run(
      `insert into enrolment(account, academic_session, class, section)
       select ?, y.id, c.id, s.id from academic_session y join class c on c.branch = y.branch and c.name = ?
       left join section s on s.class = c.id and s.name = ? where y.branch = ? and y.current = 1`,
      id,
      className,
      section,
      branch,
    );
    return id;
  };

  account(person(phone('9000000001'), 'Asha Rao'), main, 'A');
  const ravi = person(phone('9000000002'), 'Ravi Sen');
  account(ravi, main, 'E', access.classTeacher);
  account(ravi, summit, 'E', access.classTeacher);
  const family = phone('9000000003', null, 'meera.das@example.org');
  student(person(family, 'Meera Das'), main, '7 B');
  student(person(family, 'Kiran Das'), main, '10');
  student(person(phone('9000000004', null)), main, '6 A');
  const dev = person(phone('9000000005'), 'Dev Roy');
  student(dev, main, '8 A');
  account(dev, main, 'E', access.none);
  const tara = person(phone('9000000006'), 'Tara Sen');
  student(tara, main, '5 A');
  student(tara, sunrise, '7 A');
  const uma = person(phone('9000000007'), 'Uma Iyer');
  account(uma, main, 'I');
  account(uma, main, 'E', access.none, 0);
  account(uma, mossbeck, 'E', access.none);
  student(person(phone('9000000008'), 'Nina Paul'), main, '7 B');
  account(person(phone('9000000009'), 'Omar Khan'), summit, 'A');
  account(person(phone('9000000010'), 'Lena Voss'), summit, 'S');
  account(person(phone('9000000011'), 'Isha Nair'), main, 'E', access.office);
  student(person(phone('9000000061'), 'Maya Joshi'), main, '7 A');
}
