import { communityService } from '../contract/services/community.ts';
import { promotionService } from '../contract/services/promotions.ts';
import { callsOf, expect, people, test } from './fixture.ts';

test('a promotion is written, published, announced and deleted, and students see each change at once', async ({
  phone,
}) => {
  const omar = await phone(people.omar);
  const lena = await phone(people.lena);
  const office = omar.module('Share');
  const home = lena.module('Share');
  const press = (name: string | RegExp) => office.getByRole('button', { name, exact: true }).click();
  /** Chooses from the promotion's menu, and confirms. */
  const choose = async (option: string) => {
    await press('Options, A <new> batch');
    await press(option);
    await press('Yes');
  };

  await press('Pages');
  await office.getByRole('tab', { name: 'Promotion' }).click();
  await press('Add Promotion');
  await office.getByLabel('Heading', { exact: true }).fill('A <new> batch');
  await expect(office.locator('.banner')).toContainText('A <new> batch');
  await press('Save');
  await press('Add Detail');
  await office.getByLabel('Heading').fill('Rooms');
  await office.getByLabel('Content').fill('See the board at the entrance.');
  await press('Save');
  await press('Back');
  await office.getByRole('tab', { name: 'Gallery' }).click();
  await press('Add Images');
  const chooser = omar.page.waitForEvent('filechooser');
  await press('Photos');
  await (await chooser).setFiles('server/demo/pictures/books.jpg');
  await office.getByRole('button', { name: /^Remove/ }).waitFor();
  await press('Save');
  await press('Publish');
  await press('Yes');
  // After a lost reply the page doesn't ask to try again, so that nobody gets the message twice.
  await office.getByRole('tab', { name: 'Notify' }).click();
  await office.getByLabel('Message').fill('Only 3 places left');
  await omar.loseReply(callsOf(promotionService, 'announce'));
  await press('Send');
  await expect(office.getByText('Only 3 places left')).toBeVisible();
  await expect(office.getByLabel('Message')).toHaveValue('');
  await expect(omar.page.getByText('The answer did not arrive')).toHaveCount(0);
  await press('Back');

  await home.getByRole('button', { name: 'A <new> batch' }).click();
  await expect(home.getByText('See the board at the entrance.')).toBeVisible();
  await expect(home.getByRole('button', { name: 'Add Detail' })).toHaveCount(0);
  await home.getByRole('tab', { name: 'Gallery' }).click();
  await expect(home.getByRole('button', { name: /^\d+.jpg$/ })).toBeVisible();
  await choose('Delete');
  await expect(home.getByText('This promotion is no longer there.')).toBeVisible();
  await home.getByRole('button', { name: 'Back' }).click();
  await expect(home.getByRole('region', { name: 'Promotions' })).toHaveCount(0);
});

test('several promotions take turns if the phone allows motion, and are shown before the server answers', async ({
  phone,
}) => {
  const omar = await phone(people.omar);
  const lena = await phone(people.lena);
  const office = omar.service(promotionService);
  const ids: number[] = [];
  const home = lena.module('Share');
  const [first, second] = ['Mock tests', 'Summer camp'].map(name => home.getByRole('button', { name }));
  const stop = home.getByRole('button', { name: 'Stop the promotions' });
  for (const heading of ['Mock tests', 'Summer camp']) {
    await expect(stop).toHaveCount(0);
    // Without a `reach` only the branch of the sender sees the promotion.
    const fields = { heading, subheading: '', summary: '', colour: '6', reach: '' };
    const id = (await office.addPromotion(fields)).id;
    await office.publishPromotion({ promotion: id, published: true });
    ids.push(id);
    await expect(first!).toBeInViewport({ ratio: 0.9 });
  }
  await stop.waitFor();
  await lena.page.waitForTimeout(3000);
  await expect(first!).toBeInViewport({ ratio: 0.9 });
  await lena.page.emulateMedia({ reducedMotion: 'no-preference' });
  await expect(second!).toBeInViewport({ ratio: 0.9 });
  await expect(first!).toBeInViewport({ ratio: 0.9 });
  await lena.page.emulateMedia({ reducedMotion: 'reduce' });

  // After a reload the promotions are shown before the server answers, so that the feed doesn't jump.
  let answer = () => {};
  const mayAnswer = new Promise<void>(done => {
    answer = done;
  });
  await lena.page.route(callsOf(communityService, 'newPosts'), route => mayAnswer.then(() => route.continue()));
  await lena.page.reload();
  await lena.open('Lena Voss');
  await expect(first!).toBeInViewport();
  answer();
  for (const id of ids) await office.deletePromotion({ promotion: id });
  await expect(home.getByRole('region', { name: 'Promotions' })).toHaveCount(0);
});
