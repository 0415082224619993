import { expect, test } from './fixture.ts';

test('a student plays and colours the homework, and whoever gave it sees what came of it', async ({ phone }) => {
  test.slow();
  const tara = await phone('9000000006', /Tara Sen.*5 A/);
  const chat = await tara.go('Chat');
  const submit = chat.getByRole('button', { name: 'Submit' });
  await chat.getByRole('group', { name: 'Days' }).getByRole('button').last().click();
  await submit.last().click();
  await expect(tara.page.getByText('Collect 5 more stars before submitting')).toBeVisible();

  const book = tara.module('WsWorkbook');
  await chat.getByRole('button', { name: 'Counting' }).click();
  for (let star = 1; star <= 5; star++) {
    const apples = await book.getByRole('img', { name: /^\d+$/ }).getAttribute('aria-label');
    await book.getByRole('button', { name: apples!, exact: true }).click();
    if (star < 5) await expect(book.getByRole('img', { name: apples!, exact: true })).toBeHidden();
  }
  await tara.module('WsCompletion').getByRole('button', { name: 'Done' }).click();
  await expect(chat.getByLabel('5 of 5 stars')).toBeVisible();
  await expect(tara.page.getByRole('navigation', { name: 'Modules' })).toBeVisible();

  await chat.getByRole('button', { name: 'Colorpad' }).click();
  const paper = (await book.locator('canvas').boundingBox())!;
  const { mouse } = tara.page;
  for (const row of [0.3, 0.4, 0.5, 0.6, 0.7]) {
    await mouse.move(paper.x + 40, paper.y + row * paper.height);
    await mouse.down();
    await mouse.move(paper.x + paper.width - 40, paper.y + row * paper.height, { steps: 5 });
    await mouse.up();
  }
  await book.getByRole('button', { name: 'Back' }).click();
  for (const left of [1, 0]) {
    await submit.first().click();
    await chat.getByRole('button', { name: 'Yes' }).click();
    await expect(submit).toHaveCount(left);
  }

  const asha = await phone('9000000001', 'Asha Rao');
  const office = await asha.go('Chat');
  await office.getByRole('button', { name: 'Worksheets of 5 A' }).click();
  await expect(office.getByText('1 out of 4')).toHaveCount(2);
  await office.getByRole('button', { name: 'Status' }).first().click();
  await expect(office.getByRole('img', { name: 'Colouring of Tara Sen' })).toBeVisible();
});

test('worksheets open from the account list for those whose institute has them', async ({ person }) => {
  const ravi = await person();
  await ravi.signIn('9000000002');
  await ravi.page.getByRole('button', { name: 'WorkSheet' }).click();
  await ravi
    .module('WorksheetMenu')
    .getByRole('button', { name: /Mathematics/ })
    .click();
  await ravi
    .module('WsSubject')
    .getByRole('button', { name: /Adding/ })
    .click();
  await ravi.module('WsWorkbook').getByRole('button', { name: 'Back' }).click();
  await ravi.module('WsSubject').getByRole('button', { name: 'Back' }).click();
  await ravi.module('WorksheetMenu').getByRole('button', { name: 'Back' }).click();
  await expect(ravi.page.getByRole('heading', { name: 'Users' })).toBeVisible();

  const meera = await person();
  await meera.signIn('9000000003');
  await meera.page.getByRole('button', { name: 'WorkSheet' }).click();
  await expect(meera.page.getByText('Feature Not Enabled. Contact Admin')).toBeVisible();
});
