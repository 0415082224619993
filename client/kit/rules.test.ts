import assert from 'node:assert/strict';
import { test } from 'node:test';

// The toast belongs to the shell's window.
Object.assign(globalThis, { window: { parent: {} } });
const { checkRule } = await import('./rules.ts');
const { convertMM, convertMMM, dateDiff, formatDateForJsp, isValidDate } = await import('./dates.ts');

const past = '01/01/2019';
const now = new Date();
const today = `${now.getDate()}/${now.getMonth() + 1}/${now.getFullYear()}`;

test('a rule gives the message of its first part that fails', () => {
  const cases: [rule: string, value: string, message?: string][] = [
    ['O_X_X_1_50', '', 'Can not be empty'],
    ['O_X_X_1_50', '   ', 'Can not be empty'],
    ['O_X_X_1_50', 'x'.repeat(51), 'Maximum allowed lentgh - 50'],
    ['O_X_X_1_50', 'x'.repeat(50)],
    ['M_X_X_10_10', '123456789', 'Minimum allowed length - 10'],
    ['M_X_X_10_10', '', 'Minimum allowed length - 10'],
    ['M_X_X_10_10', 'abcdefghij', 'Invalid contact number'],
    ['E_X_X_0_X', ''],
    ['E_X_X_0_X', '.a@b.co', 'Invalid email id'],
    ['E_X_X_0_X', 'a@b.c', 'Invalid email id'],
    ['E_X_X_0_X', 'a@b.co'],
    ['O_1._X_1_12', '12.5'],
    ['O_1._X_1_12', '12.345', 'Only numbers with up to two decimals allowed'],
    ['O_1._X_1_12', '-5', 'Only numbers with up to two decimals allowed'],
    ['O_A_X_1_80', 'two words'],
    ['O_A_X_1_80', 'two  words', 'Only alphabets allowed'],
    ['O_1_X_1_7', '1a', 'Only numbers allowed '],
    ['O_X_1aA_0_X', 'abcdefgh', 'Must contain One Digit, Lowercase-Letter and Uppercase-Letter'],
    ['O_X_@_0_X', 'a', 'Must contain One Special-Symbol'],
    ['A_X_X_1_X', '31/02/2019', 'Invalid date'],
    ['A_X_X_1_X', '2019-05-12', 'Only DD/MM/YYYY format allowed'],
    ['A_X_X_1_X', '12-May-2019'],
    ['H_X_X_1_X', today, 'Only past date allowed'],
    ['H_X_X_1_X', past],
    ['C_X_X_1_X', today],
    ['F_X_X_1_X', past, 'Only future date allowed'],
    ['B_X_X_0_X', 'ab+', 'Only a blood group such as AB+ allowed'],
    ['U_X_X_0_X', 'see ftp://x.y/z'],
    ['', 'anything'],
  ];
  for (const [rule, value, message] of cases) assert.equal(checkRule(value, rule), message, `${rule} "${value}"`);
});

test('dates change their form and are counted in days', () => {
  assert.deepEqual(['5/1/2019', '31/02/2019', '2019-01-05'].map(convertMMM), [
    '05-Jan-2019',
    '31/02/2019',
    '2019-01-05',
  ]);
  assert.deepEqual(['05-Jan-2019', '05-jan-2019', '05/01/2019'].map(convertMM), [
    '05/01/2019',
    '05-jan-2019',
    '05/01/2019',
  ]);
  assert.equal(dateDiff('01-Mar-2016', '01/01/2016'), 60);
  assert.equal(dateDiff('01/01/2016', '01/03/2016'), -60);
  assert.deepEqual(['29/02/2019', '29/02/2016', '05/05/0099'].map(isValidDate), [false, true, false]);
  assert.deepEqual(['2019-05-03 10:22:00', 'NA', null].map(formatDateForJsp), ['03-May-2019', '', '']);
});
