import { noticeService } from '../contract/services/notices.ts';
import type { Alert } from '../contract/topics.ts';
import { startPushService } from '../server/push-testing.ts';
import { expect, Person, startServer, test } from './fixture.ts';

test('a phone in a pocket shows that there is a notice, and a tap opens it', async ({ browser }) => {
  const service = await startPushService();
  const server = await startServer({ ORVELLIUM_PUSH_SERVICES: 'localhost' });
  const context = await browser.newContext();
  const nina = new Person(await context.newPage(), server);
  const { subscription, heard } = service.phone();
  // What a browser does by itself: its question, and an address at its push service.
  await context.exposeFunction('allow', () => context.grantPermissions(['notifications']));
  await context.addInitScript(({ address: endpoint, key: p256dh, secret: auth }) => {
    Notification.requestPermission = async () => {
      await (window as unknown as { allow(): Promise<void> }).allow();
      return 'granted';
    };
    PushManager.prototype.subscribe = async () =>
      ({ toJSON: () => ({ endpoint, keys: { p256dh, auth } }) }) as unknown as PushSubscription;
  }, subscription);
  await nina.signIn('9000000008');
  await nina.open('Nina Paul');
  const home = await nina.go('Erp');
  const question = home.getByRole('group', { name: 'Notifications' });
  const subscribed = nina.page.waitForResponse(`${server.url}/push`);
  await question.getByRole('button', { name: 'Yes' }).click();
  await expect(question).toBeHidden();
  expect((await subscribed).status()).toBe(204);

  const asha = new Person(await (await browser.newContext()).newPage(), server);
  await asha.signIn('9000000001');
  await asha.open('Asha Rao');
  const tell = async (text: string) => {
    await asha
      .service(noticeService)
      .addNotice({ text, audience: 'S', title: '', ids: [], names: [], files: '', website: false });
    await expect.poll(() => heard.length).toBe(1);
    return heard.pop()!;
  };
  const [worker] = context.serviceWorkers();
  const shown = () =>
    worker!.evaluate<string[]>(
      `registration.getNotifications().then(all => all.map(({ title, body }) => title + ': ' + body))`,
    );
  const close = async () => {
    await nina.page.goto('about:blank');
    await expect.poll(() => worker!.evaluate(`clients.matchAll().then(open => open.length)`)).toBe(0);
  };
  const devtools = await context.newCDPSession(nina.page);
  const registered = new Promise<string>(done =>
    devtools.on(
      'ServiceWorker.workerRegistrationUpdated',
      ({ registrations: [one] }) => one && done(one.registrationId),
    ),
  );
  await devtools.send('ServiceWorker.enable');
  const registrationId = await registered;
  const deliver = (alert: Alert) =>
    devtools.send('ServiceWorker.deliverPushMessage', {
      origin: `${server.url}/`,
      registrationId,
      data: JSON.stringify(alert),
    });

  // Who looks at the app needs no notification.
  await deliver(await tell('No school on Monday'));
  await expect(home.getByText('No school on Monday')).toBeVisible();
  expect(await shown()).toEqual([]);
  // Nor does somebody who has seen it there since.
  await close();
  await deliver(await tell('No school on Monday morning'));
  await expect.poll(shown).toEqual(['Nina Paul: Notice']);
  await nina.page.goto(server.url);
  await nina.open('Nina Paul');
  await nina.go('Erp');
  await expect.poll(shown).toEqual([]);

  await close();
  await deliver(await tell('No school on Tuesday'));
  await deliver(await tell('No school on Wednesday'));
  await expect.poll(shown).toEqual(['Nina Paul: Notice']);
  const address = await worker!.evaluate<string>(`new Promise(async open => {
    clients.openWindow = open;
    const [notification] = await registration.getNotifications();
    dispatchEvent(new NotificationEvent('notificationclick', { notification }));
  })`);
  expect(await shown()).toEqual([]);
  await nina.page.goto(server.url + address);
  await expect(home.getByText('No school on Wednesday')).toBeVisible();
  await server.end();
  service.end();
});
