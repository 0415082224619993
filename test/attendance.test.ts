import { dateText, dayLength } from '../contract/dates.ts';
import { roles } from '../contract/records.ts';
import { attendanceService, checkInService } from '../contract/services/attendance.ts';
import { peopleService, placeService } from '../contract/services/people.ts';
import { sessionService } from '../contract/services/sessions.ts';
import { callsOf, dayFrom, expect, type Person, people, setClockToYearEnd, test } from './fixture.ts';

test('a teacher marks the attendance of a class, and a parent is told of an absence once', async ({ phone }) => {
  const [ravi, meera, nina] = await Promise.all([phone(people.ravi), phone(people.meera), phone(people.nina)]);
  // Teachers take attendance in the module "Chat". A button on their home leads there too.
  await (await ravi.go('Erp')).getByRole('button', { name: 'Attendance, homework, marks' }).click();
  const chat = ravi.module('Chat');
  const meerasHome = await meera.go('Erp');
  const ninasHome = await nina.go('Erp');
  const ninasAttendance = ninasHome.getByRole('button', { name: /^Attendance/ });
  await expect(ninasAttendance).toContainText('Not taken yet today');
  await meerasHome.getByRole('tab', { name: 'More' }).click();
  await meerasHome.getByRole('button', { name: 'Leave Application' }).click();
  const today = dayFrom();
  await meerasHome.getByLabel('From').fill(today);
  // A leave can't end before it begins.
  await meerasHome.getByLabel('To', { exact: true }).fill('2020-01-01');
  await meerasHome.getByLabel('Reason').fill('Fever');
  await meerasHome.getByRole('button', { name: 'Apply' }).click();
  await expect(meerasHome.getByText('To date must be greater')).toBeVisible();
  await meerasHome.getByLabel('To', { exact: true }).fill(today);
  await meerasHome.getByRole('button', { name: 'Apply' }).click();
  await expect(meerasHome.getByRole('list', { name: 'Previous Applications' })).toContainText('Fever');
  await meerasHome.getByRole('button', { name: 'Back' }).click();

  // Each student has a box "A/P", which is ticked for present, and a box "L" for late.
  const box = (name: string) => chat.getByRole('checkbox', { name });
  await chat.getByRole('button', { name: 'ATT, Attendance of 7 B', exact: true }).click();
  // Meera has applied for leave, so she counts as absent until the teacher ticks her box.
  await expect(box('A/P, Meera Das')).not.toBeChecked();
  await expect(box('A/P, Nina Paul')).toBeChecked();
  await chat.getByRole('button', { name: 'Meera Das', exact: true }).click();
  await expect(chat.getByText('Fever')).toBeVisible();
  await chat.getByRole('button', { name: 'Save' }).click();
  await expect(ravi.page.getByText('Saved Successfully')).toBeVisible();
  await chat.getByRole('button', { name: 'Back' }).click();
  await expect(ninasAttendance).toContainText('Present today');

  await chat.getByRole('button', { name: 'ATT, Attendance of 7 B', exact: true }).click();
  await expect(chat.getByText('The Attendance is already taken')).toBeVisible();
  await box('L, Nina Paul').click();
  await chat.getByRole('button', { name: 'Save' }).click();
  await expect(ninasAttendance).toContainText('Late today');
  // A wrong tap is saved, but the answer is lost. Tapping again and saving puts it right.
  await box('L, Nina Paul').click();
  await ravi.loseReply(callsOf(attendanceService, 'saveClassSheet'));
  await chat.getByRole('button', { name: 'Save' }).click();
  await expect(ravi.page.getByText('The answer did not arrive')).toBeVisible();
  await expect(ninasAttendance).toContainText('Present today');
  await box('L, Nina Paul').click();
  await chat.getByRole('button', { name: 'Save' }).click();
  await expect(ninasAttendance).toContainText('Late today');
  // It was another girl who came late: Nina is absent, and no longer late.
  await box('A/P, Nina Paul').click();
  await expect(box('L, Nina Paul')).not.toBeChecked();
  await chat.getByRole('button', { name: 'Save' }).click();
  await expect(ninasAttendance).toContainText('Absent today');
  // A wrong tap marks her as late, and the answer is lost. The next tap makes her absent again, not present.
  await box('L, Nina Paul').click();
  await ravi.saveAndLoseReply(callsOf(attendanceService, 'saveClassSheet'), () =>
    chat.getByRole('button', { name: 'Save' }).click(),
  );
  await expect(ninasAttendance).toContainText('Late today');
  await box('L, Nina Paul').click();
  await expect(box('A/P, Nina Paul')).not.toBeChecked();
  await chat.getByRole('button', { name: 'Save' }).click();
  await expect(ninasAttendance).toContainText('Absent today');
  // She comes after all. Who is late is also present.
  await box('L, Nina Paul').click();
  await expect(box('A/P, Nina Paul')).toBeChecked();
  await chat.getByRole('button', { name: 'Save' }).click();
  await expect(ninasAttendance).toContainText('Late today');
  await chat.getByRole('button', { name: 'Back' }).click();

  await meerasHome.getByRole('tab', { name: 'Activity' }).click();
  // The sheet was saved several times, but only the first save has told Meera's parents.
  await expect(meerasHome.getByText(`Meera Das was absent on ${dateText(today)}`)).toHaveCount(1);
  await meerasHome.getByRole('button', { name: 'Refresh' }).click();
  const dayOfMonth = today.slice(8);
  await expect(meerasHome.getByRole('button', { name: /Attendance: Last Absent on/ })).toContainText(dayOfMonth);
});

/**
 * Sets the clocks of the phone and the server this many days ahead. In March it sets them back instead, because a later
 * day could be in the next academic session.
 */
function moveByDays(person: Person, days: number) {
  const isMarch = dayFrom().slice(5, 7) === '03';
  return person.setClocks(Date.now() + (isMarch ? -days : days) * dayLength);
}

test('a sheet that stayed open overnight is replaced by the sheet of the new day', async ({ phone }) => {
  const ravi = await phone(people.ravi);
  const chat = await ravi.go('Chat');
  const save = () => chat.getByRole('button', { name: 'Save' }).click();
  const nina = chat.getByRole('checkbox', { name: 'A/P, Nina Paul' });
  await ravi.page.clock.install();
  await chat.getByRole('button', { name: 'ATT, Attendance of 7 B', exact: true }).click();
  await nina.click();
  await save();
  await expect(ravi.page.getByText('Saved Successfully')).toBeVisible();
  await expect(nina).not.toBeChecked();
  await moveByDays(ravi, 1);
  await save();
  await expect(ravi.page.getByText('A new day has begun')).toBeVisible();
  await expect(nina).toBeChecked();
  // The new sheet also appears without a save, as soon as the phone is looked at.
  await nina.click();
  await moveByDays(ravi, 2);
  await ravi.lookAgainAt('/chat/');
  await expect(nina).toBeChecked();
});

test('a student who changes classes after the attendance doesn’t make the new class look taken', async ({ phone }) => {
  const asha = await phone(people.asha);
  const chat = await asha.go('Chat');
  const save = async () => {
    await chat.getByRole('button', { name: 'Save' }).click();
    await expect(asha.page.getByText('Saved Successfully')).toBeVisible();
  };
  await chat.getByRole('button', { name: 'ATT, Attendance of 7 B', exact: true }).click();
  await save();
  await chat.getByRole('button', { name: 'Back' }).click();

  const { places } = await asha.service(placeService).places({ counts: 'everybody' });
  const idOf = (section: string) => places.find(({ className, name }) => className === '7' && name === section)!.id;
  const office = asha.service(peopleService);
  const nina = (await office.students({ place: idOf('B') })).students.find(({ name }) => name === 'Nina Paul')!;
  const unchanged = { first: '', last: '', phones: '', mail: '', mother: '', father: '', address: '' };
  const move = { from: idOf('B'), to: idOf('A'), changed: 'place' };
  await office.changeDetails({ ...unchanged, ...move, member: nina.id, role: roles.student });
  await chat.getByRole('button', { name: 'ATT, Attendance of 7 A', exact: true }).click();
  await expect(chat.getByRole('checkbox', { name: 'A/P, Nina Paul' })).toBeChecked();
  const taken = chat.getByText('The Attendance is already taken');
  await expect(taken).toBeHidden();
  await save();
  await chat.getByRole('button', { name: 'Back' }).click();
  await chat.getByRole('button', { name: 'ATT, Attendance of 7 A', exact: true }).click();
  await expect(taken).toBeVisible();
});

test('a colleague can check in only near the school, and the office sees her times', async ({ phone }) => {
  const [asha, isha] = await Promise.all([phone(people.asha), phone(people.isha)]);
  /** Puts the phone at a latitude. The school will be at 10, and a thousandth more is 111 metres further north. */
  const stand = async ({ page }: Person, latitude: number) => {
    await page.context().grantPermissions(['geolocation']);
    await page.context().setGeolocation({ latitude, longitude: 20 });
  };
  const ashasHome = await asha.go('Erp');
  const ishasChat = await isha.go('Chat');
  await ishasChat.getByRole('button', { name: 'My attendance' }).click();
  await expect(isha.page.getByText('Please contact admin')).toBeVisible();

  // The office enters where the school is, and the hours of the staff. Before that, nobody can check in.
  await ashasHome.getByRole('tab', { name: 'More' }).click();
  await ashasHome.getByRole('button', { name: 'Smart Attendance' }).click();
  await ashasHome.getByRole('button', { name: 'Get GPS Loc' }).click();
  await expect(asha.page.getByText('Please turn on location')).toBeVisible();
  await stand(asha, 10);
  await ashasHome.getByRole('button', { name: 'Get GPS Loc' }).click();
  await expect(ashasHome.getByLabel('Latitude')).toHaveValue('10');
  for (const [label, time] of [
    ['In Time', '08:00'],
    ['Max In Time', '08:15'],
    ['Min Out Time', '14:00'],
  ] as const)
    await ashasHome.getByLabel(label, { exact: true }).fill(time);
  await ashasHome.getByRole('button', { name: 'Save' }).click();
  await expect(asha.page.getByText('Saved Successfully')).toBeVisible();
  await ashasHome.getByRole('button', { name: 'Back' }).click();

  await ishasChat.getByRole('button', { name: 'My attendance' }).click();
  // 160 metres from the school.
  await stand(isha, 10.001_439);
  await ishasChat.getByRole('button', { name: 'IN', exact: true }).click();
  await expect(isha.page.getByText('You are not in range')).toBeVisible();
  // 140 metres from the school. The settings allow 100, and the server allows more because positions are not exact.
  await stand(isha, 10.001_259);
  await ishasChat.getByRole('button', { name: 'IN', exact: true }).click();
  await expect(ishasChat.getByRole('button', { name: 'IN', exact: true })).toBeDisabled();
  await expect(ishasChat.getByRole('button', { name: 'OUT', exact: true })).toBeEnabled();

  const ashasChat = await asha.go('Chat');
  const row = ashasChat.getByRole('row', { name: 'Isha Nair' });
  await ashasChat.getByRole('button', { name: 'Attendance of Staff' }).click();
  // Isha has checked in but not out: the first half of her day is marked, also after a save.
  const firstHalf = row.getByRole('checkbox', { name: /^FH/ });
  await expect(firstHalf).toBeChecked();
  await ashasChat.getByRole('button', { name: 'Save' }).click();
  await expect(asha.page.getByText('Saved Successfully')).toBeVisible();
  await expect(firstHalf).toBeChecked();
  // Isha gets no message that she was absent.
  await expect(isha.page.getByText('was absent')).toHaveCount(0);
  // The box of the second half is locked, because Isha has not checked out. A first tap unlocks it, the next ticks it.
  await row.getByRole('checkbox', { name: /SH.*locked/ }).click();
  const secondHalf = row.getByRole('checkbox', { name: /^SH/ });
  await expect(secondHalf).not.toBeChecked();
  await secondHalf.click();
  await ashasChat.getByRole('tab', { name: 'In/Out' }).click();
  await expect(row.getByRole('cell').first()).toHaveText(/\d\d:\d\d/);
  // A report can't be changed, so it has no button to save.
  await expect(ashasChat.getByRole('button', { name: 'Save' })).toHaveCount(0);
  await ashasChat.getByRole('tab', { name: 'Take Attendance' }).click();
  await ashasChat.getByRole('button', { name: 'Save' }).click();
  await expect(asha.page.getByText('Saved Successfully')).toBeVisible();
  // The second half is still ticked as the office has saved it, though Isha has not checked out.
  await expect(row.getByRole('checkbox', { name: /SH.*locked/ })).toBeChecked();
  await ashasChat.getByRole('tab', { name: 'Summary' }).click();
  // Mohan has not come today, and nobody has tapped on his row. The saves have counted him as absent. The first cell of
  // a row has the number of days on which the colleague was absent.
  await ashasChat.getByLabel('Select Month').selectOption(dateText(dayFrom(), 'Mmm - yyyy'));
  await expect(ashasChat.getByRole('row', { name: 'Mohan' }).getByRole('cell').first()).toHaveText('1');
  // The list has an empty option, the months of this session and those of the session before.
  const months = ashasChat.getByLabel('Select Month');
  const lastMonth = (await months.locator('option').count()) - 1;
  await months.selectOption({ index: 1 });
  await expect(row.getByRole('cell').first()).toHaveText(/\d/);
  await months.selectOption({ index: lastMonth });
  await expect(row.getByRole('cell').first()).toHaveText('0');

  // The next morning Isha's phone still shows the same screen, and she can check in again.
  await isha.page.clock.install();
  await moveByDays(isha, 1);
  await isha.lookAgainAt('/chat/');
  await expect(ishasChat.getByRole('button', { name: 'IN', exact: true })).toBeEnabled();
});

test('in the holidays between two school years, the absences of the staff can still be counted', async ({
  phone,
  server,
}) => {
  const { now } = await (await setClockToYearEnd(server)).json();
  const lastMonth = `Mar - ${new Date(now).getFullYear()}`;
  const asha = await phone(people.asha);
  const chat = await asha.go('Chat');
  const openSheet = () => chat.getByRole('button', { name: 'Attendance of Staff' }).click();
  await openSheet();
  const absences = chat.getByRole('row', { name: 'Isha Nair' }).getByRole('cell').first();
  // In the second half of March, she has missed another day of this month.
  await chat.getByRole('tab', { name: 'Summary' }).click();
  await chat.getByLabel('Select Month').selectOption(lastMonth);
  await expect(absences).toHaveText(/^\d+$/);
  const missed = String(Number(await absences.innerText()) + 1);
  await chat.getByRole('tab', { name: 'Take Attendance' }).click();
  // Everybody counts as present at first. Without the ticks for both halves of the day, Isha is absent.
  for (const half of ['FH', 'SH']) await chat.getByRole('checkbox', { name: `${half}, Isha Nair` }).click();
  await chat.getByRole('button', { name: 'Save' }).click();
  await expect(asha.page.getByText('Saved Successfully')).toBeVisible();
  await chat.getByRole('button', { name: 'Back' }).click();

  const sessions = asha.service(sessionService);
  // The next session, which is the first of the list, begins in June instead of April. So 1 April is a holiday.
  const { id: session, name, starts, ends } = (await sessions.sessions()).sessions[0]!;
  const firstHoliday = starts;
  await sessions.changeSession({ session, name, starts: starts.replace('-04-', '-06-'), ends, changed: 'starts' });
  // Isha can only open her own attendance once the office has entered where and when the staff check in.
  const hours = { starts: '08:00', latest: '08:15', ends: '14:00' };
  await asha.service(checkInService).saveCheckInRules({ latitude: '10', longitude: '20', range: 100, ...hours });
  await fetch(`${server.url}/clock?now=${firstHoliday}T09:00%2B05:30`, { method: 'POST' });

  await openSheet();
  await expect(asha.page.getByText(/^The session .* has ended/)).toBeVisible();
  await chat.getByLabel('Select Month').selectOption(lastMonth);
  await expect(absences).toHaveText(missed);

  const isha = await phone(people.isha);
  const ishasChat = await isha.go('Chat');
  await ishasChat.getByRole('button', { name: 'My attendance' }).click();
  await expect(ishasChat.getByText(/^The session .* has ended/)).toBeVisible();
  await expect(ishasChat.getByRole('button', { name: 'IN', exact: true })).toBeDisabled();
  await ishasChat.getByLabel('Select Month').selectOption(lastMonth);
  await expect(ishasChat.getByText('Total Absent').locator('..')).toContainText(missed);
});

test('two teachers mark absences in a class of forty at once, and neither save undoes the other', async ({ phone }) => {
  const [asha, ravi] = await Promise.all([phone(people.asha), phone(people.ravi)]);
  const office = asha.service(peopleService);
  const { classId, id: place } = (await asha.service(placeService).places({ counts: 'everybody' })).places.find(
    ({ className, name }) => `${className} ${name}` === '7 B',
  )!;
  const letters = [...'ABCDEFGHIJKLMNOPQRSTUVWXYZ'];
  // With these 38 pupils the class has 40: "Pupil A Bose" to "Pupil Z Bose", and "Pupil A Sen" to "Pupil L Sen".
  for (const [index, letter] of [...letters, ...letters.slice(0, 12)].entries()) {
    await office.admitStudent({
      admissionId: `2026${700 + index}`,
      first: `Pupil ${letter}`,
      last: index < letters.length ? 'Bose' : 'Sen',
      gender: 'F',
      phones: String(9_100_000_000 + index),
      classId,
      place,
      birth: '2014-05-05',
      fee: false,
      day: '2026-04-01',
      mother: '',
      father: '',
      address: '',
      mail: '',
    });
  }

  const sheets = [await asha.go('Chat'), await ravi.go('Chat')];
  for (const sheet of sheets) {
    await sheet.getByRole('button', { name: 'ATT, Attendance of 7 B', exact: true }).click();
    await expect(sheet.getByRole('checkbox', { name: /^A\/P/ })).toHaveCount(40);
  }
  const absent = ['A/P, Pupil A Bose', 'A/P, Pupil L Sen'];
  // Both also decide about the same pupil, and the later decision counts: she didn't come at all.
  const lateBox = 'L, Pupil B Bose';
  await sheets[0]!.getByRole('checkbox', { name: lateBox }).click();
  await sheets[1]!.getByRole('checkbox', { name: 'A/P, Pupil B Bose' }).click();
  for (const [index, sheet] of sheets.entries()) {
    await sheet.getByRole('checkbox', { name: absent[index]! }).click();
    await sheet.getByRole('button', { name: 'Save' }).click();
    await expect([asha, ravi][index]!.page.getByText('Saved Successfully')).toBeVisible();
  }
  for (const name of absent) await expect(sheets[1]!.getByRole('checkbox', { name })).not.toBeChecked();
  await expect(sheets[1]!.getByRole('checkbox', { name: lateBox })).not.toBeChecked();
  await expect(sheets[1]!.getByRole('checkbox', { name: /^A\/P/, checked: true })).toHaveCount(37);
});

test('a colleague who marks an absence in the moment of a save is seen on the sheet that was saved', async ({
  phone,
}) => {
  const [asha, ravi] = await Promise.all([phone(people.asha), phone(people.ravi)]);
  const sheets = [await asha.go('Chat'), await ravi.go('Chat')];
  const boxes = sheets.map(sheet => sheet.getByRole('checkbox', { name: 'A/P, Meera Das' }));
  for (const [index, sheet] of sheets.entries()) {
    await sheet.getByRole('button', { name: 'ATT, Attendance of 7 B', exact: true }).click();
    await expect(boxes[index]!).toBeChecked();
  }
  await boxes[0]!.click();
  // Asha's save overtakes the one of Ravi, whose phone has just loaded the sheet again.
  const save = (index: number) => sheets[index]!.getByRole('button', { name: 'Save' }).click();
  await ravi.page.route(callsOf(attendanceService, 'saveClassSheet'), async route => {
    await save(0);
    await expect(asha.page.getByText('Saved Successfully')).toBeVisible();
    await route.continue();
  });
  await save(1);
  await expect(ravi.page.getByText('Saved Successfully')).toBeVisible();
  await expect(boxes[1]!).not.toBeChecked();
});

test('a coaching student sees at home which lessons were missed', async ({ phone }) => {
  const [ravi, lena] = await Promise.all([phone(people.raviAtSummit), phone(people.lena)]);
  const chat = await ravi.go('Chat');
  const home = await lena.go('Erp');
  await chat.getByRole('button', { name: 'Attendance of Physics, morning batch' }).click();
  await chat.getByLabel('Subject').selectOption('Physics');
  await chat.getByRole('checkbox', { name: 'A/P, Lena Voss' }).click();
  await chat.getByRole('button', { name: 'Save' }).click();
  await home.getByRole('button', { name: /Attendance: Last Absent on/ }).click();
  // In the calendar, a day with missed lessons has a name such as "15: Physics".
  await home.getByRole('button', { name: `${Number(dayFrom().slice(8))}: Physics` }).click();
  await expect(lena.page.getByText('Physics', { exact: true })).toBeVisible();
  // Lena has missed the only lesson of Physics whose attendance was taken.
  await expect(home.getByRole('row', { name: 'Physics 0.0 %' })).toBeVisible();

  // The phone stays open into the next month. It shows that month, not the same one of the year before.
  await lena.page.clock.install();
  await lena.setClocks(Date.now() + 32 * dayLength);
  await lena.lookAgainAt('/notification/');
  await expect(home.getByText(dateText(dayFrom(32), 'Mmm - yyyy'))).toBeVisible();
});
