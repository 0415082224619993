import assert from 'node:assert/strict';
import { before, test } from 'node:test';
import { activityCodes, commonCodes } from '../../contract/codes.ts';
import { payMode } from '../../contract/payment-modes.ts';
import { everyDay, ledgerService } from '../../contract/services/ledger.ts';
import { today } from '../domain/clock.ts';
import { balanceOf } from '../domain/fees.ts';
import { readOutbox } from '../domain/outbox.ts';
import { store } from '../store/store.ts';
import { actAs, demoPhones, openDemo, refused } from '../testing.ts';

before(openDemo);

test('a booking with an invalid way of paying, amount, day or type is refused', async () => {
  const ledger = actAs(demoPhones.asha).service(ledgerService);
  const booking = { mode: payMode.cash, day: today(), amount: '10.50', note: 'Books', type: 'earning' };
  for (const wrong of [
    // Every object has a property "constructor", so the table of ways of paying seems to have it too.
    { mode: 'constructor' },
    // JavaScript reads "1e3" as 1000.
    { amount: '1e3' },
    { amount: '0' },
    { day: '2026-02-30' },
    // A year that was typed as 26.
    { day: '0026-12-25' },
    { type: 'X' },
  ])
    await assert.rejects(
      ledger.addBooking({ ...booking, ...wrong }),
      refused(commonCodes.notValid),
      JSON.stringify(wrong),
    );
  await ledger.addBooking(booking);
});

test('a one-time password deletes the bookings of the chosen days, and works only once', async () => {
  const asha = actAs(demoPhones.asha);
  const ledger = asha.service(ledgerService);
  const branch = Number(asha.account.branch);
  const daysWithBookings = () =>
    store.all<{ day: string }>('select distinct day from ledger where branch = ?', branch).map(({ day }) => day);
  const onlyToday = { from: today(), to: today() };
  const meera = Number(actAs(demoPhones.meera).account.id);
  const balanceBefore = balanceOf(meera);
  await ledger.sendDeletionCode();
  const code = /\d{6}/.exec(readOutbox()[0]!.text)![0];
  const wrongCode = code === '000000' ? '111111' : '000000';
  await assert.rejects(ledger.deleteBookings({ ...onlyToday, code: wrongCode }), refused(activityCodes.wrongOtp));
  await assert.rejects(
    ledger.deleteBookings({ from: '2026-02-01', to: '2026-01-01', code }),
    refused(activityCodes.endsTooSoon),
  );
  assert.ok(daysWithBookings().includes(today()));
  await ledger.deleteBookings({ ...onlyToday, code });
  assert.ok(!daysWithBookings().includes(today()));
  // Bookings of other days stay, and so does what students owe.
  assert.ok(daysWithBookings().length);
  assert.equal(balanceOf(meera), balanceBefore);
  // The password has been used.
  await assert.rejects(ledger.deleteBookings({ from: everyDay, to: everyDay, code }), refused(activityCodes.wrongOtp));

  // After five wrong tries the password is used up, and a new one is only sent half a minute later.
  await ledger.sendDeletionCode();
  for (let tries = 0; tries < 5; tries++)
    await assert.rejects(ledger.deleteBookings({ ...onlyToday, code: `${tries}` }), refused(activityCodes.wrongOtp));
  await assert.rejects(ledger.sendDeletionCode(), refused(commonCodes.withReason));
});
