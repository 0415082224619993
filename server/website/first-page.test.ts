import assert from 'node:assert/strict';
import { before, test } from 'node:test';
import { toStoredList } from '../../contract/attachments.ts';
import { designs, forms } from '../../contract/website.ts';
import { siteOf } from '../domain/published.ts';
import { savePart, websiteParts } from '../domain/website.ts';
import { store } from '../store/store.ts';
import { openDemo } from '../testing.ts';
import { firstPage } from './first-page.ts';
import { newsPage, videosPage } from './pages.ts';

before(openDemo);
/** What the pages of the website of Greenfield School's head branch are made from, as it is stored now. */
const view = () => ({ site: siteOf('1')!, parts: websiteParts(1), design: designs[0], previewQuery: '' });

test('the first page shows published videos, and messages that are only a picture', () => {
  // The website is empty, so it has no sections yet.
  assert.doesNotMatch(firstPage(view()), /<section/);
  store.run("update library_video set website = 1 where title like 'Why is pi%'");
  const picture = { id: 'f1', name: 'gate.jpg', size: 1, duration: '' };
  // Messages are shown in the section "Why us", which has the id "why".
  savePart({ branch: 1, section: 'message2', number: 1 }, { files: toStoredList([picture]) });
  const page = firstPage(view());
  assert.match(page, /watch\?v=[\w-]{11}">Why is pi here/);
  assert.match(page, /id="why".*thumbnail\/f1/s);
  // The demo also has videos about the Fourier transform, which are not published on the website.
  assert.doesNotMatch(page, /Fourier/);
});

test('a notice with markup is shown on the website without its tags', () => {
  store.run('update notice set text = ?, website = 1', 'Sports <b>day</b>');
  assert.match(newsPage(view()), />Sports day</);
});

test('markup in any field is text, and only links of the web, mail and phone are live', () => {
  for (const typed of [`"'></style></title><script>alert(1)</script>`, 'javascript:alert(1)//example.org']) {
    for (const [section, fields] of Object.entries(forms))
      savePart({ branch: 1, section, number: 1 }, Object.fromEntries(fields.map(({ name }) => [name, typed])));
    store.run('update notice set text = ?, website = 1', typed);
    store.run('update library_video set title = ?, website = 1', typed);
    for (const page of [firstPage(view()), newsPage(view()), videosPage(view())!]) {
      assert.doesNotMatch(page, /<script/);
      // No typed text ends the page's title or its styles early.
      assert.equal(page.match(/<\/(style|title)>/g)?.length, 2);
      for (const [, address] of page.matchAll(/href="([^"]*)/g)) assert.match(address!, /^(#|\/|https?:|mailto:|tel:)/);
    }
  }
});
