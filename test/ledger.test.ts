import { expect, people, test } from './fixture.ts';

test('the office books an earning, finds it in the ledger and cancels it', async ({ phone }) => {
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
  // The cheque stays chosen for the next booking, also when the app is closed before that is saved.
  await home.getByRole('button', { name: '5', exact: true }).click();
  await asha.page.reload();
  await asha.open(people.asha.account);
  await asha.go('Erp');
  await home.getByRole('group', { name: 'Add' }).getByRole('button', { name: 'Finance' }).click();
  await expect(home.getByLabel('Amount')).toHaveValue('5');
  await expect(home.getByRole('radio', { name: 'Cheque' })).toBeChecked();
  await back.click();

  // Today's ledger lists the booking under "Cheque". Cancelling it lowers the total.
  await home.getByRole('button', { name: /Earning/ }).click();
  const sums = home.getByRole('list', { name: 'Sums' });
  const total = Number((await sums.getByRole('button', { name: /Total/ }).innerText()).replace(/\D/g, ''));
  await home.getByRole('button', { name: /Cheque/ }).click();
  const books = home.getByRole('listitem').filter({ hasText: 'Books' });
  await expect(books).toContainText('750');
  await books.getByRole('button', { name: 'Cancel' }).click();
  await home.getByRole('button', { name: 'Yes' }).click();
  // A cancelled booking has no button "Cancel" any more.
  await expect(books.getByRole('button')).toHaveCount(0);
  await sums.getByRole('button', { name: /Cancelled/ }).click();
  await expect(home.getByText('Showing 1-1 of 1')).toBeVisible();
  await expect(sums).toContainText((total - 750).toLocaleString('en-US'));

  // Asha goes on to another day. Its ledger begins with "Total", although she had chosen "Cancelled" before.
  await home.getByRole('button', { name: 'Previous day' }).click();
  await expect(sums.getByRole('button', { name: /Total/ })).toHaveAttribute('aria-pressed', 'true');
  await back.click();

  // The demo's laboratory supplies were bought today. The second month in the list is the one before.
  await home.getByRole('tab', { name: 'More' }).click();
  await home.getByRole('tabpanel').getByRole('button', { name: 'Finance' }).click();
  await home.getByRole('button', { name: 'Monthly' }).click();
  await home.getByRole('tab', { name: 'Expense' }).click();
  await home.getByRole('combobox', { name: 'Month' }).selectOption({ index: 1 });
  const supplies = home.getByRole('listitem').filter({ hasText: 'Laboratory supplies' });
  await expect(supplies).toHaveCount(0);
  await home.getByRole('button', { name: 'Next month' }).click();
  await expect(supplies).toBeVisible();
});
