import { dayFrom, expect, people, test } from './fixture.ts';

test('the office books what came in, finds and cancels it, and follows up who asks about a place', async ({
  phone,
  server,
}) => {
  const asha = await phone(people.asha);
  const home = await asha.go('Erp');
  const back = home.getByRole('button', { name: 'Back' });

  await home.getByRole('group', { name: 'Add' }).getByRole('button', { name: 'Finance' }).click();
  for (const key of ['7', '5', '0', '0']) await home.getByRole('button', { name: key, exact: true }).click();
  await home.getByRole('button', { name: 'Remove last' }).click();
  await expect(home.getByLabel('Amount')).toHaveValue('750');
  await home.getByRole('button', { name: 'Books' }).click();
  await home.getByRole('radio', { name: 'Cheque' }).click();
  await home.getByRole('button', { name: 'Save' }).click();
  await expect(asha.page.getByText('Added Successfully')).toBeVisible();
  await expect(home.getByLabel('Amount')).toHaveValue('');
  await back.click();

  // Today's ledger has it under its way of paying; the figure of the home agrees with the sum.
  await home.getByRole('button', { name: /Earning/ }).click();
  const sums = home.getByRole('list', { name: 'Sums' });
  const total = Number((await sums.getByRole('button', { name: /Total/ }).innerText()).replace(/\D/g, ''));
  await home.getByRole('button', { name: /Cheque/ }).click();
  const books = home.getByRole('listitem').filter({ hasText: 'Books' });
  await expect(books).toContainText('750');
  await books.getByRole('button', { name: 'Cancel' }).click();
  await home.getByRole('button', { name: 'Yes' }).click();
  await expect(books.getByRole('button')).toHaveCount(0);
  await sums.getByRole('button', { name: /Cancelled/ }).click();
  await expect(home.getByText('Showing 1-1 of 1')).toBeVisible();
  await expect(sums).toContainText((total - 750).toLocaleString('en-US'));

  // Yesterday and the day before it, then a month.
  await home.getByRole('button', { name: 'Previous day' }).click();
  await expect(sums.getByRole('button', { name: /Total/ })).toHaveAttribute('aria-pressed', 'true');
  await back.click();
  await home.getByRole('tab', { name: 'More' }).click();
  await home.getByRole('tabpanel').getByRole('button', { name: 'Finance' }).click();
  await home.getByRole('button', { name: 'Monthly' }).click();
  await home.getByRole('tab', { name: 'Expense' }).click();
  await home.getByRole('combobox', { name: 'Month' }).selectOption({ index: 1 });
  const supplies = home.getByRole('listitem').filter({ hasText: 'Laboratory supplies' });
  await expect(supplies).toHaveCount(0);
  await home.getByRole('button', { name: 'Next month' }).click();
  await expect(supplies).toBeVisible();
  await back.click();

  // Somebody calls. The number on the home, the list and the track of SMS know it at once.
  const figures = home.getByRole('list', { name: 'Figures' });
  await home.getByRole('group', { name: 'Add' }).getByRole('button', { name: 'Enquiry' }).click();
  await home.getByRole('list', { name: 'Classes' }).getByRole('button', { name: '6' }).click();
  await home.getByLabel('Name').fill('Rita Bose');
  await home.getByLabel('Number', { exact: true }).fill('5550100123');
  await home.getByRole('radio', { name: 'High' }).click();
  await home.getByLabel('Remind on').fill(dayFrom());
  await home.getByRole('button', { name: 'Save' }).click();
  await expect(asha.page.getByText('Enquiry Created Successfully')).toBeVisible();
  await back.click();
  await back.click();
  await expect(figures).toContainText(/6\s*Enquiry/);
  await figures.getByRole('button', { name: /Enquiry/ }).click();
  await home.getByRole('list', { name: 'Classes' }).getByRole('button', { name: /^6/ }).click();
  const rita = home.getByRole('listitem').filter({ hasText: 'Rita Bose' });
  await expect(rita).toContainText('Today');
  await rita.getByRole('button').click();
  await home.getByLabel('Remind on').fill('2020-01-01');
  await home.getByRole('button', { name: 'Save' }).click();
  await home.getByLabel('Add Remark').fill('Visits on Monday');
  await home.getByRole('button', { name: 'Send remark' }).click();
  await expect(home.getByRole('list', { name: 'Remarks' })).toContainText('Now Visits on Monday');
  const sms = home.getByRole('button', { name: 'Send SMS' });
  await sms.click();
  await home.getByLabel('Message').fill('Dear Rita,');
  for (const _ of [1, 2]) await back.click();
  // What was begun for one of them is not for all.
  await sms.click();
  await expect(home.getByText(/^To .*Rita Bose/)).toBeVisible();
  await expect(home.getByLabel('Message')).toHaveValue('');
  await back.click();
  await rita.getByRole('button').click();
  // The list has such a button too.
  await home.getByLabel('Add Remark').waitFor();
  await home.getByLabel('Number', { exact: true }).fill('5550100124');
  await home.getByRole('button', { name: 'Save' }).click();
  await expect(asha.page.getByText('Updated Successfully')).toBeVisible();
  await sms.click();
  await expect(home.getByText('To Rita Bose', { exact: true })).toBeVisible();
  await expect(home.getByLabel('Message')).toHaveValue('Dear Rita,');
  await home.getByLabel('Message').fill('We look forward to your visit.');
  await home.getByRole('button', { name: 'Send', exact: true }).click();
  await expect(asha.page.getByText('SMS Sent Successfully')).toBeVisible();
  const outbox = await (await asha.page.request.get(`${server.url}/outbox.json`)).json();
  expect(outbox[0]).toMatchObject({ to: '5550100124', text: 'We look forward to your visit.' });
  await back.click();
  // The last remark was written and not sent.
  await home.getByLabel('Add Remark').fill('Has found a place');
  const close = home.getByRole('button', { name: 'Close' });
  await close.click();
  await home.getByRole('button', { name: 'Yes' }).click();
  await expect(home.getByRole('dialog')).toContainText('Leave without saving ?');
  await home.getByRole('button', { name: 'No' }).click();
  await home.getByRole('button', { name: 'Send remark' }).click();
  await expect(home.getByRole('list', { name: 'Remarks' })).toContainText('Has found a place');
  await close.click();
  await home.getByRole('button', { name: 'Yes' }).click();
  await expect(rita).toHaveCount(0);
  await home.getByRole('tab', { name: 'Closed' }).click();
  await expect(rita).toContainText('ago');
  // What is closed can be read and no more.
  await rita.getByRole('button').click();
  await expect(home.getByLabel('Name')).toHaveValue('Rita Bose');
  await expect(home.getByLabel('Name')).not.toBeEditable();
  await expect(home.getByLabel('Remind on')).not.toBeEditable();
  await back.click();
  // The way here counts one less.
  await back.click();
  await expect(home.getByRole('button', { name: /^All/ })).toContainText('5 open');
});
