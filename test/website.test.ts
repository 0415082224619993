/** Stories of the office that fills in the school's public website, and of people who visit it. */
import { AxeBuilder } from '@axe-core/playwright';
import { websiteService } from '../contract/services/website.ts';
import { callsOf, clickOnTop, expect, type Person, people, test } from './fixture.ts';

/** Opens the website's editor, and returns functions for the steps of the stories. */
async function openEditor(person: Person) {
  const home = await person.go('Erp');
  await home.getByRole('tab', { name: 'More' }).click();
  const tap = (name: string | RegExp) => clickOnTop(home, name);
  await tap('Website');
  return {
    home,
    tap,
    section: (name: string) => home.getByRole('button', { name: new RegExp(`^${name} (Done|Missing)`) }),
    waitUntilSaved: () => person.page.getByText('Saved Successfully').waitFor(),
    async pick(source: string, ...files: string[]) {
      const chooser = person.page.waitForEvent('filechooser');
      await tap(source);
      const picker = await chooser;
      // Where the website shows a single picture, people can't pick several.
      expect(picker.isMultiple()).toBe(files.length > 1);
      await picker.setFiles(files.map(name => `server/demo/pictures/${name}.jpg`));
    },
  };
}

test('an empty website is filled in on two phones at once, and visitors see it', async ({ phone, browser, server }) => {
  // The administrator's account is open on two phones.
  const firstPhone = await phone(people.asha);
  const first = await openEditor(firstPhone);
  const second = await openEditor(await phone(people.asha));
  // None of the twelve sections has any content yet.
  await expect(first.home.getByRole('img', { name: 'Missing' })).toHaveCount(12);

  await first.section('Home Slider').click();
  await first.home.getByLabel('Heading', { exact: true }).fill('Room to <b>grow</b>');
  await first.home.getByLabel('Sub Heading').fill('Come and see');
  // The "Save" that is tapped for the picture also saves these two texts.
  await first.tap('Add Slide 1');
  await first.pick('Photos', 'garden');
  await first.home.getByRole('button', { name: /^Remove/ }).waitFor();
  await first.home.getByRole('dialog').getByRole('button', { name: 'Save' }).click();
  await expect(first.home.getByRole('button', { name: 'Change Slide 1' })).toBeVisible();

  // The second phone opened the editor before the first one saved anything.
  await second.section('Contact Us').click();
  await second.tap('Save');
  // Each of the five fields has to be filled in.
  await expect(second.home.getByText('Can not be empty')).toHaveCount(5);
  for (const [label, text] of Object.entries({
    'Mobile Number': '040 555 1234',
    'Email ID': 'office@greenfield.example.org',
    'Working Days': 'Monday to Friday',
    'Address Line 1': '12 Lake Road',
    'Address Line 2': 'Hyderabad',
  }))
    await second.home.getByLabel(label).fill(text);
  await second.tap('Save');
  await second.waitUntilSaved();
  await second.tap('Back');
  for (const name of ['Home Slider', 'Contact Us'])
    await expect(second.section(name)).toHaveAccessibleName(`${name} Done`);

  await second.section('Picture Gallery').click();
  await second.home.getByLabel('Add Gallery').fill('Sports day');
  await second.home.getByLabel('Add Gallery').press('Enter');
  await second.tap('Sports day');
  await second.tap('Add Images');
  await second.pick('Photos', 'cup', 'rocket');
  await expect(second.home.getByRole('button', { name: /^Remove/ })).toHaveCount(2);
  await second.tap('Save');
  await expect(second.home.getByRole('list', { name: 'Pictures' }).getByRole('listitem')).toHaveCount(2);

  await first.tap('Back');
  await first.section('About Us').click();
  await first.tap(/^Aim/);
  await first.tap('Sample 2');
  await first.tap('Select');
  await first.tap('Save');
  await first.waitUntilSaved();

  // Both phones change the same field. The second one shows the newer text before it overwrites anything.
  await first.tap('Back');
  await first.tap('Back');
  await second.tap('Back');
  await second.tap('Back');
  const firstNumber = first.home.getByLabel('Mobile Number');
  const secondNumber = second.home.getByLabel('Mobile Number');
  await first.section('Contact Us').click();
  await second.section('Contact Us').click();
  await expect(secondNumber).toHaveValue('040 555 1234');
  await firstNumber.fill('040 555 0001');
  await first.tap('Save');
  await first.waitUntilSaved();
  await secondNumber.fill('040 555 0002');
  await second.tap('Save');
  await expect(second.home.getByText('Changed meanwhile by somebody else:')).toBeVisible();
  await second.tap('Take this');
  await expect(secondNumber).toHaveValue('040 555 0001');

  const visitor = await (await browser.newContext()).newPage();
  // The address of a website ends in the id of its branch. People may also type a "/" behind it.
  await visitor.goto(`${server.url}/site/1/`);
  await expect(visitor.getByRole('heading', { level: 1 })).toHaveText('Room to <b>grow</b>');
  // These words are from the second sample text for the aim.
  await expect(visitor.getByText('each child leaves school every day')).toBeVisible();
  await expect(visitor.getByRole('link', { name: 'Call 040 555 0001' })).toHaveAttribute('href', 'tel:0405550001');
  // Empty sections are left out, and the page has no access to the app's data.
  await expect(visitor.getByRole('navigation').getByRole('link')).toHaveText(['About us', 'Gallery', 'Contact']);
  expect(await visitor.evaluate(() => window.origin)).toBe('null');
  const width = (picture: Element) => (picture as HTMLImageElement).naturalWidth;
  await expect.poll(() => visitor.locator('main header img').evaluate(width)).toBeGreaterThan(0);
  await visitor.getByRole('link', { name: 'Sports day' }).click();
  await expect(visitor.getByRole('img', { name: 'Sports day, picture 2 of 2' })).toBeVisible();

  // The accessibility check is a script, which the page's headers would forbid. So the page is sent without its
  // headers.
  await visitor.route('**/site/1', async route => {
    const body = await (await route.fetch()).body();
    await route.fulfill({ body, contentType: 'text/html; charset=utf-8' });
  });
  await visitor.goto(`${server.url}/site/1`);
  expect((await new AxeBuilder({ page: visitor }).analyze()).violations).toEqual([]);

  // On a computer, the only card of a section is wide. The small picture that phones load would be blurred there.
  await visitor.setViewportSize({ width: 1280, height: 800 });
  const albumPicture = visitor.locator('#gallery img');
  await albumPicture.scrollIntoViewIfNeeded();
  const loadedFrom = (picture: Element) => (picture as HTMLImageElement).currentSrc;
  await expect.poll(() => albumPicture.evaluate(loadedFrom)).toContain('/Upload/download/');
  await visitor.context().close();

  // The office gives a file a name that parents understand.
  await first.tap('Back');
  await first.section('Admission').click();
  const chooser = firstPhone.page.waitForEvent('filechooser');
  await first.tap('Upload File');
  const buffer = Buffer.from('%PDF-');
  await (await chooser).setFiles({ name: 'adm_v2.final.pdf', mimeType: 'application/pdf', buffer });
  const name = first.home.getByLabel('Enter File Name');
  await expect(name).toHaveValue('adm_v2.final');
  await name.fill('');
  const save = first.home.getByRole('dialog').getByRole('button', { name: 'Save' });
  await save.click();
  await expect(first.home.getByText('Can not be empty')).toBeVisible();
  await name.fill('Admission form');
  await save.click();
  await expect(first.home.getByRole('button', { name: /^Admission form\.pdf/ })).toBeVisible();
});

test('a text or picture whose reply got lost is shown as saved, and is saved only once', async ({ phone }) => {
  const asha = await phone(people.asha);
  const { home, tap, section, waitUntilSaved, pick } = await openEditor(asha);
  await section('Features').click();
  const line = home.getByLabel('Add Feature', { exact: true });
  const added = home.getByRole('list', { name: 'Feature', exact: true }).getByRole('listitem');
  await line.fill('Small clases');
  await asha.loseReply(callsOf(websiteService, 'saveFeature'));
  await line.press('Enter');
  await expect(added).toHaveText(['Small clases']);
  // The person thinks that it was not saved, corrects it and adds it again.
  await line.fill('Small classes');
  await line.press('Enter');
  await expect(asha.page.getByText('This was saved already')).toBeVisible();
  await expect(added).toHaveText(['Small clases']);
  // `saveFeature` also deletes. Once the feature is deleted, even without a reply, the new text can be added.
  await asha.loseReply(callsOf(websiteService, 'saveFeature'));
  await tap('Delete Small clases');
  await tap('Yes');
  await expect(added).toHaveCount(0);
  await line.press('Enter');
  await waitUntilSaved();
  await expect(added).toHaveText(['Small classes']);
  await tap('Back');

  // Back cancels a section that is still loading. Nobody is asked about a save, and the list of sections stays open.
  const contactCalls = callsOf(websiteService, 'contact');
  await asha.page.route(contactCalls, () => {}, { times: 1 });
  const contactCall = asha.page.waitForRequest(contactCalls);
  await section('Contact Us').click();
  await contactCall;
  await asha.page.goBack();

  await section('Home Slider').click();
  await tap('Add Slide 1');
  await pick('Photos', 'garden');
  await home.getByRole('button', { name: /^Remove/ }).waitFor();
  await asha.loseReply(callsOf(websiteService, 'saveSlide'));
  await home.getByRole('dialog').getByRole('button', { name: 'Save' }).click();
  await expect(asha.page.getByText('The answer did not arrive')).toBeVisible();
  await home.getByRole('dialog').getByRole('button', { name: 'Cancel' }).click();
  await expect(home.getByRole('button', { name: 'Change Slide 1' })).toBeVisible();
  await tap('Back');
  await expect(section('Home Slider')).toHaveAccessibleName('Home Slider Done');

  await section('Design').click();
  await home.getByRole('radio', { name: 'Harbour' }).click();
  await asha.loseReply(callsOf(websiteService, 'chooseDesign'));
  await tap('Save');
  await tap('Yes');
  await expect(home.getByText('Theme Name Harbour')).toBeVisible();
  // The choice is final, so the other designs are not offered any more.
  await expect(home.getByRole('radio')).toHaveCount(0);
});
