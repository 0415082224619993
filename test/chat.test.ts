import { chatCodes, commonCodes } from '../contract/codes.ts';
import { dayLength } from '../contract/dates.ts';
import { orgTypes } from '../contract/records.ts';
import { chatService } from '../contract/services/chat.ts';
import { decodeRequest, encodeReply } from '../contract/wire.ts';
import { callsOf, type DemoPerson, expect, farZone, groupRow, type Person, people, test } from './fixture.ts';

// The phone is in another time zone. All messages of a thread must still go by one clock.
test.use({ timezoneId: farZone });

const service = (person: Person) => person.service(chatService);
/** Calls for one group take its `key`. Sent messages, and the search for new ones, name groups by their `id`. */
const groupNamed = async (person: Person, name: string) =>
  (await service(person).groups()).groups.find(group => group.name === name)!;
/**
 * The parameters with which a page sends these texts to a group. `files` is the list of files that each message has.
 */
function messages(group: number, texts: readonly string[], files = '') {
  const forEachText = (value: string) => texts.map(() => value);
  const empty = forEachText('');
  return {
    texts,
    groups: forEachText(String(group)),
    files: forEachText(files),
    // The server knows the sender by the session, and a message without an addressee is for the whole group.
    senders: empty,
    senderNames: empty,
    roles: empty,
    addressees: empty,
    addresseeNames: empty,
    groupName: '',
    devices: empty,
    localIds: empty,
  };
}
const refusedWith = (code: number) => expect.objectContaining({ code });

async function chatOf(person: Person, { number, account }: DemoPerson) {
  await person.signIn(number);
  await person.open(account);
  return person.go('Chat');
}
type Module = Awaited<ReturnType<typeof chatOf>>;
const thread = (chat: Module) => chat.getByRole('list', { name: 'Messages' });
/** The number of unread messages in a group's row. */
const unreadCount = (chat: Module, group: string) => groupRow(chat, group).getByRole('img', { name: 'unread' });
async function say(chat: Module, text: string) {
  await chat.getByRole('textbox', { name: 'Message' }).fill(text);
  await chat.getByRole('button', { name: 'Send', exact: true }).click();
}
/** The whole texts of the messages on view. A very long text is in two elements: its beginning and the rest. */
const textsIn = (chat: Module) =>
  thread(chat)
    .locator('.bubble:has(.rich)')
    .evaluateAll(bubbles =>
      bubbles.map(bubble => Array.from(bubble.querySelectorAll('.rich'), part => part.textContent).join('')),
    );

test('a teacher and two students talk, and each sees only the messages for them', async ({ person }) => {
  const ravi = await person();
  const meera = await person();
  const nina = await person();
  const [ravisChat, meerasChat, ninasChat] = await Promise.all([
    chatOf(ravi, people.ravi),
    chatOf(meera, people.meera),
    chatOf(nina, people.nina),
  ]);
  // The group has messages of the demo. Meera wrote the last one, but students' messages are shown only to teachers.
  await groupRow(ravisChat, '7 B').click();
  await expect(thread(ravisChat).getByText('Sir, I finished it already')).toBeInViewport();
  // He also teaches at another institute, where a group could have the same name.
  await expect(ravisChat.getByText('Main, Greenfield School').last()).toBeVisible();
  await groupRow(meerasChat, '7 B').click();
  // Her brother has an account on the same phone, and could be in a class with the same name.
  await expect(meerasChat.getByText('Meera Das', { exact: true }).last()).toBeVisible();
  await expect(groupRow(ninasChat, '7 B')).toContainText('Bring a ruler');
  const unreadBefore = Number(await unreadCount(ninasChat, '7 B').innerText());

  // Each letter that Meera types is stored. The pages of the other modules hear of that, but needn't draw anything.
  const otherPage = meera.module('Share').locator('body');
  await otherPage.evaluate(body => {
    const { prototype } = MessagePort;
    const { postMessage } = prototype;
    prototype.postMessage = function (message: unknown) {
      body.dataset.draws = `${body.dataset.draws ?? ''}.`;
      postMessage.call(this, message);
    };
  });
  await meerasChat
    .getByRole('textbox', { name: 'Message' })
    .pressSequentially('This is a long beginning', { delay: 30 });
  await say(meerasChat, 'I have a question');
  await expect(thread(ravisChat).getByText('I have a question')).toBeInViewport();
  expect((await otherPage.getAttribute('data-draws'))?.length ?? 0).toBeLessThan(10);
  await expect(thread(meerasChat).getByRole('listitem').last().getByRole('img', { name: 'Sent' })).toBeVisible();
  await thread(ravisChat).getByRole('button', { name: 'Reply to Meera Das' }).last().click();
  await expect(ravisChat.getByRole('heading', { name: 'Reply to Meera Das' })).toBeVisible();
  await ravisChat.getByRole('textbox', { name: 'Type a message' }).fill('Only for you');
  // The second tap must not hit the button that appears in the same place when the screen closes.
  await ravisChat.getByRole('button', { name: 'Send', exact: true }).dblclick({ delay: 40 });
  await expect(ravisChat.getByRole('heading', { name: '7 B' })).toBeVisible();
  await expect(thread(meerasChat).getByText('Only for you')).toBeInViewport();
  // "notes.dev" can be the name of a file, so the message has only one link.
  await say(ravisChat, 'For all of you: https://school.example.org/a?b=1, not notes.dev');
  await expect(thread(meerasChat).getByRole('listitem').last().getByRole('link')).toHaveAttribute(
    'href',
    'https://school.example.org/a?b=1',
  );

  // Nina gets neither the question nor the reply, so only one message counts as unread.
  await expect(groupRow(ninasChat, '7 B')).toContainText('For all of you');
  await expect(unreadCount(ninasChat, '7 B')).toHaveText(String(unreadBefore + 1));
  await nina.page.reload();
  await nina.open('Nina Paul');
  await nina.go('Chat');
  await expect(unreadCount(ninasChat, '7 B')).toHaveText(String(unreadBefore + 1));
  await groupRow(ninasChat, '7 B').click();
  await expect(thread(ninasChat).getByText('For all of you')).toBeInViewport();
  await expect(thread(ninasChat).getByText('Only for you')).toBeHidden();
  await expect(thread(ninasChat).getByText('I have a question')).toBeHidden();
  await ninasChat.getByRole('button', { name: 'Back' }).click();
  await expect(unreadCount(ninasChat, '7 B')).toBeHidden();
  // Her phone is locked with the thread open, and the app ends before she is back: then the message is still unread.
  await groupRow(ninasChat, '7 B').click();
  await expect(thread(ninasChat).getByText('For all of you')).toBeInViewport();
  await nina.frame('/chat/').evaluate(() => Object.defineProperty(document, 'hidden', { value: true }));
  await say(ravisChat, 'Good night');
  await expect(thread(ninasChat).getByText('Good night')).toBeVisible();
  await nina.page.reload();
  await nina.open('Nina Paul');
  await nina.go('Chat');
  await expect(unreadCount(ninasChat, '7 B')).toHaveText('1');

  // The server refuses students everything that their page does not offer.
  const { id, key } = await groupNamed(nina, '7 B');
  const staff = await groupNamed(ravi, 'Staff');
  const asNina = service(nina);
  const [newest] = (await service(ravi).newestMessages({ group: key })).messages;
  const notAllowed = refusedWith(commonCodes.notAllowed);
  const noGroup = refusedWith(chatCodes.noGroup);
  // The id, name and size of a file, as calls send them.
  const oneFile = '1a@a.pdf@5@,';
  await expect(asNina.members({ branch: '', type: orgTypes.school, kind: 'class', group: key })).rejects.toEqual(
    notAllowed,
  );
  await expect(asNina.deleteMessages({ messages: [newest!.key] })).rejects.toEqual(notAllowed);
  await expect(asNina.sendMessages(messages(id, ['With a file'], oneFile))).rejects.toEqual(notAllowed);
  await expect(asNina.sendMessages(messages(staff.id, ['To the staff']))).rejects.toEqual(noGroup);
  await expect(asNina.newestMessages({ group: staff.key })).rejects.toEqual(noGroup);
  // "0" says that the phone has no message of the group yet.
  expect((await asNina.newMessages({ groups: [staff.id], seen: ['0'], device: '' })).messages).toEqual([]);
});

test('the chat stays usable while a reply of the server is slow and more messages come', async ({ person }) => {
  const ravi = await person();
  const isha = await person();
  const [ravisChat, ishasChat] = await Promise.all([chatOf(ravi, people.ravi), chatOf(isha, people.isha)]);
  await groupRow(ishasChat, 'Staff').click();

  // The calls with which Ravi's phone polls for new messages get no reply until `release` is called.
  let release = () => {};
  const released = new Promise<void>(done => {
    release = done;
  });
  let polls = 0;
  await ravi.page.route(callsOf(chatService, 'newMessages'), async route => {
    polls++;
    await released;
    await route.continue();
  });
  await say(ishasChat, 'first');
  await expect.poll(() => polls).toBe(1);
  await say(ishasChat, 'second');
  await say(ishasChat, 'third');
  // The page also polls every ten seconds. It must not do so while a poll is still without a reply.
  await ravi.page.waitForTimeout(11_000);
  expect(polls).toBe(1);
  await groupRow(ravisChat, '7 B').click();
  await expect(ravisChat.getByRole('heading', { name: '7 B' })).toBeVisible();
  await ravisChat.getByRole('button', { name: 'Back' }).click();
  release();
  await expect(groupRow(ravisChat, 'Staff')).toContainText('third');

  // A bad line can swallow a call without an error. The message is sent again soon, and not only after two minutes.
  await ravi.page.route(callsOf(chatService, 'sendMessages'), () => {}, { times: 1 });
  await groupRow(ravisChat, 'Staff').click();
  await say(ravisChat, 'fourth');
  await expect(thread(ishasChat).getByText('fourth')).toBeVisible({ timeout: 60_000 });
});

test('what is written offline, during a restart and before a reload arrives once and in order', async ({
  person,
  server,
}) => {
  const ravi = await person();
  const isha = await person();
  const [ravisChat, ishasChat] = await Promise.all([chatOf(ravi, people.ravi), chatOf(isha, people.isha)]);
  await groupRow(ravisChat, 'Staff').click();
  await groupRow(ishasChat, 'Staff').click();

  // The server stores a message, but its reply is lost.
  await ravi.loseReply(callsOf(chatService, 'sendMessages'));
  await say(ravisChat, 'one');
  await expect(thread(ishasChat).getByText('one', { exact: true })).toBeVisible();

  await ravi.page.context().setOffline(true);
  await say(ravisChat, 'two');
  await say(ravisChat, 'three');
  await expect(thread(ravisChat).getByRole('img', { name: 'Sending' })).toHaveCount(2);
  await ravi.page.context().setOffline(false);
  await expect(thread(ishasChat).getByText('three')).toBeVisible();

  await server.stop();
  await say(ravisChat, 'four');
  await server.start();
  await expect(thread(ishasChat).getByText('four')).toBeVisible();

  await server.stop();
  await say(ravisChat, 'five');
  await ravi.page.reload();
  await server.start();
  await ravi.open(/Greenfield/);
  await expect(thread(ishasChat).getByText('five')).toBeVisible();
  await say(ishasChat, 'six');
  await ravi.go('Chat');
  // Without a network the thread opens with what has come since the start. The older messages follow with the network.
  await expect(groupRow(ravisChat, 'Staff')).toContainText('six');
  await ravi.page.context().setOffline(true);
  await groupRow(ravisChat, 'Staff').click();
  await expect(thread(ravisChat).getByText('six')).toBeVisible();
  await ravi.page.context().setOffline(false);
  await expect(thread(ravisChat).getByText('one', { exact: true })).toBeVisible();
  for (const chat of [ravisChat, ishasChat]) {
    await expect(thread(chat).getByRole('img', { name: 'Sending' })).toHaveCount(0);
    expect((await textsIn(chat)).slice(-6)).toEqual(['one', 'two', 'three', 'four', 'five', 'six']);
  }

  // A phone that is opened again after two days doesn't send by itself what may be wrong by now. The server has the first
  // of these messages, but the app was closed before the reply.
  await ravi.page.route(callsOf(chatService, 'sendMessages'), async route => void (await route.fetch()), { times: 1 });
  await say(ravisChat, 'Bring a coat');
  await expect(thread(ishasChat).getByText('Bring a coat')).toBeVisible();
  await server.stop();
  await say(ravisChat, 'No school tomorrow');
  await ravi.page.reload();
  await server.start();
  await fetch(`${server.url}/clock?now=${new Date(Date.now() + 2 * dayLength).toISOString()}`, { method: 'POST' });
  await ravi.open(/Greenfield/);
  await ravi.go('Chat');
  await expect(groupRow(ravisChat, 'Staff').getByRole('img', { name: '1 not sent', exact: true })).toBeVisible();
  await expect(thread(ishasChat).getByText('No school tomorrow')).toBeHidden();
  await groupRow(ravisChat, 'Staff').click();
  await thread(ravisChat).getByRole('button', { name: 'Send again' }).click();
  await expect(thread(ishasChat).getByText('No school tomorrow')).toBeVisible();
});

test('a message that could not be sent goes out while another account is open', async ({ person }) => {
  const ravi = await person();
  const isha = await person();
  const [ravisChat, ishasChat] = await Promise.all([chatOf(ravi, people.ravi), chatOf(isha, people.isha)]);
  await groupRow(ishasChat, 'Staff').click();
  // Ravi's message fails to leave the phone until he has opened his account at Summit Classes.
  await ravi.page.route(callsOf(chatService, 'sendMessages'), route => route.abort());
  await groupRow(ravisChat, 'Staff').click();
  await say(ravisChat, 'from the other school');
  await ravisChat.getByRole('button', { name: 'Back' }).click();
  await expect(groupRow(ravisChat, 'Staff').getByRole('img', { name: '1 not sent yet' })).toBeVisible();
  await ravi.go('Switch');
  await ravi.open(/Summit/);
  await ravi.page.unroute(callsOf(chatService, 'sendMessages'));
  await expect(thread(ishasChat).getByText('from the other school')).toBeVisible();
  await expect(thread(ishasChat).getByText('Ravi Sen').last()).toBeVisible();
  await ravi.go('Switch');
  await ravi.open(/Greenfield/);
  await ravi.go('Chat');
  await expect(groupRow(ravisChat, 'Staff')).toContainText('from the other school');
  await expect(ravisChat.getByRole('img', { name: '1 not sent yet' })).toBeHidden();
});

test('older messages come while scrolling, without a jump', async ({ person }) => {
  const ravi = await person();
  const ravisChat = await chatOf(ravi, people.ravi);
  await expect(groupRow(ravisChat, 'Staff')).toBeVisible();
  const group = await groupNamed(ravi, 'Staff');
  const lines = Array.from({ length: 120 }, (_, index) => `line ${index + 1}\nof a message\nthat takes its room`);
  await service(ravi).sendMessages(messages(group.id, lines));
  await expect(groupRow(ravisChat, 'Staff')).toContainText('line 120');
  await groupRow(ravisChat, 'Staff').click();
  const line = (number: number) => thread(ravisChat).getByText(`line ${number}\n`);
  // The thread opens with the newest 50 messages, so line 70 is not among them.
  await expect(line(120)).toBeInViewport();
  await expect(line(70)).toBeHidden();

  // The older messages come half a second late, so that the place of line 80 can be measured before.
  await ravi.page.route(callsOf(chatService, 'olderMessages'), async route => {
    await new Promise(done => setTimeout(done, 500));
    await route.continue();
  });
  await line(80).scrollIntoViewIfNeeded();
  const topBefore = (await line(80).boundingBox())!.y;
  /** By how many pixels line 80 has moved on the screen. */
  const moved = async () => Math.abs((await line(80).boundingBox())!.y - topBefore);
  await expect(line(70)).toBeAttached();
  expect(await moved()).toBeLessThan(2);
  // A new message at the end doesn't move what somebody reads further up.
  await service(ravi).sendMessages(messages(group.id, ['the newest']));
  await expect(thread(ravisChat).getByText('the newest')).toBeAttached();
  expect(await moved()).toBeLessThan(2);
  // Somebody who turns the phone goes on reading at the same message.
  const uprightSize = ravi.page.viewportSize()!;
  await line(80).evaluate(message => message.scrollIntoView());
  await ravi.page.setViewportSize({ width: 800, height: 400 });
  await expect(line(80)).toBeInViewport();
  await ravi.page.setViewportSize(uprightSize);
  await expect(line(80)).toBeInViewport();

  // A text that was not sent yet is still there after a reload. "Attach Files" opens the screen for a text with files.
  const box = ravisChat.getByRole('textbox', { name: 'Type a message' });
  await ravisChat.getByRole('button', { name: 'Attach Files' }).click();
  await box.fill('half a message');
  await ravi.page.reload();
  await ravi.open(/Greenfield/);
  await ravi.go('Chat');
  await groupRow(ravisChat, 'Staff').click();
  await ravisChat.getByRole('button', { name: 'Attach Files' }).click();
  await expect(box).toHaveValue('half a message');
});

test('a very long message shows its beginning first, and is complete when it is read on or copied', async ({
  phone,
}) => {
  const ravi = await phone(people.ravi);
  const { id } = await groupNamed(ravi, 'Staff');
  const book = (name: string) => `${name} begins. ${'It was a long day.\n'.repeat(4500)}${name} ends.`;
  for (const name of ['First', 'Second', 'Third', 'Fourth']) {
    await service(ravi).sendMessages(messages(id, [book(name)]));
  }
  const chat = await ravi.go('Chat');
  await groupRow(chat, 'Staff').click();
  const last = thread(chat).getByRole('listitem').last();
  await expect(last).toContainText('Fourth begins.');
  const more = last.getByRole('button', { name: 'Read more' });
  /** Selects the message that begins with this name and copies it. Returns the copied text. */
  const copyMessage = (name: string) =>
    ravi.frame('/chat/').evaluate(name => {
      const shownMessages = [...document.querySelectorAll('.thread .message')];
      const message = shownMessages.findLast(shown => shown.textContent!.includes(`${name} begins.`))!;
      getSelection()!.selectAllChildren(message);
      // On "copy" the page draws the hidden rest of the message, so the selection has the whole text afterwards.
      document.execCommand('copy');
      return getSelection()!.toString();
    }, name);
  const copy = await copyMessage('Third');
  expect(copy).toContain(book('Third'));
  expect(copy).not.toContain('Read more');
  await expect(more).toBeInViewport();

  // The beginning stays in its place on the screen when the rest appears below it.
  const beginningTop = async () => (await last.locator('.rich').first().boundingBox())!.y;
  await more.scrollIntoViewIfNeeded();
  const topBefore = await beginningTop();
  await more.click();
  await expect(last.getByText('Fourth ends.')).toBeAttached();
  await expect(more).toBeHidden();
  expect(Math.abs((await beginningTop()) - topBefore)).toBeLessThan(3);

  // The thread opened with only a few messages, because they are very long. Older messages are loaded on scrolling.
  await expect(async () => {
    // The thread's scroll position is 0 at the newest message and negative above it.
    await ravi.frame('/chat/').evaluate(() => document.querySelector('.thread')!.scrollTo(0, -1e7));
    await expect(thread(chat).getByText('First begins.')).toBeVisible({ timeout: 1000 });
  }).toPass();
});

test('any text arrives as it was written, and a refused message can be sent again', async ({ person }) => {
  const ravi = await person();
  const asha = await person();
  const [ravisChat, ashasChat] = await Promise.all([chatOf(ravi, people.ravi), chatOf(asha, people.asha)]);
  // The clock of Ravi's phone is five hours slow. His messages still have to stand in their order among the others.
  await ravi.page.clock.install({ time: Date.now() - 5 * 3_600_000 });
  await groupRow(ashasChat, 'Staff').click();
  await groupRow(ravisChat, 'Staff').click();
  const written = [
    '<script>alert(1)</script>',
    '<img src=x onerror=alert(1)> a < b && c > d',
    '&lt;b&gt; is not bold',
    '👩‍👩‍👧‍👦 🇮🇳 👍🏽 ❤️',
    'שלום עליכם، مرحبا بكم',
    'long '.repeat(10_000).trim(),
  ];
  for (const text of written) await say(ravisChat, text);
  await expect(thread(ashasChat).getByRole('listitem').last()).toContainText('long long');
  expect((await textsIn(ashasChat)).slice(-written.length)).toEqual(written);
  await say(ashasChat, 'Thank you');
  await expect(thread(ravisChat).getByRole('listitem').last()).toContainText('Thank you');
  await expect(thread(ravisChat).getByRole('img', { name: 'Sending' })).toHaveCount(0);

  // The answer to the first call of a request has the id 0.
  const refusal = { id: 0, result: { errorCode: chatCodes.noGroup } };
  /** Answers the next message that Ravi sends in place of the server, and refuses it. */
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
  await say(ravisChat, 'again, please');
  await expect(thread(ravisChat).getByText('Not sent')).toBeVisible();
  await thread(ravisChat).getByRole('button', { name: 'Send again' }).click();
  await expect(thread(ravisChat).getByText('Not sent')).toBeHidden();
  await expect(thread(ashasChat).getByText('again, please')).toHaveCount(1);
  await refuseNext();
  await say(ravisChat, 'never mind');
  await expect(thread(ravisChat).getByText('Not sent')).toHaveCount(1);
  await refuseNext();
  await say(ravisChat, 'keep this');
  await expect(thread(ravisChat).getByText('Not sent')).toHaveCount(2);
  // The focus doesn't go on to the button of the other message, which the next Enter would remove.
  await thread(ravisChat).getByRole('button', { name: 'Remove' }).first().press('Enter');
  await expect(thread(ravisChat).getByText('never mind')).toBeHidden();
  await expect(ravisChat.getByRole('heading', { level: 1 })).toBeFocused();
  await expect(thread(ravisChat).getByText('keep this')).toBeVisible();
});

test('a message that waited until the server had deleted its file can be sent again', async ({ phone }) => {
  const [ravi, asha] = await Promise.all([phone(people.ravi), phone(people.asha)]);
  const [ravisChat, ashasChat] = [await ravi.go('Chat'), await asha.go('Chat')];
  await groupRow(ashasChat, 'Staff').click();
  await groupRow(ravisChat, 'Staff').click();
  await ravisChat.getByRole('button', { name: 'Attach Files' }).click();
  const choosing = ravi.page.waitForEvent('filechooser');
  const uploading = ravi.page.waitForResponse(/AppUpload/);
  await ravisChat.getByRole('button', { name: 'Document' }).click();
  await (await choosing).setFiles({ name: 'Plan.pdf', mimeType: 'application/pdf', buffer: Buffer.from('%PDF-') });
  const { fileIdListBean: files } = await (await uploading).json();
  await ravisChat.getByRole('button', { name: 'Remove Plan.pdf' }).waitFor();
  await ravi.page.context().setOffline(true);
  await ravisChat.getByRole('button', { name: 'Send', exact: true }).click();
  await expect(thread(ravisChat).getByRole('img', { name: 'Sending' })).toBeVisible();
  // The server deletes files by itself when nothing has used them for a week.
  await asha.page.request.post(`${asha.server.url}/Upload/RemoveFile/${files[0]}`);
  await ravi.page.context().setOffline(false);
  await thread(ravisChat).getByRole('button', { name: 'Send again' }).click();
  await expect(thread(ashasChat).getByRole('button', { name: /^Plan.pdf/ })).toBeVisible();
  await expect(thread(ravisChat).getByText('Not sent')).toBeHidden();
});

test('a person is told of a photo that was lost because the browser ended the page', async ({ phone }) => {
  const ravi = await phone(people.ravi);
  const chat = await ravi.go('Chat');
  const openPicker = async () => {
    await groupRow(chat, 'Staff').click();
    await chat.getByRole('button', { name: 'Attach Files' }).click();
    const chooser = ravi.page.waitForEvent('filechooser');
    await chat.getByRole('button', { name: 'Photos' }).click();
    return chooser;
  };
  const chooser = await openPicker();
  // The page ends before the phone has stored the photo.
  await ravi.frame('/chat/').evaluate(() => {
    FileSystemFileHandle.prototype.createWritable = () => new Promise(() => {});
  });
  await chooser.setFiles('server/demo/pictures/books.jpg');
  await chat.getByRole('button', { name: /^Cancel/ }).waitFor();
  await ravi.page.reload();
  await ravi.open(people.ravi.account);
  await ravi.go('Chat');
  await openPicker();
  await expect(ravi.page.getByText('A file was lost')).toBeVisible();
  // Phones with little memory end the page while the camera is open.
  await ravi.page.reload();
  await expect(ravi.page.getByText('The app was closed while you were adding a file')).toBeVisible();
});

test('an administrator chooses members and deletes messages; a teacher gives homework', async ({ person }) => {
  const asha = await person();
  const ravi = await person();
  const dev = await person();
  const [ashasChat, ravisChat] = await Promise.all([
    chatOf(asha, people.asha),
    chatOf(ravi, people.ravi),
    chatOf(dev, people.dev),
  ]);
  // While the options of the last group are open, the list has more room. Afterwards its end is on view again.
  const lastOptions = ashasChat.getByRole('button', { name: /^Options/ }).last();
  await lastOptions.click();
  await ashasChat.getByRole('button', { name: 'Cancel' }).click();
  await expect(lastOptions).toBeInViewport({ ratio: 1 });

  // Ravi doesn't belong to the group of 8 A until Asha adds him.
  await expect(groupRow(ravisChat, '8 A')).toBeHidden();
  await groupRow(ashasChat, '8 A').click();
  await ashasChat.getByRole('button', { name: 'Add Participant' }).click();
  await ashasChat.getByRole('button', { name: 'Add Ravi Sen' }).click();
  await expect(ashasChat.getByRole('list', { name: 'Added Employee' })).toContainText('Ravi Sen');
  await expect(groupRow(ravisChat, '8 A')).toBeVisible();
  await ashasChat.getByRole('button', { name: 'Back' }).click();
  await say(ashasChat, 'keep this');
  await say(ashasChat, 'drop this');
  await expect(groupRow(ravisChat, '8 A')).toContainText('drop this');
  await ashasChat.getByRole('button', { name: 'Delete messages' }).click();
  await ashasChat.getByRole('button', { name: 'Select message' }).last().click();
  await ashasChat.getByRole('button', { name: 'Delete selected messages' }).click();
  await ashasChat.getByRole('button', { name: 'Yes' }).click();
  await expect(thread(ashasChat).getByText('drop this')).toBeHidden();
  await expect(thread(ashasChat).getByText('keep this')).toBeVisible();
  await expect(groupRow(ravisChat, '8 A')).toContainText('keep this');
  await groupRow(ravisChat, '8 A').click();
  await expect(thread(ravisChat).getByRole('listitem').last()).toContainText('keep this');
  // After a message to a member, the list of members is on view again, and not the thread with the message.
  await ravisChat.getByRole('button', { name: 'Members' }).click();
  await ravisChat.getByRole('button', { name: 'Message to Asha Rao' }).click();
  await ravisChat.getByRole('textbox', { name: 'Type a message' }).fill('Thank you for adding me');
  await ravisChat.getByRole('button', { name: 'Send', exact: true }).click();
  await expect(ravi.page.getByText('Asha Rao gets your message.')).toBeVisible();
  await expect(thread(ashasChat).getByText('Thank you for adding me')).toBeVisible();
  await ravisChat.getByRole('button', { name: 'Back' }).click();
  await ravisChat.getByRole('button', { name: 'Back' }).click();

  await ravisChat.getByRole('button', { name: 'Homework for 8 A' }).click();
  await ravisChat.getByRole('button', { name: 'Send', exact: true }).click();
  await expect(ravi.page.getByText('Nothing to send')).toBeVisible();
  await ravisChat.getByRole('textbox', { name: 'Type Homework' }).fill('Read page 5');
  await ravisChat.getByRole('button', { name: 'Send', exact: true }).click();
  await expect(ravi.page.getByText('Please select subject')).toBeVisible();
  await ravisChat.getByLabel('Subject').selectOption('History');
  // He leaves the homework before it is sent. When he opens it again, it still has its subject.
  await ravisChat.getByRole('button', { name: 'Back' }).click();
  await ravisChat.getByRole('button', { name: 'Homework for 8 A' }).click();
  await expect(ravisChat.getByLabel('Subject').getByRole('option', { selected: true })).toHaveText('History');
  const choosing = ravi.page.waitForEvent('filechooser');
  await ravisChat.getByRole('button', { name: 'Document' }).click();
  await (await choosing).setFiles({
    name: 'Plan, part 1.pdf',
    mimeType: 'application/pdf',
    buffer: Buffer.from('%PDF-'),
  });
  await expect(ravisChat.getByRole('button', { name: 'Remove Plan, part 1.pdf' })).toBeVisible();
  await ravisChat.getByRole('button', { name: 'Send', exact: true }).click();
  await expect(thread(ashasChat).getByText('History Homework')).toContainText('Read page 5');
  await expect(thread(ashasChat).getByRole('button', { name: /^Plan, part 1.pdf/ })).toBeVisible();

  // Ravi is removed from the group while he reads it, and added again. What he has read before doesn't count as unread.
  await groupRow(ravisChat, '8 A').click();
  await expect(thread(ravisChat).getByText('Read page 5')).toBeVisible();
  await ashasChat.getByRole('button', { name: 'Add Participant' }).click();
  await ashasChat.getByRole('button', { name: 'Remove Ravi Sen' }).click();
  await expect(ravi.page.getByText('8 A is no longer in your chat.')).toBeVisible();
  await expect(groupRow(ravisChat, '7 B')).toBeVisible();
  await expect(groupRow(ravisChat, '8 A')).toBeHidden();
  await ashasChat.getByRole('button', { name: 'Add Ravi Sen' }).click();
  await expect(groupRow(ravisChat, '8 A')).toBeVisible();
  await ashasChat.getByRole('button', { name: 'Back' }).click();
  await say(ashasChat, 'welcome back');
  await expect(groupRow(ravisChat, '8 A')).toContainText('welcome back');
  await ravi.page.reload();
  await ravi.open(people.ravi.account);
  await ravi.go('Chat');
  await expect(unreadCount(ravisChat, '8 A')).toHaveText('1');
  // Asha has not read the older messages of other groups. Below the staff, the group with the newest message comes first.
  await asha.page.reload();
  await asha.open(people.asha.account);
  await asha.go('Chat');
  await expect(unreadCount(ashasChat, '7 B')).toBeVisible();
  await expect(ashasChat.getByRole('list', { name: 'Groups' }).getByRole('listitem').nth(1)).toContainText('8 A');

  // Dev is a student of 8 A.
  const home = await dev.go('Erp');
  await home.getByRole('tab', { name: 'Homework' }).click();
  await expect(home.getByText('Read page 5')).toBeVisible();
});

test('a coaching institute reads and writes without a network', async ({ person }) => {
  const lena = await person();
  const omar = await person();
  const [lenasChat, omarsChat] = await Promise.all([chatOf(lena, people.lena), chatOf(omar, people.omar)]);
  await expect(groupRow(lenasChat, 'Physics')).toContainText('The hall is closed');
  await expect(groupRow(omarsChat, 'Physics')).toContainText('The hall is closed');
  await groupRow(omarsChat, 'Physics').click();
  await lena.page.context().setOffline(true);
  await lena.page.reload();
  await lena.open('Lena Voss');
  await lena.go('Chat');
  await groupRow(lenasChat, 'Physics').click();
  await expect(thread(lenasChat).getByText('Welcome to the morning batch')).toBeAttached();
  await say(lenasChat, 'Is the hall open again?');
  await expect(thread(lenasChat).getByRole('img', { name: 'Sending' })).toBeVisible();
  const lastDay = (chat: Module) => thread(chat).getByRole('heading').last();
  const dayWhileSending = await lastDay(lenasChat).innerText();
  await lena.page.context().setOffline(false);
  await expect(thread(omarsChat).getByText('Is the hall open again?')).toBeVisible();
  await expect(thread(lenasChat).getByRole('img', { name: 'Sending' })).toBeHidden();
  // While the message waited, Lena's phone dated it. Now it has the server's date, which must be the same day.
  await expect(lastDay(omarsChat)).toHaveText(dayWhileSending);

  // Lena is offline while everything is erased.
  await lena.page.context().setOffline(true);
  await omarsChat.getByRole('button', { name: 'Erase all messages' }).click();
  await omarsChat.getByRole('button', { name: 'Yes' }).click();
  await expect(thread(omarsChat).getByRole('listitem')).toHaveCount(0);
  await omarsChat.getByRole('button', { name: 'Back' }).click();
  await expect(groupRow(omarsChat, 'Physics')).toContainText('No message in this group');
  await expect(thread(lenasChat).getByText('Welcome to the morning batch')).toBeAttached();
  await lena.page.context().setOffline(false);
  await expect(thread(lenasChat).getByRole('listitem')).toHaveCount(0);
  await lenasChat.getByRole('button', { name: 'Back' }).click();
  await expect(groupRow(lenasChat, 'Physics')).toContainText('No message in this group');
});
