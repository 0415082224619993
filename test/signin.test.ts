/** Stories of people who sign in on a phone: with a code, with a PIN, and for the first time. */
import { appLoginService } from '../contract/services/login.ts';
import { callsOf, expect, people, test } from './fixture.ts';

test('a person installs the app, signs in with a code and comes back with a PIN', async ({ person, server }) => {
  const meera = await person();
  const { page } = meera;
  await meera.install();

  // No mobile number begins with 0.
  await page.keyboard.type('0123456789');
  await page.getByRole('button', { name: 'Continue' }).click();
  await expect(page.getByText('Incorrect Mobile Number')).toBeVisible();
  await page.getByLabel('Mobile Number').fill('9000000099');
  await page.keyboard.press('Enter');
  await expect(page.getByText('This number is not registered')).toBeVisible();

  await page.getByLabel('Mobile Number').fill(people.meera.number);
  await page.keyboard.press('Enter');
  // Meera can get the code on her phone or by mail. She chooses the phone, then goes back and chooses the mail.
  await page.getByRole('button', { name: people.meera.number }).click();
  await page.getByText('Enter OTP').waitFor();
  await page.getByRole('button', { name: 'Back', exact: true }).click();
  await page.getByRole('button', { name: 'Back', exact: true }).click();
  await expect(page.getByLabel('Mobile Number')).toBeFocused();
  await page.keyboard.press('Enter');
  // A second tap sends no second code.
  const otpRequests: string[] = [];
  page.on('request', request => {
    if (request.url().includes('sendOtp')) otpRequests.push(request.url());
  });
  await page.getByRole('button', { name: '@example.org' }).dblclick();
  await expect(page.getByRole('button', { name: /Resend OTP in \d+ seconds/ })).toBeDisabled();
  const code = await server.otp('meera.das@example.org');
  const wrongCode = code === '0000' ? '1111' : '0000';
  await page.keyboard.type(wrongCode);
  await page.getByRole('button', { name: 'Continue' }).click();
  await expect(page.getByText('Incorrect OTP')).toBeVisible();
  expect(otpRequests).toHaveLength(1);
  // After a refused code the next digit starts a new one, so nobody has to erase the old code.
  await page.keyboard.type(code);
  await page.keyboard.press('Enter');
  await expect(page.getByText('Create New Pin')).toBeVisible();
  // Only people who have a PIN already can skip this page.
  await expect(page.getByRole('button', { name: 'Skip' })).toBeHidden();
  for (const digit of '4321') await page.getByRole('button', { name: digit, exact: true }).click();
  await page.getByRole('button', { name: 'Continue' }).click();
  await expect(page.getByRole('button', { name: 'Meera Das' })).toContainText('Main (Greenfield school) (7 B)');
  // Her brother in class 10 has the same number.
  await expect(page.getByRole('button', { name: 'Kiran Das' })).toContainText('(10)');

  await page.getByRole('button', { name: 'Log Out' }).click();
  await page.getByText('Enter Your Mobile Number').waitFor();
  await page.getByLabel('Mobile Number').fill(people.meera.number);
  await page.keyboard.press('Enter');
  await page.getByText('Enter PIN').waitFor();
  await page.keyboard.type('0000');
  await page.keyboard.press('Enter');
  await expect(page.getByText('Incorrect PIN')).toBeVisible();
  for (const digit of '4321') await page.getByRole('button', { name: digit, exact: true }).click();
  await page.getByRole('button', { name: 'Continue' }).click();
  await expect(page.getByRole('button', { name: 'Kiran Das' })).toBeVisible();
});

test('a person who signs in for the first time enters names, and the account shows them', async ({
  person,
  server,
}) => {
  // A student of 6 A whose name nobody has entered yet.
  const number = '9000000004';
  const fresh = await person();
  const { page } = fresh;
  await fresh.install();
  await page.keyboard.type(number);
  await page.keyboard.press('Enter');
  await page.getByText('Enter OTP').waitFor();
  await page.keyboard.type(await server.otp(number));
  await page.keyboard.press('Enter');
  await page.getByPlaceholder('First Name').waitFor();

  // The person leaves before choosing a PIN. The device knows the number now, so it asks for the missing PIN.
  await page.reload();
  await page.keyboard.type(number);
  await page.keyboard.press('Enter');
  await page.getByText('Enter PIN').waitFor();
  await page.keyboard.type('1234');
  await page.keyboard.press('Enter');
  await expect(page.getByText('Please create your PIN first.')).toBeVisible();
  await page.getByText('Enter OTP').waitFor();
  await page.keyboard.type(await server.otp(number));
  await page.keyboard.press('Enter');
  await page.getByPlaceholder('First Name').fill('Anu');
  // A name can't contain a digit.
  await page.getByPlaceholder('Last Name').fill('Rao 2');
  await page.getByLabel('PIN').fill('1234');
  await page.keyboard.press('Enter');
  await expect(page.getByText('Invalid Name')).toBeVisible();
  // The server saves a name with a typing mistake, but its reply is lost. The person can still correct the name.
  await page.getByPlaceholder('Last Name').fill('Roa');
  await fresh.loseReply(callsOf(appLoginService, 'register'));
  await page.getByRole('button', { name: 'Continue' }).click();
  await expect(page.getByText('The answer did not arrive')).toBeVisible();
  await page.getByPlaceholder('Last Name').fill('Rao');
  await page.getByRole('button', { name: 'Continue' }).click();
  await expect(page.getByRole('button', { name: 'Anu Rao' })).toContainText('(6 A)');
});
