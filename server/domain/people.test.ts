import assert from 'node:assert/strict';
import { before, test } from 'node:test';
import { peopleService } from '../../contract/services/people.ts';
import { store } from '../store/store.ts';
import { type Acting, actAs, openDemo } from '../testing.ts';
import { accountsOf } from './accounts.ts';

before(openDemo);
const refused = (code: number) => ({ name: 'Refused', code });
const asha = () => actAs('9000000001');
const people = (acting: Acting) => acting.service(peopleService);
const place = async (acting: Acting, title: string) => {
  const { schRes } = await people(acting).getStuLstBtch({ list: '1' });
  return schRes.find(({ className, name }) => `${className} ${name}`.trim() === title)!;
};
const studentsOf = async (acting: Acting, title: string) =>
  (await people(acting).getStuList({ place: (await place(acting, title)).id })).schRes;
const named = async (acting: Acting, title: string, name: string) =>
  (await studentsOf(acting, title)).find(one => one.name === name)!;
/** What the page sends of a student as it was listed. */
const sent = ({ id, name, phone, other, mail, mother, father, address }: Awaited<ReturnType<typeof named>>) => ({
  ...{ id, role: 'S', mail, mother, father, address, phones: other ? `${phone},${other}` : phone },
  ...{ first: name.split(' ')[0], last: name.split(' ').slice(1).join(' ') },
});
const newcomer = {
  ...{ first: 'Ravi', last: 'Kumar Das', phones: '9111111111,9222222222', gender: 'M', birth: '2014-05-06', fee: 'N' },
  ...{ day: '', mother: 'Mira', father: 'Anil', address: '1 Lake Road', mail: '' },
};

test('students are listed by section, also those whose class has none', async () => {
  const { schRes } = await people(asha()).getStuLstBtch({ list: '1' });
  const listed = await Promise.all(schRes.map(({ id }) => people(asha()).getStuList({ place: id })));
  assert.deepEqual(
    schRes.map(({ students }) => Number(students)),
    listed.map(({ schRes }) => schRes.length),
  );
  assert.deepEqual(
    (await studentsOf(asha(), '10')).map(({ name }) => name),
    ['Kiran Das'],
  );
  assert.ok((await studentsOf(actAs('9000000009'), 'Science 11 Morning')).some(({ name }) => name === 'Lena Voss'));
});

test('an admission takes the next id, counts in its section and signs in', async () => {
  const { id, classId, students } = await place(asha(), '7 A');
  const { res: admissionId } = await people(asha()).getAdmId({ year: '2026' });
  await people(asha()).setStudentDetailsS({ ...newcomer, admissionId, place: id, classId });
  assert.equal((await place(asha(), '7 A')).students, String(Number(students) + 1));
  const { phone, other, mother } = await named(asha(), '7 A', 'Ravi Kumar Das');
  assert.deepEqual([phone, other, mother], ['9111111111', '9222222222', 'Mira']);
  assert.equal(Number((await people(asha()).getAdmId({ year: '2026' })).res), Number(admissionId) + 1);
  assert.deepEqual(
    accountsOf('9111111111').map(({ fname, sname }) => [fname, sname]),
    [['Ravi', 'A']],
  );

  const again = { ...newcomer, first: 'Rahul', place: id, classId };
  await assert.rejects(people(asha()).setStudentDetailsS({ ...again, admissionId }), refused(33));
  await assert.rejects(
    people(asha()).setStudentDetailsS({ ...again, first: 'ravi', admissionId: 'X1' }),
    refused(6001),
  );
  for (const wrong of [{ phones: '12' }, { birth: '2014-02-30' }, { classId: '1' }, { first: '' }, { gender: 'X' }])
    await assert.rejects(
      people(asha()).setStudentDetailsS({ ...again, admissionId: 'X2', ...wrong }),
      refused(1002),
      JSON.stringify(wrong),
    );
});

test('two who save the same student lose nothing', async () => {
  const nina = await named(asha(), '7 B', 'Nina Paul');
  const [from, to] = [await place(asha(), '7 B'), await place(asha(), '7 A')];
  await people(asha()).updDetails({
    ...sent(nina),
    mail: 'nina@example.org',
    from: from.id,
    to: to.id,
    changed: 'mail',
  });
  await people(asha()).updDetails({
    ...sent(nina),
    address: '2 Hill Road',
    from: from.id,
    to: from.id,
    changed: 'address',
  });
  const { mail, address } = await named(asha(), '7 A', 'Nina Paul');
  assert.deepEqual([mail, address], ['nina@example.org', '2 Hill Road']);
});

test('a new number signs in, and other institutes go on knowing the person', async () => {
  const tara = await named(asha(), '5 A', 'Tara Sen');
  await people(asha()).updDetails({ ...sent(tara), last: 'Sen Gupta', phones: '9333333333' });
  const accounts = (phone: string) => accountsOf(phone).map(({ oname, lname }) => `${lname} ${oname}`);
  assert.deepEqual(accounts('9333333333'), ['Sen Gupta Greenfield School']);
  assert.deepEqual(accounts('9000000006'), ['Sen Sunrise School']);
});

test('who is terminated keeps the records and is shut out until taken back', async () => {
  const maya = actAs('9000000061');
  const { id } = await named(asha(), '7 A', 'Maya Joshi');
  await assert.rejects(people(asha()).terminateStudent({ id: [id], reason: ' ' }), refused(1002));
  await people(asha()).terminateStudent({ id: [id], reason: 'Moved away' });
  assert.equal((await named(asha(), '7 A', 'Maya Joshi')).ended, '1');
  assert.equal(
    store.one<{ reason: string }>('select reason from termination where account = ?', id)!.reason,
    'Moved away',
  );
  assert.deepEqual(accountsOf('9000000061'), []);
  await assert.rejects(people(maya).getStuLstBtch({ list: '1' }), /open your account/);
  await people(asha()).revertTer({ id });
  assert.equal(accountsOf('9000000061').length, 1);
});
