import { classService } from '../contract/services/classes.ts';
import { placeService } from '../contract/services/people.ts';
import { sessionService } from '../contract/services/sessions.ts';
import { dayFrom, expect, groupRow, people, setClockToYearEnd, test } from './fixture.ts';

/** Each class has the number of a standard class as its `level`. Here any number would do. */
const chessClass = { name: 'Chess', level: 8 };

/** Finds the session that contains today. */
function runningOf<Session extends { starts: string; ends: string }>(sessions: readonly Session[]) {
  const today = dayFrom();
  return sessions.find(({ starts, ends }) => starts <= today && today <= ends)!;
}

test('open phones show the group of a new class at once, and the groups of a new school year on its first day', async ({
  phone,
  server,
}) => {
  await setClockToYearEnd(server);
  const [asha, nina] = await Promise.all([phone(people.asha), phone(people.nina)]);
  const ashasChat = await asha.go('Chat');
  const ninasChat = await nina.go('Chat');
  const group = (chat: typeof ashasChat, name: string) =>
    chat.getByRole('list', { name: 'Groups' }).getByText(name, { exact: true });
  await expect(group(ninasChat, '7 B')).toBeVisible();
  await expect(group(ashasChat, '7 B')).toBeVisible();

  // The newest session comes first. In the demo this is the next school year, which has its classes already.
  const { sessions } = await asha.service(sessionService).sessions();
  const next = sessions[0]!;
  const running = runningOf(sessions);
  /** Finds a section by its session and its class and name, such as "7 B". */
  const placeIn = async (session: string, title: string) =>
    (await asha.service(placeService, { session }).places({ counts: 'everybody' })).places.find(
      ({ className, name }) => `${className} ${name}` === title,
    )!;
  await asha.service(classService, { session: running.id }).addClass(chessClass);
  await expect(group(ashasChat, 'Chess')).toBeVisible();
  // The groups of another school year have its name in brackets.
  await expect(group(ashasChat, `7 B (${next.name})`)).toBeVisible();

  const from = await placeIn(running.id, '7 B');
  const to = await placeIn(next.id, '8 B');
  await asha.service(sessionService).promoteStudents({
    from: [from.id],
    fromClass: [from.classId],
    to: [to.id],
    toClass: [to.classId],
    target: next.id,
    charges: false,
  });
  // Meera is in 7 B too. Her phone is offline when the year ends, and has a message to this class.
  const meera = await phone(people.meera);
  const meerasChat = await meera.go('Chat');
  await groupRow(meerasChat, '7 B').click();
  await meera.page.context().setOffline(true);
  await meerasChat.getByRole('textbox', { name: 'Message' }).fill('Which books do we need?');
  await meerasChat.getByRole('button', { name: 'Send', exact: true }).click();

  // The next school year begins.
  await fetch(`${server.url}/clock?now=${next.starts}T00:00:05%2B05:30`, { method: 'POST' });
  await expect(group(ninasChat, '8 B')).toBeVisible();
  await expect(group(ninasChat, '7 B')).toHaveCount(0);
  // The names of this year's groups have no brackets any more. Groups of the old year stay only while they have students.
  await expect(group(ashasChat, `7 B (${next.name})`)).toHaveCount(0);
  await expect(group(ashasChat, `7 B (${running.name})`)).toHaveCount(0);
  await expect(group(ashasChat, '7 B')).toHaveCount(1);
  // The old class takes no more messages, so Meera finds hers in the new one.
  await meera.page.context().setOffline(false);
  await groupRow(meerasChat, '8 B').click();
  await meerasChat.getByRole('button', { name: 'Send again' }).click();
  await expect(groupRow(ashasChat, '8 B')).toContainText('Which books do we need?');
  // Nobody has been promoted to this year's 7 B yet.
  await ashasChat.getByRole('button', { name: 'Options, 7 B', exact: true }).click();
  await ashasChat.getByRole('button', { name: 'Exam', exact: true }).click();
  await expect(ashasChat.getByText('No students yet')).toBeVisible();
  await expect((await nina.go('Erp')).getByText('Nina Paul, 8 B')).toBeVisible();
  await nina.go('Switch');
  const accountRow = nina.page.getByRole('button', { name: /Nina Paul/ });
  await expect(accountRow).toContainText('(8 B)');
  const openNinasHome = async () => {
    await nina.open(/Nina Paul/);
    return nina.go('Erp');
  };
  await expect((await openNinasHome()).getByText('Nina Paul, 8 B')).toBeVisible();
  await nina.go('Switch');

  // A phone that was offline loads the changes that it has missed as soon as it is online again.
  await nina.page.context().setOffline(true);
  await asha.service(classService, { session: next.id }).renameClass({ name: 'Eight', schoolClass: to.classId });
  await nina.page.context().setOffline(false);
  await expect(accountRow).toContainText('(Eight B)');
  await expect((await openNinasHome()).getByText('Nina Paul, Eight B')).toBeVisible();
});

test('a phone that is still busy starting misses no news', async ({ person }) => {
  const asha = await person();
  await asha.signIn(people.asha.number);
  // The phone hears of news through its connection to "/push", which is held back until `startListening` is called.
  let startListening = () => {};
  const busy = new Promise<void>(done => {
    startListening = done;
  });
  await asha.page.route('**/push?*', async route => {
    await busy;
    await route.continue();
  });
  await asha.page.reload();
  await asha.open(/Asha Rao/);
  const chat = await asha.go('Chat');
  const groups = chat.getByRole('list', { name: 'Groups' });
  await expect(groups.getByText('7 B', { exact: true })).toBeVisible();
  const { sessions } = await asha.service(sessionService).sessions();
  await asha.service(classService, { session: runningOf(sessions).id }).addClass(chessClass);
  startListening();
  await expect(groups.getByText('Chess')).toBeVisible();
});
