import { dateText } from '../contract/dates.ts';
import { orgTypes } from '../contract/records.ts';
import { attendanceService } from '../contract/services/attendance.ts';
import { chatService } from '../contract/services/chat.ts';
import { noticeService } from '../contract/services/notices.ts';
import { peopleService, placeService } from '../contract/services/people.ts';
import type { Alert } from '../contract/topics.ts';
import { startPushService } from '../server/push-testing.ts';
import { dayFrom, expect, groupRow, Person, people, startServer, test } from './fixture.ts';

/**
 * A headless browser shows no notifications. With this script the pages and the service worker keep them in a cache
 * that they share.
 */
const notificationsInCache = `(() => {
  const cache = caches.open('screen');
  const list = async () => (await (await cache).match('/screen'))?.json() ?? [];
  const keep = async all => (await cache).put('/screen', new Response(JSON.stringify(all)));
  const without = async tag => (await list()).filter(one => one.tag !== tag);
  Object.assign(ServiceWorkerRegistration.prototype, {
    showNotification: async (title, { tag, body, data }) => keep([...(await without(tag)), { title, tag, body, data }]),
    getNotifications: async ({ tag } = {}) =>
      (await list())
        .filter(one => !tag || one.tag === tag)
        .map(one => ({ ...one, close: async () => keep(await without(one.tag)) })),
  });
})()`;

/** Sends a message to the chat group of 7 B. */
async function writeToClass(teacher: Person, text: string) {
  const chat = teacher.service(chatService);
  const { groups } = await chat.groups();
  const group = groups.find(({ name }) => name === '7 B')!.id;
  // One call can send several messages, so each field is a list with an entry for each.
  const empty = [''];
  const sender = { senders: empty, senderNames: empty, roles: empty, devices: empty, localIds: empty };
  const addressee = { addressees: empty, addresseeNames: empty, groupName: '' };
  await chat.sendMessages({ ...sender, ...addressee, files: empty, groups: [group], texts: [text] });
}
/** The id of Greenfield School's first branch. */
const greenfield = 1;
/** Saves the attendance of 7 B with one absent student. The server then sends a notification to this student. */
async function markAbsent(teacher: Person, student: string) {
  const { groups } = await teacher.service(chatService).groups();
  const sheets = teacher.service(attendanceService);
  const groupKey = groups.find(({ name }) => name === '7 B')!.key;
  const type = orgTypes.school;
  const { people, sessions } = await sheets.classSheet({ group: groupKey, branch: greenfield, type });
  // Pages also send all these fields, but the server ignores them.
  const ignoredLists = { ids: [], records: [], days: [], absent: [], present: [], late: [], untapped: [] };
  const ignoredNames = { presentNames: [], lateNames: [], absentNames: [], className: '' };
  const ignoredCounts = { absentCount: 0, presentCount: 0, lateCount: 0 };
  const ignoredSwitches = { allHaveRecords: false, notify: true };
  // The sheet is read by the key of the chat group, but saved by the id of the section, which is its `place`.
  const { place, session } = sessions[0]!;
  await sheets.saveClassSheet({
    ...ignoredLists,
    ...ignoredNames,
    ...ignoredCounts,
    ...ignoredSwitches,
    type,
    group: place,
    session,
    date: dayFrom(),
    marked: [people.find(({ name }) => name === student)!.id],
    // "A" is absent.
    letters: ['A'],
  });
}

test('a phone whose app is closed shows a notification of a notice, and a tap opens it', async ({ browser }) => {
  const pushService = await startPushService();
  const server = await startServer({ ORVELLIUM_PUSH_SERVICES: 'localhost' });
  const context = await browser.newContext();
  const nina = new Person(await context.newPage(), server);
  const { subscription, received } = pushService.phone();
  // Replaces what the browser itself does: its question for permission, and the subscription at its push service.
  await context.addInitScript(({ address: endpoint, key: p256dh, secret: auth }) => {
    Object.defineProperty(Notification, 'permission', { get: () => localStorage.getItem('permission') ?? 'default' });
    Notification.requestPermission = async () => {
      localStorage.setItem('permission', 'granted');
      return 'granted';
    };
    PushManager.prototype.subscribe = async () =>
      ({ toJSON: () => ({ endpoint, keys: { p256dh, auth } }) }) as unknown as PushSubscription;
  }, subscription);
  await context.addInitScript(notificationsInCache);
  await nina.signIn(people.nina.number);
  await nina.open('Nina Paul');
  const home = await nina.go('Erp');
  const question = home.getByRole('group', { name: 'Notifications' });
  const subscribed = nina.page.waitForResponse(`${server.url}/push`);
  await question.getByRole('button', { name: 'Yes' }).click();
  await expect(question).toBeHidden();
  expect((await subscribed).status()).toBe(204);

  const asha = new Person(await (await browser.newContext()).newPage(), server);
  await asha.signIn(people.asha.number);
  await asha.open('Asha Rao');
  const ravi = new Person(await (await browser.newContext()).newPage(), server);
  await ravi.signIn(people.ravi.number);
  await ravi.open(/Greenfield/);
  /** Waits until the push service has got a notification for Nina's phone, and returns it. */
  const nextAlert = async () => {
    await expect.poll(() => received.length).toBe(1);
    return received.pop()!;
  };
  const addNotice = async (text: string) => {
    await asha
      .service(noticeService)
      .addNotice({ text, audience: 'students', title: '', ids: [], names: [], files: '', website: false });
    return nextAlert();
  };
  const [worker] = context.serviceWorkers();
  const notifications = () =>
    worker!.evaluate<string[]>(
      `registration.getNotifications().then(all => all.map(({ title, body }) => title + ': ' + body))`,
    );
  const closeApp = async () => {
    await nina.page.goto('about:blank');
    await expect.poll(() => worker!.evaluate(`clients.matchAll().then(open => open.length)`)).toBe(0);
  };
  // `addInitScript` reaches only pages, not the service worker.
  await worker!.evaluate(notificationsInCache);
  /**
   * Lets an event happen in the service worker, and waits until it is handled. `content` is a script that makes its
   * fields.
   */
  const dispatch = (event: string, content: string) =>
    worker!.evaluate<unknown>(`(async () => {
      const event = new Event('${event}');
      let work;
      event.waitUntil = promise => (work = promise);
      dispatchEvent(Object.assign(event, ${content}));
      return work;
    })()`);
  /** Brings a notification from the push service to Nina's phone. */
  const deliver = (alert: Alert) => dispatch('push', `{ data: { json: () => (${JSON.stringify(alert)}) } }`);
  /** A tap while the app is closed opens a window. Here Nina's page opens the window's address instead. */
  const tapFirstNotification = async () => {
    await worker!.evaluate('clients.openWindow = async address => (self.opened = address)');
    await dispatch('notificationclick', '{ notification: (await registration.getNotifications())[0] }');
    await nina.page.goto(server.url + (await worker!.evaluate<string>('opened')));
  };

  // There is no notification while the person has the app on view.
  await deliver(await addNotice('No school on Monday'));
  await expect(home.getByText('No school on Monday')).toBeVisible();
  expect(await notifications()).toEqual([]);
  // The notification goes away once the person has seen the notice in the app.
  await closeApp();
  await deliver(await addNotice('No school on Monday morning'));
  await expect.poll(notifications).toEqual(['Nina Paul: Notice']);
  await nina.page.goto(server.url);
  await nina.open('Nina Paul');
  // She is at the posts and has not seen the notice yet when a newer one comes.
  await deliver(await addNotice('No school on Monday afternoon'));
  expect(await notifications()).toEqual(['Nina Paul: Notice']);
  await nina.go('Erp');
  await expect.poll(notifications).toEqual([]);

  // The notification of a newer notice replaces that of the older one. The notification of an absence stays.
  await closeApp();
  await markAbsent(ravi, 'Nina Paul');
  const alertOfAbsence = await nextAlert();
  await deliver(alertOfAbsence);
  const absence = `Nina Paul: Absent on ${dateText(dayFrom(), 'dd Mmm')}`;
  await deliver({ ...alertOfAbsence, word: 'share', text: 'New post', about: '' });
  await deliver(await addNotice('No school on Tuesday'));
  await deliver(await addNotice('No school on Wednesday'));
  await expect.poll(notifications).toEqual([absence, 'Nina Paul: New post', 'Nina Paul: Notice']);
  await tapFirstNotification();
  await expect(home.getByText(`Nina Paul was absent on ${dateText(dayFrom())}`)).toBeVisible();
  // She has seen the feed, but not the posts.
  await expect.poll(notifications).toEqual(['Nina Paul: New post']);
  await nina.go('Share');
  await expect.poll(notifications).toEqual([]);
  await nina.go('Erp');

  // While the app is open in the background, a tap on a notification leads to the notice from any screen.
  await home.getByRole('tab', { name: 'More' }).click();
  await home.getByRole('button', { name: 'Leave Application' }).click();
  await expect(home.getByLabel('Reason')).toBeVisible();
  /** After a tap, the service worker sends the open app what the notification leads to. Here the test sends it. */
  const tapWhileOpen = ({ account, word, about }: Alert) =>
    nina.page.evaluate(data => navigator.serviceWorker.dispatchEvent(new MessageEvent('message', { data })), {
      account,
      word,
      about,
    });
  await tapWhileOpen(await addNotice('No school on Thursday'));
  await expect(home.getByText('No school on Thursday')).toBeVisible();
  // The notification of a chat message leads to the thread of its group.
  const chat = await nina.go('Chat');
  await groupRow(chat, '7 B').waitFor();
  await writeToClass(ravi, 'Bring your boots');
  await tapWhileOpen(await nextAlert());
  await expect(chat.getByRole('heading', { name: '7 B' })).toBeVisible();
  await expect(chat.getByRole('list', { name: 'Messages' }).getByText('Bring your boots')).toBeVisible();

  // Nina's brother is admitted while the app is closed. A tap on the first news about him opens his account.
  await closeApp();
  const { places } = await asha.service(placeService).places({ counts: 'waiting' });
  const { id: place, classId } = places[0]!;
  const details = { last: 'Paul', gender: 'M', birth: '2016-05-04', mother: '', father: '', address: '', mail: '' };
  const brother = { ...details, first: 'Rahul', phones: people.nina.number, admissionId: 'R1', day: '' } as const;
  await asha.service(peopleService).admitStudent({ ...brother, place, classId, fee: true });
  await deliver(await nextAlert());
  await tapFirstNotification();
  // A questionnaire may lie over his home already, and has his name too.
  await expect(home.getByText(/^Rahul Paul/).last()).toBeVisible();

  // Notifications can be turned off on the screen with the accounts.
  await nina.go('Switch');
  const news = nina.page.getByRole('switch', { name: 'News while the app is closed' });
  await expect(news).toBeChecked();
  await news.click();
  await expect(news).not.toBeChecked();
  // When they can't be turned on again because of the network, the person isn't sent to the browser's settings.
  await nina.page.route('**/push/key', route => route.abort());
  await news.click();
  await expect(nina.page.getByText('This could not be changed. Please try again later.')).toBeVisible();
  await expect(news).not.toBeChecked();
  await server.remove();
  pushService.end();
});
