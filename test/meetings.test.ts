import { expect, test } from './fixture.ts';

test('the office chooses the areas by which pupils are rated', async ({ phone }) => {
  const asha = await phone('9000000001', 'Asha Rao');
  const home = await asha.go('Erp');
  await home.getByRole('tab', { name: 'More' }).click();
  const open = async () => {
    await home.getByRole('button', { name: 'PTM', exact: true }).click();
    await home.getByRole('button', { name: 'Area', exact: true }).click();
  };
  const area = (name: string) => home.getByRole('checkbox', { name });
  await open();
  await area('Homework').click();
  await home.getByRole('button', { name: 'Save' }).click();
  await expect(home.getByText('4 areas must be selected')).toBeVisible();
  await area('Reading').click();
  await home.getByRole('button', { name: 'Save' }).click();
  await expect(asha.page.getByText('Updated Successfully')).toBeVisible();
  await home.getByRole('button', { name: 'Back', exact: true }).click();
  await open();
  await expect(area('Reading')).toBeChecked();
  await expect(area('Homework')).not.toBeChecked();
});
