/** The story of a video: the office adds it by its link and publishes it, and a student watches it. */
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { test as base, expect, people, startServer } from './fixture.ts';

/**
 * Stands in for the video site. The video "closed_____" may only be played there. Ids of videos have eleven characters.
 */
const site = createServer((request, answer) => {
  if (request.url!.includes('closed_____')) answer.writeHead(401).end('Unauthorized');
  else answer.end(JSON.stringify({ title: 'Rain on the roof', thumbnail_url: 'https://i.example.org/rain.jpg' }));
});
const test = base.extend({
  // biome-ignore lint/correctness/noEmptyPattern: the test runner wants this form
  server: async ({}, use) => {
    await new Promise<void>(done => site.listen(0, done));
    const server = await startServer({
      ORVELLIUM_VIDEO_SITE: `http://localhost:${(site.address() as AddressInfo).port}`,
    });
    await use(server);
    await server.remove();
    site.close();
  },
});

test('the office links videos, a student watches them, and the last one watched is marked', async ({ phone }) => {
  const isha = await phone(people.isha);
  const nina = await phone(people.nina);
  const office = isha.module('Share');
  const student = nina.module('Share');
  const press = (name: string | RegExp) => office.getByRole('button', { name, exact: true }).click();
  await press('Videos');
  await press(/^Options, Mathematics/);
  await press('Edit');
  await office.getByLabel('Language').fill('Hindi');
  await press('Save');
  await expect(office.getByRole('list', { name: 'Categories' })).toContainText('Hindi');
  await press('Add');
  // The form for a new category has nothing of the one that was edited before.
  await expect(office.getByRole('heading', { name: 'Add Category' })).toBeVisible();
  await expect(office.getByLabel('Language')).toHaveValue('');
  await office.getByLabel('Category Name').fill('Stories');
  await press('Save');
  await expect(office.getByLabel('Category Name')).toHaveValue('');
  await press('Back');
  await expect(office.getByRole('list', { name: 'Categories' })).toContainText('Stories');
  await press(/^Mathematics/);
  await office.getByRole('heading', { name: /^Mathematics/ }).waitFor();

  const enterLink = async (link: string) => {
    await press('Add');
    await office.getByLabel('Video Link').fill(link);
    await press('Load Preview');
  };
  const choose = async (title: string, option: string) => {
    await press(`Options, ${title}`);
    await press(option);
    await press('Yes');
  };
  await enterLink('https://example.org/watch?v=rain_______');
  await expect(office.getByText('Please enter valid youtube link')).toBeVisible();
  await office.getByLabel('Video Link').fill('Look! https://youtu.be/rain_______?t=4');
  await press('Load Preview');
  await expect(office.getByLabel('Video Link')).toHaveValue('https://www.youtube.com/watch?v=rain_______');
  await expect(office.getByLabel('Video Title')).toHaveValue('Rain on the roof');
  await press('Save');
  await choose('Rain on the roof', 'Publish');
  await choose('Rain on the roof', 'Post in Share');
  // The id alone is enough. The site tells no title for this video, so the office types one.
  await enterLink('closed_____');
  await office.getByLabel('Video Title').fill('Snow');
  await press('Save');
  await choose('Snow', 'Publish');

  // The shared video was posted on the branch's main page.
  await expect(student.getByRole('listitem').filter({ hasText: 'posted in Main Campus' }).first()).toContainText(
    'Rain',
  );
  await nina.page.context().route(/youtube/, route => route.fulfill({ body: 'The site itself' }));
  const openCategory = () => student.getByRole('button', { name: /^Mathematics/ }).click();
  await student.getByRole('button', { name: 'Videos' }).click();
  await openCategory();
  // "Snow" may only be played at the site, so a tap opens the site. Other videos play in the app, such as "The essence"
  // of the demo.
  const outside = nina.page.context().waitForEvent('request', request => request.url().endsWith('watch?v=closed_____'));
  await student.getByRole('button', { name: /^Snow/ }).click();
  await outside;
  await student.getByRole('button', { name: /^The essence/ }).click();
  await expect(student.frameLocator('iframe[title="Video"]').getByText('The site itself')).toBeVisible();
  await nina.page.keyboard.press('Escape');
  await expect(student.locator('iframe')).toHaveCount(0);

  await student.getByRole('button', { name: 'Back' }).click();
  await openCategory();
  const lastWatched = student.locator('[aria-current="true"]').filter({ hasText: 'The essence' });
  await expect(lastWatched).toBeInViewport();
});
