/** The people of the demo: some whom tests and documents mention by name, and pupils who fill the classes. */
import { roles } from '../../contract/records.ts';
import { now, plusDays, today } from '../domain/clock.ts';
import { store } from '../store/store.ts';
import type { DemoBranches } from './classes.ts';

/** The date that is `offset` days from today, such as "2026-07-15". */
export const dayFrom = (offset: number) => plusDays(today(), offset);

/**
 * The rights that some of the staff have, in four groups with an "@" between them. The last group has the modules.
 * `contract/rights.ts` explains the groups and what each right is for.
 */
export const access = {
  /** Has one right in each group: for the students, new notices, the search and the chat. */
  classTeacher: 'mnMnu_2@mnMnu_17@mnMnu_36@mChat',
  none: 'NA',
  communityAndChat: '@@@mShare,mChat',
  chat: '@@@mChat',
};

/** Adds a phone number. `pin` is the hash of its PIN, or null when nobody has set one yet. */
function addPhone(number: string, pin: string | null) {
  store.addWithoutId('phone', { number, pin });
  return number;
}
function addPerson(phone: string, name = '') {
  const [first, last] = name.split(' ');
  return store.add('person', {
    phone,
    first_name: first || null,
    last_name: last || null,
    joined: name ? now() : null,
  });
}
const addAccount = (person: number, branch: number, role: string, rights: string | null = null) =>
  store.add('account', { person, branch, role, access: rights, since: now() });
/** Puts a student into a class of the running session: "7 B", or "10" without a section. */
function addStudent(person: number, branch: number, place: string) {
  const id = addAccount(person, branch, roles.student);
  const [className, section = null] = place.split(' ');
  store.run(
    `insert into enrolment(account, academic_session, class, section)
     select ?, r.id, c.id, s.id from running_session r join class c on c.academic_session = r.id and c.name = ?
     left join section s on s.class = c.id and s.branch = r.branch and s.name = ? where r.branch = ?`,
    id,
    className,
    section,
    branch,
  );
  return id;
}

/** Each family's mother and father. */
const parents = ['Anita Rahul', 'Sunita Vijay', 'Farah Imran', 'Leena Joseph', 'Kavita Mohan', 'Priya Arun'];
const streets = ['Lake Road', 'Hill Street', 'Station Road', 'Park Lane'];
/** Adds the details that the office keeps about its students. */
export function describeStudents(branch: number) {
  const students = store.all<{ id: number; lastName: string }>(
    `select a.id, p.last_name "lastName" from account a join person p on p.id = a.person
     where a.branch = ? and a.role = '${roles.student}' and p.first_name is not null order by a.id`,
    branch,
  );
  const lastYear = Number(today().slice(0, 4)) - 1;
  for (const [index, { id, lastName }] of students.entries()) {
    const [mother, father] = parents[index % parents.length]!.split(' ');
    store.addWithoutId('details', {
      account: id,
      mother: `${mother} ${lastName}`,
      father: `${father} ${lastName}`,
      gender: 'FM'[index % 2],
      // About twelve years ago.
      birth: dayFrom(-4400 - 37 * index),
      address: `${3 + index} ${streets[index % streets.length]}`,
      blood: ['O+', 'A+', 'B+', 'AB+'][index % 4],
      admission_id: `${lastYear}${String(index + 1).padStart(4, '0')}`,
      admitted: `${lastYear}-04-01`,
    });
  }
}

/** Gives an account a mail address that counts as proved, so that one-time passwords go there too. */
export function proveMail(account: number, phone: string, address: string) {
  store.run('update details set mail = ? where account = ?', address, account);
  store.addWithoutId('proof', { phone, address, since: now() });
}

/** The account of somebody whom tests mention by name. Nobody else in the demo has the first name of such a person. */
export const accountOf = (firstName: string, branch: number, role: string) =>
  store.one<{ id: number }>(
    `select a.id from account a join person p on p.id = a.person
     where p.first_name = ? and a.branch = ? and a.role = ?`,
    firstName,
    branch,
    role,
  )!.id;

/** Adds the people whom tests mention by name. `demoPhones` in `server/testing.ts` says who they are. */
export function fillPeople(
  { main, lakeside, summit, mossbeck, sunrise, riverside, harbour }: DemoBranches,
  pin: string,
) {
  const withPin = (number: string) => addPhone(number, pin);
  const withoutPin = (number: string) => addPhone(number, null);
  addAccount(addPerson(withPin('9000000001'), 'Asha Rao'), main, roles.administrator);
  const ravi = addPerson(withPin('9000000002'), 'Ravi Sen');
  addAccount(ravi, main, roles.staff, access.classTeacher);
  addAccount(ravi, summit, roles.staff, access.classTeacher);
  const family = withoutPin('9000000003');
  addStudent(addPerson(family, 'Meera Das'), main, '7 B');
  addStudent(addPerson(family, 'Kiran Das'), main, '10');
  // This student has no name yet: people can enter theirs when they first sign in.
  addStudent(addPerson(withoutPin('9000000004')), main, '6 A');
  const dev = addPerson(withPin('9000000005'), 'Dev Roy');
  addStudent(dev, main, '8 A');
  addAccount(dev, main, roles.staff, access.none);
  const tara = addPerson(withPin('9000000006'), 'Tara Sen');
  addStudent(tara, main, '5 A');
  addStudent(tara, sunrise, '7 A');
  const uma = addPerson(withPin('9000000007'), 'Uma Iyer');
  // Uma's first account is in no list, because of its role.
  addAccount(uma, main, roles.hidden);
  addAccount(uma, main, roles.staff, access.none);
  addAccount(uma, mossbeck, roles.staff, access.none);
  addStudent(addPerson(withPin('9000000008'), 'Nina Paul'), main, '7 B');
  addAccount(addPerson(withPin('9000000009'), 'Omar Khan'), summit, roles.administrator);
  // `demo.ts` puts Lena into her batch once there are batches.
  addAccount(addPerson(withPin('9000000010'), 'Lena Voss'), summit, roles.student);
  addAccount(addPerson(withPin('9000000011'), 'Isha Nair'), main, roles.staff, access.communityAndChat);
  addAccount(addPerson(withPin('9000000012'), 'Leela Menon'), lakeside, roles.administrator);
  const joseph = addPerson(withPin('9000000013'), 'Joseph Varghese');
  for (const branch of [main, lakeside]) addAccount(joseph, branch, roles.staff, access.none);
  addAccount(addPerson(withPin('9000000020'), 'Ella Brook'), riverside, roles.administrator);
  addAccount(addPerson(withPin('9000000030'), 'Paul Dean'), harbour, roles.administrator);
  addAccount(addPerson(withPin('9000000014'), 'Mohan Lal'), main, roles.staff, access.chat);
  addStudent(addPerson(withPin('9000000061'), 'Maya Joshi'), main, '7 A');
}

const pupilNames =
  `Aarav Jain,Diya Nair,Vivaan Shah,Anika Bose,Arjun Menon,Saanvi Kapoor,Kabir Singh,Myra Gupta,Reyansh Pillai,
Aadhya Joshi,Ishaan Verma,Pari Mehta,Rohan Iyer,Zoya Ali,Dhruv Patel,Kiara Dutta,Neel Ghosh,Riya Kulkarni,Yash Reddy,
Tanvi Desai,Samar Khanna,Ira Bhatt,Aryan Mishra,Navya Rao`.split(/,\s*/);

let lastPhone = 9_000_001_000;
/** Adds a person with the next free phone number. */
const addPersonWithNextPhone = (name: string) => addPerson(addPhone(String(++lastPhone), null), name);
/** Adds a person with the next free phone number, and an account for them. */
export const addPersonWithAccount = (name: string, branch: number, role: string, rights: string | null = null) =>
  addAccount(addPersonWithNextPhone(name), branch, role, rights);

/** Adds pupils to the sections of a school, except 7 B, which has only the people whom tests mention by name. */
export function addPupils(branch: number) {
  const sections = store.all<{ name: string }>(
    `select c.name || ' ' || s.name name from running_session r join class c on c.academic_session = r.id
       join section s on s.class = c.id and s.branch = r.branch
     where r.branch = ? and not (c.name = '7' and s.name = 'B') order by c.position, s.name`,
    branch,
  );
  return pupilNames.map((name, index) =>
    addStudent(addPersonWithNextPhone(name), branch, sections[index % sections.length]!.name),
  );
}
/** Puts a coaching student into a batch. */
export const enrol = (account: number, batch: number) =>
  store.run(
    'insert into enrolment(account, class, section, since) select ?, class, id, ? from section where id = ?',
    account,
    dayFrom(-50),
    batch,
  );
/** Adds seven students to a coaching institute: every third one to the noon batch, the others to the morning batch. */
export function addCoachingStudents(branch: number, { morning, noon }: { morning: number; noon: number }) {
  const studentNames = pupilNames.slice(0, 7).reverse();
  return studentNames.map((name, index) => {
    const student = addPersonWithAccount(name, branch, roles.student);
    enrol(student, index % 3 ? morning : noon);
    return student;
  });
}
