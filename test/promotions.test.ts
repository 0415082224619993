import { communityService } from '../contract/services/community.ts';
import { promotionService } from '../contract/services/promotions.ts';
import { callsOf, expect, people, test } from './fixture.ts';

test('a promotion is written, published, announced and deleted, and students see each change at once', async ({
  phone,
}) => {
  const omar = await phone(people.omar);
  const lena = await phone(people.lena);
  const office = omar.module('Share');
  const student = lena.module('Share');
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

  // The office leaves the page while the next message is being sent. The form is empty when the page is opened again.
  let letThrough = () => {};
  const isLetThrough = new Promise<void>(done => {
    letThrough = done;
  });
  await omar.page.route(callsOf(promotionService, 'announce'), route => isLetThrough.then(() => route.continue()));
  await office.getByLabel('Message').fill('Only 2 places left');
  await press('Send');
  await omar.page.goBack();
  await office.getByRole('dialog', { name: 'Still saving' }).getByRole('button', { name: 'Yes' }).click();
  letThrough();
  await expect(omar.page.getByText('What you left has been saved.')).toBeVisible();
  await office
    .getByRole('listitem')
    .getByRole('button', { name: /^A <new> batch/ })
    .click();
  await expect(office.getByText('Only 2 places left')).toBeVisible();
  await expect(office.getByLabel('Message')).toHaveValue('');
  await press('Back');

  await student.getByRole('button', { name: 'A <new> batch' }).click();
  await expect(student.getByText('See the board at the entrance.')).toBeVisible();
  await expect(student.getByRole('button', { name: 'Add Detail' })).toHaveCount(0);
  await student.getByRole('tab', { name: 'Gallery' }).click();
  // The app names photos by numbers.
  await expect(student.getByRole('button', { name: /^\d+.jpg$/ })).toBeVisible();
  await choose('Delete');
  await expect(student.getByText('This promotion is no longer there.')).toBeVisible();
  await student.getByRole('button', { name: 'Back' }).click();
  await expect(student.getByRole('region', { name: 'Promotions' })).toHaveCount(0);
});

test('several promotions take turns if the phone allows motion, and are shown before the server answers', async ({
  phone,
}) => {
  const omar = await phone(people.omar);
  const lena = await phone(people.lena);
  const office = omar.service(promotionService);
  const promotionIds: number[] = [];
  const student = lena.module('Share');
  const [firstBanner, secondBanner] = ['Mock tests', 'Summer camp'].map(name => student.getByRole('button', { name }));
  // Only promotions that take turns can be stopped, so a single one has no such button.
  const stopButton = student.getByRole('button', { name: 'Stop the promotions' });
  for (const heading of ['Mock tests', 'Summer camp']) {
    await expect(stopButton).toHaveCount(0);
    // Without a `reach` only the branch of the sender sees the promotion.
    const fields = { heading, subheading: '', summary: '', colour: '6', reach: '' };
    const id = (await office.addPromotion(fields)).id;
    await office.publishPromotion({ promotion: id, published: true });
    promotionIds.push(id);
    await expect(firstBanner!).toBeInViewport({ ratio: 0.9 });
  }
  await stopButton.waitFor();
  // Phones in these tests ask for less motion. So the first promotion stays, though otherwise the next one follows after
  // 2.5 seconds.
  await lena.page.waitForTimeout(3000);
  await expect(firstBanner!).toBeInViewport({ ratio: 0.9 });
  // Now the phone allows motion: the second promotion follows, and then the first one again.
  await lena.page.emulateMedia({ reducedMotion: 'no-preference' });
  await expect(secondBanner!).toBeInViewport({ ratio: 0.9 });
  await expect(firstBanner!).toBeInViewport({ ratio: 0.9 });
  await lena.page.emulateMedia({ reducedMotion: 'reduce' });

  // After a reload the promotions are shown before the server answers, so that the feed doesn't jump.
  let answer = () => {};
  const mayAnswer = new Promise<void>(done => {
    answer = done;
  });
  await lena.page.route(callsOf(communityService, 'newPosts'), route => mayAnswer.then(() => route.continue()));
  await lena.page.reload();
  await lena.open('Lena Voss');
  await expect(firstBanner!).toBeInViewport();
  answer();
  for (const id of promotionIds) await office.deletePromotion({ promotion: id });
  await expect(student.getByRole('region', { name: 'Promotions' })).toHaveCount(0);
});
