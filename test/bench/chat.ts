/** Measures the chat: opening a thread, typing and scrolling in a long one, and how fast a message arrives. */
import { type Browser, chromium, type Frame } from '@playwright/test';
import { chatService } from '../../contract/services/chat.ts';
import config from '../../playwright.config.ts';
import { type DemoPerson, Person, people, type Server, startServer } from '../fixture.ts';
import { median } from '../median.ts';

/** Sends `count` messages to the staff group. Short texts are lengthened to `minLength` letters. */
async function sendMany(person: Person, count: number, minLength = 0) {
  const chat = person.service(chatService);
  const { groups } = await chat.groups();
  const groupId = groups.find(({ name }) => name === 'Staff')!.id;
  // The server refuses calls with more than two million letters, so only a few long messages fit into one.
  const messagesInCall = minLength ? 10 : 100;
  for (let sent = 0; sent < count; sent += messagesInCall) {
    const texts = Array.from({ length: messagesInCall }, (_, index) =>
      `Message ${sent + index + 1} has a few words, as most of them do`.padEnd(minLength, ', and then some more'),
    );
    const forEachText = <T>(value: T) => texts.map(() => value);
    const none = forEachText('');
    // The server knows who is calling, and a message without an addressee is for the whole group.
    const sender = { senders: none, senderNames: none, roles: none, devices: none, localIds: none };
    const addressee = { addressees: none, addresseeNames: none, groupName: '' };
    await chat.sendMessages({ ...sender, ...addressee, files: none, groups: forEachText(groupId), texts });
  }
}

/** The milliseconds until a thread shows its messages: from the tap, and from the end of the server's reply. */
const timeOpening = (frame: Frame, group: string) =>
  frame.evaluate(async name => {
    // A thread that was closed just before is still there for a moment.
    while (document.querySelector('.thread')) await new Promise(requestAnimationFrame);
    const rows = [...document.querySelectorAll<HTMLElement>('.group .row')];
    const start = performance.now();
    rows.find(row => row.textContent?.includes(name))!.click();
    while (!document.querySelector('.thread .message')) await new Promise(requestAnimationFrame);
    const shown = performance.now();
    // "getMsg" is the call that loads the newest messages of a group.
    const reply = performance
      .getEntriesByType('resource')
      .filter(entry => entry.name.includes('getMsg') && entry.startTime >= start)
      .at(-1) as PerformanceResourceTiming;
    return { sinceTap: shown - start, sinceReply: shown - reply.responseEnd };
  }, group);

/** The longest of 200 frames, in each of which a letter is typed or the thread is scrolled. */
const longestFrame = (frame: Frame, action: 'type' | 'scroll') =>
  frame.evaluate(async action => {
    const list = document.querySelector<HTMLElement>('.thread')!;
    const box = document.querySelector<HTMLTextAreaElement>('.writing textarea')!;
    const times: number[] = [];
    let before = await new Promise(requestAnimationFrame);
    for (let n = 0; n < 200; n++) {
      if (action === 'scroll') list.scrollTop -= 150;
      else {
        box.value += 'a';
        box.dispatchEvent(new InputEvent('input', { bubbles: true }));
      }
      const now = await new Promise(requestAnimationFrame);
      times.push(now - before);
      before = now;
    }
    return Math.max(...times);
  }, action);

/** The longest frame on the screen of a person who has the thread open while one more message arrives. */
async function longestFrameOnArrival(frame: Frame, text: string, send: () => Promise<unknown>) {
  const longest = frame.evaluate(async text => {
    // A dot changes its colour in each frame. With nothing to paint, the browser would wait 17 ms between two frames.
    const dot = document.body.appendChild(document.createElement('i'));
    dot.style.cssText = 'position:fixed;inset:0 auto auto 0;width:1px;height:1px';
    let longest = 0;
    let before = await new Promise(requestAnimationFrame);
    // The frames right after the message has appeared are measured too.
    for (let framesAfterArrival = 0; framesAfterArrival < 5; ) {
      dot.style.background = dot.style.background === 'red' ? 'blue' : 'red';
      const now = await new Promise(requestAnimationFrame);
      longest = Math.max(longest, now - before);
      before = now;
      const lastMessage = document.querySelector('.part:last-child > .message:last-child');
      if (lastMessage?.textContent?.includes(text)) framesAfterArrival++;
    }
    dot.remove();
    return longest;
  }, text);
  await send();
  return longest;
}

/** Signs somebody in on a new phone and opens the chat. */
async function openChat(browser: Browser, server: Server, { number, account }: DemoPerson) {
  const context = await browser.newContext(config.use);
  const person = new Person(await context.newPage(), server);
  await person.signIn(number);
  await person.open(account);
  const chat = await person.go('Chat');
  await chat.getByRole('button', { name: /^Staff/ }).waitFor();
  return { person, chat, frame: person.frame('/chat/') };
}
type Chatter = Awaited<ReturnType<typeof openChat>>;

/** Sends a message in the open thread, and returns the time of the tap on "Send". */
async function send({ chat }: Chatter, text: string) {
  await chat.getByRole('textbox', { name: 'Message' }).fill(text);
  const tappedAt = Date.now();
  await chat.getByRole('button', { name: 'Send', exact: true }).click();
  return tappedAt;
}
/** The milliseconds from a tap on "Send" until the message is on the other's screen. Both have the same thread open. */
async function timeDelivery(sender: Chatter, receiver: Chatter, text: string) {
  const arrived = receiver.chat.getByRole('list', { name: 'Messages' }).getByText(text, { exact: true }).waitFor();
  const sentAt = await send(sender, text);
  await arrived;
  return Date.now() - sentAt;
}
/** Scrolls up until `count` messages are drawn, and then down to the newest one again. */
const drawMessages = (frame: Frame, count: number) =>
  frame.evaluate(async count => {
    const list = document.querySelector<HTMLElement>('.thread')!;
    // A thread is scrolled from its end: 0 is at the newest message, and older messages are at negative numbers.
    while (list.querySelectorAll('.message').length < count) {
      list.scrollTop = -list.scrollHeight;
      await new Promise(done => setTimeout(done, 50));
    }
    list.scrollTop = 0;
    await new Promise(done => setTimeout(done, 1000));
  }, count);

export async function bench(): Promise<[name: string, value: number, unit: string][]> {
  const server = await startServer();
  // Without these options every frame would last at least 17 ms, and a faster drawing would not show.
  const args = ['--disable-frame-rate-limit', '--disable-gpu-vsync'];
  const browser = await chromium.launch({ ...config.use?.launchOptions, args });
  const ravi = await openChat(browser, server, people.ravi);
  const isha = await openChat(browser, server, people.isha);

  const openings: number[] = [];
  for (let n = 0; n < 9; n++) {
    openings.push((await timeOpening(ravi.frame, '7 B')).sinceReply);
    await ravi.chat.getByRole('button', { name: 'Back' }).click();
  }

  await isha.chat.getByRole('button', { name: /^Staff/ }).click();
  await ravi.chat.getByRole('button', { name: /^Staff/ }).click();
  const deliveries: number[] = [];
  for (let n = 0; n < 15; n++) deliveries.push(await timeDelivery(ravi, isha, `On its way ${n}`));

  await ravi.chat.getByRole('button', { name: 'Back' }).click();
  await sendMany(isha.person, 1000);
  await ravi.chat.getByRole('button', { name: /^Staff/ }).click();
  await ravi.chat.getByRole('list', { name: 'Messages' }).getByText('Message 1000').waitFor();
  await drawMessages(ravi.frame, 1000);
  const typing = await longestFrame(ravi.frame, 'type');
  const scrolling = await longestFrame(ravi.frame, 'scroll');

  await sendMany(isha.person, 1000);
  await drawMessages(ravi.frame, 2000);
  const arrivals: number[] = [];
  for (let n = 0; n < 9; n++) {
    const text = `One more ${n}`;
    arrivals.push(await longestFrameOnArrival(ravi.frame, text, () => send(isha, text)));
  }

  // A message can have up to 100,000 letters.
  await sendMany(isha.person, 40, 96_000);
  const longOpenings: number[] = [];
  for (let n = 0; n < 9; n++) {
    await ravi.chat.getByRole('button', { name: 'Back' }).click();
    longOpenings.push((await timeOpening(ravi.frame, 'Staff')).sinceTap);
  }
  await browser.close();
  await server.remove();
  return [
    ['thread of 50 messages drawn after its reply', median(openings), 'ms'],
    ['tap on a thread of very long messages to its first drawing', median(longOpenings), 'ms'],
    ["tap on send to the other's screen", median(deliveries), 'ms'],
    ['longest frame while typing in a thread of 1,000', typing, 'ms'],
    ['longest frame while scrolling in a thread of 1,000', scrolling, 'ms'],
    ['longest frame while one more message comes among 2,000', median(arrivals), 'ms'],
  ];
}
