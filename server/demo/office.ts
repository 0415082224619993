/** Pupils, fees, money, enquiries and a timetable, so that the offices of both institutes have natural figures. */
import { now, today } from '../domain/clock.ts';
import { store } from '../store/store.ts';

const day = 86_400_000;
const names =
  `Aarav Jain,Diya Nair,Vivaan Shah,Anika Bose,Arjun Menon,Saanvi Kapoor,Kabir Singh,Myra Gupta,Reyansh Pillai,
Aadhya Joshi,Ishaan Verma,Pari Mehta,Rohan Iyer,Zoya Ali,Dhruv Patel,Kiara Dutta,Neel Ghosh,Riya Kulkarni,Yash Reddy,
Tanvi Desai,Samar Khanna,Ira Bhatt,Aryan Mishra,Navya Rao`.split(/,\s*/);

interface Places {
  main: number;
  summit: number;
}
/** "2026-07-15" of the days around today. */
const dayFrom = (offset: number) => new Date(Date.parse(today()) + offset * day).toISOString().slice(0, 10);
const accountOf = (phone: string, first: string, branch: number, role: string) =>
  store.one<{ id: number }>(
    `select a.id from account a join person p on p.id = a.person
     where p.phone = ? and p.first_name = ? and a.branch = ? and a.role = ?`,
    phone,
    first,
    branch,
    role,
  )!.id;

let phones = 9_000_001_000;
function addPerson(name: string, branch: number, role: string, access: string | null = null) {
  const phone = String(++phones);
  const [first, last] = name.split(' ');
  store.run('insert into phone(number) values (?)', phone);
  const person = store.insert('insert into person(phone, first_name, last_name) values (?, ?, ?)', phone, first, last);
  return store.insert(
    'insert into account(person, branch, role, access, since) values (?, ?, ?, ?, ?)',
    person,
    branch,
    role,
    access,
    now(),
  );
}
const enrol = (account: number, branch: number, section: number) =>
  store.run(
    `insert into enrolment(account, academic_session, class, section)
     select ?, y.id, s.class, s.id from academic_session y join section s on s.id = ?
     where y.branch = ? and y.current = 1`,
    account,
    section,
    branch,
  );

const charge = (account: number, name: string, on: string, rupees: number) =>
  store.insert('insert into charge(account, name, day, amount) values (?, ?, ?, ?)', account, name, on, rupees * 100);
function receive(branch: number, account: number, on: string, rupees: number, mode: string) {
  const receipt = store.insert(
    'insert into receipt(account, day, mode, amount) values (?, ?, ?, ?)',
    account,
    on,
    mode,
    rupees * 100,
  );
  book(branch, 'C', on, rupees, 'Fee', mode, receipt);
}
const book = (
  branch: number,
  type: 'C' | 'D',
  on: string,
  rupees: number,
  note: string,
  mode = 'B',
  receipt?: number,
) =>
  store.run(
    'insert into ledger(branch, day, type, mode, amount, note, receipt) values (?, ?, ?, ?, ?, ?, ?)',
    branch,
    on,
    type,
    mode,
    rupees * 100,
    note,
    receipt,
  );

/** Three monthly fees; `paid` of them came in, the last one today. */
function addFees(branch: number, account: number, fee: number, paid: number) {
  for (const month of [0, 1, 2]) {
    const due = dayFrom(30 * (month - 2) - 5);
    charge(account, `Fee ${month + 1}`, due, fee);
    if (month < paid) receive(branch, account, month === 2 ? today() : due, fee, 'BCO'[month]!);
  }
}

function addEnquiries(branch: number, people: string[]) {
  for (const [index, name] of people.entries())
    store.run(
      'insert into enquiry(branch, name, phone, level, source, reminder) values (?, ?, ?, ?, ?, ?)',
      branch,
      name,
      `55501001${String(index).padStart(2, '0')}`,
      'LMH'[index % 3],
      String((index % 5) + 1),
      dayFrom(index - 1),
    );
}
const addSms = (branch: number, text: string, used: number, left: number, ago: number) =>
  store.run(
    'insert into sms(branch, time, text, used, balance) values (?, ?, ?, ?, ?)',
    branch,
    now() - ago * day,
    text,
    used,
    left,
  );

function fillSchool(main: number) {
  // 7 B stays the class of the people whom everybody knows.
  const sections = store.all<{ id: number }>(
    `select s.id from section s join class c on c.id = s.class
     where c.branch = ? and not (c.name = '7' and s.name = 'B') order by c.position, s.name`,
    main,
  );
  for (const [index, name] of names.entries()) {
    const pupil = addPerson(name, main, 'S');
    enrol(pupil, main, sections[index % sections.length]!.id);
    addFees(main, pupil, 2500, index % 4 === 0 ? 2 : 3);
    if (index % 3) store.run('insert into visit(account, day) values (?, ?)', pupil, dayFrom(-(index % 9)));
  }
  const meera = accountOf('9000000003', 'Meera', main, 'S');
  const dev = accountOf('9000000005', 'Dev', main, 'S');
  addFees(main, meera, 2500, 2);
  addFees(main, dev, 2500, 0);
  store.run('insert into hold(account) values (?)', dev);
  for (const account of [meera, accountOf('9000000008', 'Nina', main, 'S')])
    store.run(
      'insert into charge(account, name, about, day, amount, optional) values (?, ?, ?, ?, ?, 1)',
      account,
      'Planetarium Trip',
      'A day at the planetarium with lunch and the bus.',
      today(),
      45_000,
    );
  book(main, 'D', today(), 1840, 'Laboratory supplies');
  book(main, 'D', dayFrom(-6), 12_600, 'Electricity', 'N');
  addEnquiries(main, ['Leela Thomas', 'Farhan Qureshi', 'Gita Pawar', 'Jacob Mathew', 'Hema Sethi']);
  addSms(main, 'School reopens on Monday at 8:00 AM.', 30, 970, 20);
  addSms(main, 'Parents are invited to the annual day on Saturday.', 30, 940, 4);
}

function fillCoaching(summit: number) {
  const teachers = [accountOf('9000000002', 'Ravi', summit, 'E'), addPerson('Tess Lowe', summit, 'E', 'NA')];
  const subject = (name: string) => store.insert('insert into subject(branch, name) values (?, ?)', summit, name);
  const subjects = ['Physics', 'Chemistry', 'Mathematics'].map(subject);
  const course = (name: string, position: number) =>
    store.insert('insert into class(branch, name, position) values (?, ?, ?)', summit, name, position);
  const batch = (course: number, name: string, starts: number, ends: number) => {
    const id = store.insert('insert into section(class, name) values (?, ?)', course, name);
    store.run('insert into batch(section, starts, ends) values (?, ?, ?)', id, dayFrom(starts), dayFrom(ends));
    return id;
  };
  const science = course('Science 11', 1);
  const foundation = course('Foundation', 2);
  const morning = batch(science, 'Morning', -60, 240);
  const noon = batch(foundation, 'Noon', -30, 270);
  batch(science, 'Evening', -300, -10);

  const slot = (section: number, weekday: number, subject: number, teacher: number, starts: string, ends: string) =>
    store.run(
      'insert into slot(section, weekday, subject, teacher, starts, ends) values (?, ?, ?, ?, ?, ?)',
      section,
      weekday,
      subjects[subject],
      teachers[teacher],
      starts,
      ends,
    );
  // Every day but Sunday: physics with Ravi Sen first, then another subject with Tess Lowe.
  for (const weekday of [1, 2, 3, 4, 5, 6]) {
    slot(morning, weekday, 0, 0, '09:00', '10:00');
    slot(morning, weekday, weekday % 2 ? 1 : 2, 1, '10:15', '11:15');
    slot(noon, weekday, 2, 1, '12:00', '13:00');
  }

  const lena = accountOf('9000000010', 'Lena', summit, 'S');
  enrol(lena, summit, morning);
  addFees(summit, lena, 1800, 2);
  for (const [index, name] of names.slice(0, 7).reverse().entries()) {
    const student = addPerson(name, summit, 'S');
    enrol(student, summit, index % 3 ? morning : noon);
    addFees(summit, student, 1800, index % 3 ? 3 : 2);
  }
  book(summit, 'D', today(), 650, 'Photocopies');
  addEnquiries(summit, ['Omkar Rane', 'Sara Dsouza', 'Kunal Vora']);
  addSms(summit, 'The test series begins on the first of next month.', 8, 492, 7);
}

export function fillOffice({ main, summit }: Places) {
  fillSchool(main);
  fillCoaching(summit);
}
