/** Stories of paying fees: at the office's counter, and online by the students themselves. */
import { roles } from '../contract/records.ts';
import { counterService } from '../contract/services/fees.ts';
import { profileService } from '../contract/services/people.ts';
import { callsOf, dayFrom, expect, people, test } from './fixture.ts';

test('the counter takes money for chosen fees, and the receipt, the dues and the ledger agree', async ({ phone }) => {
  const asha = await phone(people.asha);
  const home = await asha.go('Erp');
  const press = (name: string | RegExp) => home.getByRole('button', { name }).click();

  await home.getByRole('group', { name: 'Add' }).getByRole('button', { name: 'Fee' }).click();
  await press(/8 - A/);
  await press(/Dev Roy/);
  // Dev owes three monthly fees of 2,500 each: "Fee 1", "Fee 2" and "Fee 3".
  await expect(home.getByText('Fee : 7,500')).toBeVisible();
  await press('Add Transaction');
  await home.getByLabel('Component').selectOption('Late Fee');
  await home.getByLabel('Amount').fill('250');
  await home.getByRole('radio', { name: 'Debit' }).click();
  await home.getByLabel('Remark').fill('Two weeks');
  await press('Save');
  await expect(home.getByText('Fee : 7,750')).toBeVisible();

  await press('Receive Fee');
  await expect(home.getByLabel('Paid Amount')).toHaveValue('7750');
  // Only the first monthly fee and the late fee are paid now.
  for (const laterFee of [/^Fee 2/, /^Fee 3/]) await home.getByRole('checkbox', { name: laterFee }).uncheck();
  await expect(home.getByLabel('Paid Amount')).toHaveValue('2750');
  await home.getByLabel('Paid Amount').fill('2749');
  await press('Save');
  const tooLittle = home.getByText('Paid Amount cannot be less than 2750');
  await expect(tooLittle).toBeVisible();
  // A typed amount is the money that was received, so it stays when fewer fees are chosen.
  await home.getByRole('checkbox', { name: /^Late Fee/ }).uncheck();
  await expect(tooLittle).toBeHidden();
  await expect(home.getByLabel('Paid Amount')).toHaveValue('2749');
  await home.getByRole('checkbox', { name: /^Late Fee/ }).check();
  await home.getByLabel('Paid Amount').fill('3000');
  await home.getByLabel('Payment Mode').selectOption('Cheque');
  await home.getByLabel('Cheque No.').fill('445566');
  await press('Save');
  await expect(home.getByText('Please select Bank Name')).toBeVisible();
  // The details are emptied when another way of paying is chosen.
  await home.getByLabel('Bank Name').selectOption('City Bank');
  await home.getByLabel('Payment Mode').selectOption('Draft');
  await expect(home.getByLabel('Bank Name')).toHaveValue('');
  await home.getByLabel('Payment Mode').selectOption('Cheque');
  await expect(home.getByLabel('Cheque No.')).toHaveValue('');
  await home.getByLabel('Payment Mode').selectOption('Cash');
  await press('Save');
  await expect(asha.page.getByText('Created Successfully')).toBeVisible();
  await expect(home.getByText('Fee : 4,750')).toBeVisible();

  // Dev has paid 250 too much, which counts for the next receipt.
  await press('Fee Summary');
  const receipt = home.getByRole('list', { name: 'Receipts' }).getByRole('listitem').filter({ hasText: 'Paid 3,000' });
  await receipt.getByRole('button', { name: /Paid 3,000/ }).click();
  await expect(receipt).toContainText('Prev Bal (0) + Unbilled Amt (2,750) = 2,750');
  await expect(receipt).toContainText('Balance (-250)');
  // Back to the home: from the receipts, the student, the list of students and the list of sections.
  for (let screens = 0; screens < 4; screens++) await press('Back');
  await press(/Earning/);
  const booked = home.getByRole('listitem').filter({ hasText: 'Fee Dev Roy' });
  await expect(booked).toContainText('3,000');
  // This earning can only be cancelled with its receipt, so its row has no button.
  await expect(booked.getByRole('button')).toHaveCount(0);
  await press('Back');
  await press(/Dues/);
  const dues = home.getByRole('listitem').filter({ hasText: 'Dev Roy' });
  await expect(dues).toContainText('4,750');

  // A tap on Dev Roy opens the counter. Meanwhile a colleague deletes one of the fees.
  await press(/^Dev Roy/);
  await expect(home.getByLabel('Paid Amount')).toHaveValue('4750');
  const counter = asha.service(counterService);
  // Dev is found twice, because he also has an account as a member of the staff.
  const { people: accounts } = await asha.service(profileService).search({ text: 'Dev Roy', session: '' });
  const student = accounts.find(({ role }) => role === roles.student)!.key;
  const thirdFee = (await counter.openFees({ student, classId: '' })).lines.find(({ name }) => name === 'Fee 3')!;
  // The server needs only the charge and the student.
  await counter.deleteCharge({ charge: thirdFee.id, student, amount: '', type: '', name: '' });
  await press('Save');
  await expect(asha.page.getByText('The fees have changed meanwhile.')).toBeVisible();
  await expect(home.getByRole('checkbox', { name: /^Fee 3/ })).toHaveCount(0);
  // "Fee 2", less the 250 that Dev has paid too much.
  await expect(home.getByLabel('Paid Amount')).toHaveValue('2250');
  // Another fee is charged while the office looks at another app. The amount that was typed before stays.
  await home.getByLabel('Paid Amount').fill('3000');
  const [kind] = (await counter.feeKinds()).kinds;
  await counter.addCharge({
    student,
    names: [],
    kinds: [kind!.key],
    days: [dayFrom()],
    amounts: ['100'],
    types: ['debit'],
    notes: [''],
    classId: '',
    billed: false,
    draft: true,
    none: [],
  });
  await asha.page.evaluate(() => document.dispatchEvent(new Event('visibilitychange')));
  await expect(home.getByText('2,350').first()).toBeVisible();
  await expect(home.getByLabel('Paid Amount')).toHaveValue('3000');
  // The receipt is saved, but the reply is lost. The counter and the list of dues then show that nothing is open.
  await asha.loseReply(callsOf(counterService, 'addReceipt'));
  await press('Save');
  await expect(asha.page.getByText('These fees are paid now. Please check the receipt.')).toBeVisible();
  await expect(home.getByText('There are no fees to receive.')).toBeVisible();
  // A transaction that is added from the counter begins as a debit.
  await press('Add Transaction');
  await expect(home.getByRole('radio', { name: 'Debit' })).toBeChecked();
  await press('Back');
  await expect(home.getByText('There are no fees to receive.')).toBeVisible();
  await press('Back');
  await expect(home.getByRole('heading', { name: 'Dues' })).toBeVisible();
  await expect(dues).toHaveCount(0);
});

test('a student pays online once, after a closed window, a failure and a payment in a second window', async ({
  phone,
}) => {
  const meera = await phone(people.meera);
  const home = await meera.go('Erp');
  /** Brings the app to the front again: a browser hardly draws a page that lies behind the bank's. */
  const showApp = () => meera.page.bringToFront();
  const openPaymentPage = async () => {
    await showApp();
    await home.getByRole('button', { name: 'Pay Now' }).click();
    const [bank] = await Promise.all([
      meera.page.context().waitForEvent('page'),
      home.getByRole('dialog', { name: 'Payment' }).getByRole('link', { name: 'Pay' }).click(),
    ]);
    // The fee of 2,500 and a charge of 50 for paying online.
    await expect(bank.getByRole('heading', { name: 'Rs. 2550' })).toBeVisible();
    return bank;
  };

  await home.getByRole('button', { name: 'Fee : 2,500' }).click();
  await expect(home.getByRole('row')).toHaveText([/Component Name/, /Fee 3.*2,500\s*Debit/]);
  // While something is owed, the button is filled with the accent colour, on which letters are white.
  await expect(home.getByRole('button', { name: 'Pay Now' })).toHaveCSS('color', 'rgb(255, 255, 255)');
  await home.getByRole('button', { name: 'Pay Now' }).click();
  await expect(home.getByRole('dialog', { name: 'Payment' })).toContainText(
    /Amount.*2,500.*Charge.*50.*Total.*2,550.*Meera Das, 7 B/,
  );
  await home.getByRole('button', { name: 'Cancel' }).click();
  await expect(home.getByRole('dialog')).toHaveCount(0);

  await (await openPaymentPage()).close();
  // A payment that failed books nothing.
  const secondPage = await openPaymentPage();
  await secondPage.getByRole('button', { name: 'Failure' }).click();
  await expect(secondPage.getByText('Nothing was paid.')).toBeVisible();
  // The fee is paid in the third window, so the fourth can't pay it again.
  const thirdPage = await openPaymentPage();
  const fourthPage = await openPaymentPage();
  // With another amount in its address the payment page finds no payment.
  const changedPage = await meera.page.context().newPage();
  await changedPage.goto(thirdPage.url().replaceAll('2550', '1'));
  await expect(changedPage.getByText('Payment not found')).toBeVisible();

  await showApp();
  await home.getByRole('button', { name: 'Pay Now' }).click();
  await expect(home.getByRole('dialog', { name: 'Payment' })).toBeVisible();
  await thirdPage.getByRole('button', { name: 'Success' }).click();
  await expect(thirdPage.getByText('Payment successful')).toBeVisible();
  // Reloading the page reports "Success" again. The money is booked only once.
  await thirdPage.reload();
  await fourthPage.getByRole('button', { name: 'Success' }).click();
  await expect(fourthPage.getByText('Nothing was paid.')).toBeVisible();
  // The dialog from before the payment is still open. A tap on its button now only says that the fee has changed.
  await showApp();
  const pageCount = meera.page.context().pages().length;
  await home.getByRole('link', { name: 'Pay' }).click();
  await expect(meera.page.getByText('The fee has changed since this payment was started.')).toBeVisible();
  expect(meera.page.context().pages()).toHaveLength(pageCount);
  await home.getByRole('button', { name: 'Cancel' }).click();
  await expect(home.getByRole('dialog')).toHaveCount(0);

  // The home shows the new balance without being refreshed.
  await expect(home.getByText('Fee : 0')).toBeVisible();
  await expect(home.getByText('No unbilled transactions')).toBeVisible();
  await home.getByRole('button', { name: 'Pay Now' }).click();
  await expect(meera.page.getByText('You have no outstanding fees')).toBeVisible();
  await home.getByRole('button', { name: 'Fee Summary' }).click();
  // Two fees were paid before this story.
  await expect(home.getByRole('list', { name: 'Receipts' }).getByRole('listitem')).toHaveCount(3);
  await home.getByRole('button', { name: 'Back' }).click();

  // A trip is paid by wallet, and doesn't change the balance. The middle button of a mouse opens the payment page too, and
  // closes the dialog as a tap does.
  const trip = home.getByText('Planetarium Trip');
  await home.getByRole('button', { name: 'Rs. 450' }).click();
  const [wallet] = await Promise.all([
    meera.page.context().waitForEvent('page'),
    home.getByRole('link', { name: 'Pay' }).click({ button: 'middle' }),
  ]);
  await expect(wallet.getByText('Planetarium Trip')).toBeVisible();
  // The student waits for the payment at the receipts, which list it as soon as the bank has reported it.
  await showApp();
  await home.getByRole('button', { name: 'Fee Summary' }).click();
  const receipts = home.getByRole('list', { name: 'Receipts' }).getByRole('listitem');
  await expect(receipts).toHaveCount(3);
  await wallet.getByRole('button', { name: 'Success' }).click();
  await showApp();
  await expect(receipts).toHaveCount(4);
  await home.getByRole('button', { name: 'Back' }).click();
  await expect(trip).toHaveCount(0);
  await expect(home.getByText('Fee : 0')).toBeVisible();
});
