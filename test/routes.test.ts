import { expect, people, test } from './fixture.ts';

test('an unsent message for one bus does not appear at another, and is sent to the travellers it names', async ({
  phone,
}) => {
  const mohan = await phone(people.mohan);
  async function openRoutes() {
    const home = await mohan.go('Erp');
    await home.getByRole('tab', { name: 'More' }).click();
    await home.getByRole('button', { name: 'Vehicle Tracking' }).click();
    return home;
  }
  const home = await openRoutes();
  const back = () => home.getByRole('button', { name: 'Back', exact: true }).click();
  await home.getByRole('button', { name: 'Add Route' }).click();
  for (const [label, value] of [
    ['Route Name', 'Hill Road'],
    ['Bus no.', '4'],
    ['Bus Reg. no.', 'MH 12 AB 4567'],
    ['Bus Ph. Number', '9000000905'],
    ['Driver Name', 'Anil More'],
    ['Driver Number', '9000000906'],
  ] as const)
    await home.getByLabel(label).fill(value);
  await home.getByRole('button', { name: 'Save' }).click();
  await expect(mohan.page.getByText('Saved Successfully')).toBeVisible();
  await back();

  await home.getByRole('button', { name: 'Options, Hill Road' }).click();
  await home.getByRole('button', { name: 'Add Student' }).click();
  await home.getByRole('list', { name: 'Classes' }).getByRole('button', { name: '7 - B' }).click();
  await home.getByRole('checkbox', { name: 'Bus, Meera Das' }).click();
  await home.getByRole('button', { name: 'Save' }).click();
  // Back from the students to the classes, and from there to the routes.
  await back();
  await back();

  const openMessage = async (route: RegExp) => {
    await home.getByRole('list', { name: 'Routes' }).getByRole('button', { name: route }).click();
    await home.getByRole('button', { name: 'Send SMS' }).click();
  };
  const message = home.getByLabel('Message');
  await openMessage(/^Route 3/);
  await message.fill('Route 3 is late.');
  // After a reload, only the draft on the phone still has the message.
  await mohan.page.reload();
  await mohan.open('Mohan Lal');
  await openRoutes();
  await openMessage(/^Hill Road/);
  await expect(home.getByText('To Meera Das', { exact: true })).toBeVisible();
  await expect(message).toHaveValue('');
  // Back from the message to the travellers, and from there to the routes.
  await back();
  await back();
  await openMessage(/^Route 3/);
  // Route 3 has more travellers than fit into this line.
  await expect(home.getByText(/^To .* others$/)).toBeVisible();
  await expect(message).toHaveValue('Route 3 is late.');
  await home.getByRole('button', { name: 'Send', exact: true }).click();
  await expect(mohan.page.getByText('Sent Successfully')).toBeVisible();
  await expect(message).toHaveValue('');
});
