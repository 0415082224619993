import { chatService } from '../contract/services/chat.ts';
import { decodeRequest, encodeReply } from '../contract/wire.ts';
import { callsOf, type DemoPerson, expect, type Person, people, test } from './fixture.ts';

const service = (person: Person) => person.service(chatService);
const groupNamed = async (person: Person, name: string) =>
  (await service(person).groups()).groups.find(group => group.name === name)!;
/** Messages as a page sends them. */
function messages(group: number, texts: readonly string[], attached = '') {
  const each = (value: string) => texts.map(() => value);
  const none = each('');
  const names = { senders: none, senderNames: none, groupName: '', addresseeNames: none };
  const rest = { ...names, roles: none, devices: none, localIds: none, addressees: none };
  return { ...rest, texts, groups: each(String(group)), files: each(attached) };
}
const refused = (code: number) => expect.objectContaining({ code });

async function chatOf(person: Person, { number, account }: DemoPerson) {
  await person.signIn(number);
  await person.open(account);
  return person.go('Chat');
}
type Module = Awaited<ReturnType<typeof chatOf>>;
const card = (chat: Module, group: string) =>
  chat
    .getByRole('list', { name: 'Groups' })
    .getByRole('button', { name: new RegExp(`^(\\w+ )?${group}`) })
    .first();
const thread = (chat: Module) => chat.getByRole('list', { name: 'Messages' });
async function say(chat: Module, text: string) {
  await chat.getByRole('textbox', { name: 'Message' }).fill(text);
  await chat.getByRole('button', { name: 'Send', exact: true }).click();
}
/** Whole ones: the rest of a very long text stands beside its beginning. */
const texts = (chat: Module) =>
  thread(chat)
    .locator('.bubble:has(.rich)')
    .evaluateAll(all => all.map(one => Array.from(one.querySelectorAll('.rich'), part => part.textContent).join('')));

test('a teacher and two students talk; each sees what concerns them, at once', async ({ person }) => {
  const ravi = await person();
  const meera = await person();
  const nina = await person();
  const [r, m, n] = await Promise.all([
    chatOf(ravi, people.ravi),
    chatOf(meera, people.meera),
    chatOf(nina, people.nina),
  ]);
  await card(r, '7 B').click();
  await expect(thread(r).getByText('Sir, I finished it already')).toBeInViewport();
  await card(m, '7 B').click();
  await expect(card(n, '7 B')).toContainText('Bring a ruler');
  const before = Number(await card(n, '7 B').getByRole('img').innerText());

  await say(m, 'I have a question');
  await expect(thread(r).getByText('I have a question')).toBeInViewport();
  await expect(thread(m).getByRole('listitem').last().getByRole('img', { name: 'Sent' })).toBeVisible();
  await thread(r).getByRole('button', { name: 'Reply to Meera Das' }).last().click();
  await expect(r.getByRole('heading', { name: 'Reply to Meera Das' })).toBeVisible();
  await r.getByRole('textbox', { name: 'Type a message' }).fill('Only for you');
  // A second tap must not land on what comes into its place.
  await r.getByRole('button', { name: 'Send', exact: true }).dblclick({ delay: 40 });
  await expect(r.getByRole('heading', { name: '7 B' })).toBeVisible();
  await expect(thread(m).getByText('Only for you')).toBeInViewport();
  await say(r, 'For all of you: https://school.example.org/a?b=1, not notes.dev');
  await expect(thread(m).getByRole('listitem').last().getByRole('link')).toHaveAttribute(
    'href',
    'https://school.example.org/a?b=1',
  );

  // Nina gets neither the question nor the reply, and counts one message.
  await expect(card(n, '7 B')).toContainText('For all of you');
  await expect(card(n, '7 B').getByRole('img')).toHaveText(String(before + 1));
  await nina.page.reload();
  await nina.open('Nina Paul');
  await nina.go('Chat');
  await expect(card(n, '7 B').getByRole('img')).toHaveText(String(before + 1));
  await card(n, '7 B').click();
  await expect(thread(n).getByText('For all of you')).toBeInViewport();
  await expect(thread(n).getByText('Only for you')).toBeHidden();
  await expect(thread(n).getByText('I have a question')).toBeHidden();
  await n.getByRole('button', { name: 'Back' }).click();
  await expect(card(n, '7 B').getByRole('img')).toBeHidden();

  // What a student's page does not offer, the server does not do either.
  const { id, key } = await groupNamed(nina, '7 B');
  const staff = await groupNamed(ravi, 'Staff');
  const asNina = service(nina);
  const [theirs] = (await service(ravi).newestMessages({ group: key })).messages;
  const others = { branch: '', type: 'S', kind: 'class', group: key };
  await expect(asNina.members(others)).rejects.toEqual(refused(1001));
  await expect(asNina.deleteMessages({ messages: [theirs!.key] })).rejects.toEqual(refused(1001));
  await expect(asNina.sendMessages(messages(id, ['x'], '1a@a.pdf@5@,'))).rejects.toEqual(refused(1001));
  await expect(asNina.sendMessages(messages(staff.id, ['x']))).rejects.toEqual(refused(30));
  await expect(asNina.newestMessages({ group: staff.key })).rejects.toEqual(refused(30));
  expect((await asNina.newMessages({ groups: [staff.id], seen: ['0'], device: '' })).messages).toEqual([]);
});

test('the chat stays usable while an answer is slow and more messages come', async ({ person }) => {
  const ravi = await person();
  const isha = await person();
  const [r, i] = await Promise.all([chatOf(ravi, people.ravi), chatOf(isha, people.isha)]);
  await card(i, 'Staff').click();

  let release = () => {};
  const released = new Promise<void>(done => {
    release = done;
  });
  let held = 0;
  await ravi.page.route(callsOf(chatService, 'newMessages'), async route => {
    held++;
    await released;
    await route.continue();
  });
  await say(i, 'first');
  await expect.poll(() => held).toBe(1);
  await say(i, 'second');
  await say(i, 'third');
  // The page asks every ten seconds by itself too.
  await ravi.page.waitForTimeout(11_000);
  expect(held).toBe(1);
  await card(r, '7 B').click();
  await expect(r.getByRole('heading', { name: '7 B' })).toBeVisible();
  await r.getByRole('button', { name: 'Back' }).click();
  release();
  await expect(card(r, 'Staff')).toContainText('third');
});

test('what is written offline, during a restart and before a reload arrives once and in order', async ({
  person,
  server,
}) => {
  const ravi = await person();
  const isha = await person();
  const [r, i] = await Promise.all([chatOf(ravi, people.ravi), chatOf(isha, people.isha)]);
  await card(r, 'Staff').click();
  await card(i, 'Staff').click();

  // The server stores a message, but its reply is lost.
  await ravi.loseReply(callsOf(chatService, 'sendMessages'));
  await say(r, 'one');
  await expect(thread(i).getByText('one', { exact: true })).toBeVisible();

  await ravi.page.context().setOffline(true);
  await say(r, 'two');
  await say(r, 'three');
  await expect(thread(r).getByRole('img', { name: 'Sending' })).toHaveCount(2);
  await ravi.page.context().setOffline(false);
  await expect(thread(i).getByText('three')).toBeVisible();

  await server.stop();
  await say(r, 'four');
  await server.start();
  await expect(thread(i).getByText('four')).toBeVisible();

  await server.stop();
  await say(r, 'five');
  await ravi.page.reload();
  await server.start();
  await ravi.open(/Greenfield/);
  await expect(thread(i).getByText('five')).toBeVisible();
  await say(i, 'six');
  await ravi.go('Chat');
  await card(r, 'Staff').click();
  await expect(thread(r).getByText('six')).toBeVisible();
  for (const chat of [r, i]) {
    await expect(thread(chat).getByRole('img', { name: 'Sending' })).toHaveCount(0);
    expect((await texts(chat)).slice(-6)).toEqual(['one', 'two', 'three', 'four', 'five', 'six']);
  }
});

test('a message that could not be sent goes out while another account is open', async ({ person }) => {
  const ravi = await person();
  const isha = await person();
  const [r, i] = await Promise.all([chatOf(ravi, people.ravi), chatOf(isha, people.isha)]);
  await card(i, 'Staff').click();
  await ravi.page.route(callsOf(chatService, 'sendMessages'), route => route.abort());
  await card(r, 'Staff').click();
  await say(r, 'from the other school');
  await r.getByRole('button', { name: 'Back' }).click();
  await expect(card(r, 'Staff').getByRole('img', { name: '1 not sent yet' })).toBeVisible();
  await ravi.go('Switch');
  await ravi.open(/Summit/);
  await ravi.page.unroute(callsOf(chatService, 'sendMessages'));
  await expect(thread(i).getByText('from the other school')).toBeVisible();
  await expect(thread(i).getByText('Ravi Sen').last()).toBeVisible();
  await ravi.go('Switch');
  await ravi.open(/Greenfield/);
  await ravi.go('Chat');
  await expect(card(r, 'Staff')).toContainText('from the other school');
  await expect(r.getByRole('img', { name: '1 not sent yet' })).toBeHidden();
});

test('older messages come while scrolling, without a jump', async ({ person }) => {
  const ravi = await person();
  const r = await chatOf(ravi, people.ravi);
  await expect(card(r, 'Staff')).toBeVisible();
  const group = await groupNamed(ravi, 'Staff');
  const lines = Array.from({ length: 120 }, (_, at) => `line ${at + 1}\nof a message\nthat takes its room`);
  await service(ravi).sendMessages(messages(group.id, lines));
  await expect(card(r, 'Staff')).toContainText('line 120');
  await card(r, 'Staff').click();
  const line = (number: number) => thread(r).getByText(`line ${number}\n`);
  await expect(line(120)).toBeInViewport();
  await expect(line(70)).toBeHidden();

  await ravi.page.route(callsOf(chatService, 'olderMessages'), async route => {
    await new Promise(done => setTimeout(done, 500));
    await route.continue();
  });
  await line(80).scrollIntoViewIfNeeded();
  const before = (await line(80).boundingBox())!.y;
  const moved = async () => Math.abs((await line(80).boundingBox())!.y - before);
  await expect(line(70)).toBeAttached();
  expect(await moved()).toBeLessThan(2);
  // What arrives below moves nothing either, while somebody reads above.
  await service(ravi).sendMessages(messages(group.id, ['the newest']));
  await expect(thread(r).getByText('the newest')).toBeAttached();
  expect(await moved()).toBeLessThan(2);

  // What is being written outlives the page.
  const box = r.getByRole('textbox', { name: 'Type a message' });
  await r.getByRole('button', { name: 'Attach Files' }).click();
  await box.fill('half a message');
  await ravi.page.reload();
  await ravi.open(/Greenfield/);
  await ravi.go('Chat');
  await card(r, 'Staff').click();
  await r.getByRole('button', { name: 'Attach Files' }).click();
  await expect(box).toHaveValue('half a message');
});

test('a book in the chat shows how it begins; who reads on, copies it or looks for older messages gets everything', async ({
  phone,
}) => {
  const ravi = await phone(people.ravi);
  const { id } = await groupNamed(ravi, 'Staff');
  const book = (name: string) => `${name} begins. ${'It was a long day.\n'.repeat(4500)}${name} ends.`;
  for (const name of ['First', 'Second', 'Third', 'Fourth']) {
    await service(ravi).sendMessages(messages(id, [book(name)]));
  }
  const chat = await ravi.go('Chat');
  await card(chat, 'Staff').click();
  const last = thread(chat).getByRole('listitem').last();
  await expect(last).toContainText('Fourth begins.');
  const more = last.getByRole('button', { name: 'Read more' });
  const copied = (name: string) =>
    ravi.frame('/chat/').evaluate(name => {
      const all = [...document.querySelectorAll('.thread .message')];
      const message = all.findLast(one => one.textContent!.includes(`${name} begins.`))!;
      getSelection()!.selectAllChildren(message);
      document.execCommand('copy');
      return getSelection()!.toString();
    }, name);
  const own = await copied('Third');
  expect(own).toContain(book('Third'));
  expect(own).not.toContain('Read more');
  await expect(more).toBeInViewport();

  // What was read stays where it was when the rest appears below it.
  const place = async () => (await last.locator('.rich').first().boundingBox())!.y;
  await more.scrollIntoViewIfNeeded();
  const before = await place();
  await more.click();
  await expect(last.getByText('Fourth ends.')).toBeAttached();
  await expect(more).toBeHidden();
  expect(Math.abs((await place()) - before)).toBeLessThan(3);

  await expect(async () => {
    await ravi.frame('/chat/').evaluate(() => document.querySelector('.thread')!.scrollTo(0, -1e7));
    await expect(thread(chat).getByText('First begins.')).toBeVisible({ timeout: 1000 });
  }).toPass();
});

test('any text arrives as it was written, and a refused one can go again', async ({ person }) => {
  const ravi = await person();
  const asha = await person();
  const [r, a] = await Promise.all([chatOf(ravi, people.ravi), chatOf(asha, people.asha)]);
  await ravi.page.clock.install({ time: Date.now() - 5 * 3_600_000 });
  await card(a, 'Staff').click();
  await card(r, 'Staff').click();
  const long = 'long '.repeat(10_000).trim();
  const cases = [
    '<script>alert(1)</script>',
    '<img src=x onerror=alert(1)> a < b && c > d',
    '&lt;b&gt; is not bold',
    '👩‍👩‍👧‍👦 🇮🇳 👍🏽 ❤️',
    'שלום עליכם، مرحبا بكم',
    long,
  ];
  for (const text of cases) await say(r, text);
  await expect(thread(a).getByRole('listitem').last()).toContainText('long long');
  expect((await texts(a)).slice(-cases.length)).toEqual(cases);
  await say(a, 'Thank you');
  await expect(thread(r).getByRole('listitem').last()).toContainText('Thank you');
  await expect(thread(r).getByRole('img', { name: 'Sending' })).toHaveCount(0);

  const refusal = { id: 0, result: { errorCode: 30 } };
  const refuseNext = () =>
    ravi.page.route(
      callsOf(chatService, 'sendMessages'),
      route => {
        const { batchId } = decodeRequest(route.request().postData() ?? '');
        return route.fulfill({ contentType: 'text/plain', body: encodeReply({ batchId, answers: [refusal] }) });
      },
      { times: 1 },
    );
  await refuseNext();
  await say(r, 'again, please');
  await expect(thread(r).getByText('Not sent')).toBeVisible();
  await thread(r).getByRole('button', { name: 'Send again' }).click();
  await expect(thread(r).getByText('Not sent')).toBeHidden();
  await expect(thread(a).getByText('again, please')).toHaveCount(1);
  await refuseNext();
  await say(r, 'never mind');
  await thread(r).getByRole('button', { name: 'Remove' }).click();
  await expect(thread(r).getByText('never mind')).toBeHidden();
});

test('an administrator chooses members and deletes messages; a teacher gives homework', async ({ person }) => {
  const asha = await person();
  const ravi = await person();
  const dev = await person();
  const [a, r] = await Promise.all([chatOf(asha, people.asha), chatOf(ravi, people.ravi), chatOf(dev, people.dev)]);
  await expect(card(r, '8 A')).toBeHidden();
  await card(a, '8 A').click();
  await a.getByRole('button', { name: 'Add Participant' }).click();
  await a.getByRole('button', { name: 'Add Ravi Sen' }).click();
  await expect(a.getByRole('list', { name: 'Added Employee' })).toContainText('Ravi Sen');
  await expect(card(r, '8 A')).toBeVisible();
  await a.getByRole('button', { name: 'Back' }).click();
  await say(a, 'keep this');
  await say(a, 'drop this');
  await expect(card(r, '8 A')).toContainText('drop this');
  await a.getByRole('button', { name: 'Delete messages' }).click();
  await a.getByRole('button', { name: 'Select message' }).last().click();
  await a.getByRole('button', { name: 'Delete selected messages' }).click();
  await a.getByRole('button', { name: 'Yes' }).click();
  await expect(thread(a).getByText('drop this')).toBeHidden();
  await expect(thread(a).getByText('keep this')).toBeVisible();
  await expect(card(r, '8 A')).toContainText('keep this');
  await card(r, '8 A').click();
  await expect(thread(r).getByRole('listitem').last()).toContainText('keep this');
  await r.getByRole('button', { name: 'Back' }).click();

  await r.getByRole('button', { name: 'Homework for 8 A' }).click();
  await r.getByRole('button', { name: 'Send', exact: true }).click();
  await expect(ravi.page.getByText('Nothing to send')).toBeVisible();
  await r.getByRole('textbox', { name: 'Type Homework' }).fill('Read page 5');
  await r.getByRole('button', { name: 'Send', exact: true }).click();
  await expect(ravi.page.getByText('Please select subject')).toBeVisible();
  await r.getByLabel('Subject').selectOption('History');
  const choosing = ravi.page.waitForEvent('filechooser');
  await r.getByRole('button', { name: 'Document' }).click();
  await (await choosing).setFiles({
    name: 'Plan, part 1.pdf',
    mimeType: 'application/pdf',
    buffer: Buffer.from('%PDF-'),
  });
  await expect(r.getByRole('button', { name: 'Remove Plan, part 1.pdf' })).toBeVisible();
  await r.getByRole('button', { name: 'Send', exact: true }).click();
  await expect(thread(a).getByText('History Homework')).toContainText('Read page 5');
  await expect(thread(a).getByRole('button', { name: /^Plan, part 1.pdf/ })).toBeVisible();

  const home = await dev.go('Erp');
  await home.getByRole('tab', { name: 'Homework' }).click();
  await expect(home.getByText('Read page 5')).toBeVisible();
});

test('a coaching institute reads and writes without a network', async ({ person }) => {
  const lena = await person();
  const omar = await person();
  const [l, o] = await Promise.all([chatOf(lena, people.lena), chatOf(omar, people.omar)]);
  await expect(card(l, 'Physics')).toContainText('The hall is closed');
  await expect(card(o, 'Physics')).toContainText('The hall is closed');
  await card(o, 'Physics').click();
  await lena.page.context().setOffline(true);
  await lena.page.reload();
  await lena.open('Lena Voss');
  await lena.go('Chat');
  await card(l, 'Physics').click();
  await expect(thread(l).getByText('Welcome to the morning batch')).toBeAttached();
  await say(l, 'Is the hall open again?');
  await expect(thread(l).getByRole('img', { name: 'Sending' })).toBeVisible();
  await lena.page.context().setOffline(false);
  await expect(thread(o).getByText('Is the hall open again?')).toBeVisible();
  await expect(thread(l).getByRole('img', { name: 'Sending' })).toBeHidden();

  // Her phone is off while everything is erased.
  await lena.page.context().setOffline(true);
  await o.getByRole('button', { name: 'Erase all messages' }).click();
  await o.getByRole('button', { name: 'Yes' }).click();
  await expect(thread(o).getByRole('listitem')).toHaveCount(0);
  await o.getByRole('button', { name: 'Back' }).click();
  await expect(card(o, 'Physics')).toContainText('No message in this group');
  await expect(thread(l).getByText('Welcome to the morning batch')).toBeAttached();
  await lena.page.context().setOffline(false);
  await expect(thread(l).getByRole('listitem')).toHaveCount(0);
  await l.getByRole('button', { name: 'Back' }).click();
  await expect(card(l, 'Physics')).toContainText('No message in this group');
});
