import assert from 'node:assert/strict';
import { test } from 'node:test';
import { digits, mail, mobile, money, past, personName, type Rule, text, webPage } from '../../contract/rules.ts';

// `rules.ts` imports the kit's messages, which look for the shell in the window around the page.
Object.assign(globalThis, { window: { parent: {} } });
const { checkRule } = await import('./rules.ts');
const { schoolDay } = await import('./dates.ts');

const pastDay = '01/01/2019';
const today = schoolDay().split('-').reverse().join('/');

type Case = [rule: Rule | undefined, value: string, message?: string];
/** Several values with the same result: the message, or none if the rule allows them. */
const casesOf = (rule: Rule, values: string[], message?: string) => values.map((value): Case => [rule, value, message]);

test('a value that breaks a rule gets the message for the first thing that is wrong with it', () => {
  // `text(1, 50)` allows a text of 1 to 50 characters. Some messages are misspelt, and stay as people know them.
  const cases: Case[] = [
    [text(1, 50), '', 'Can not be empty'],
    [text(1, 50), '   ', 'Can not be empty'],
    [text(1, 50), 'x'.repeat(51), 'Maximum allowed lentgh - 50'],
    [text(1, 50), 'x'.repeat(50)],
    [mobile(10, 10), '123456789', 'Minimum allowed length - 10'],
    [mobile(10, 10), '', 'Minimum allowed length - 10'],
    [mobile(10, 10), 'abcdefghij', 'Invalid contact number'],
    [mail(), ''],
    [mail(), '.a@b.co', 'Invalid email id'],
    // No top-level domain has a single letter.
    [mail(), 'a@b.c', 'Invalid email id'],
    ...casesOf(mail(), ['a@b.co', 'office@hill.school', 'a+b@gmail.com']),
    [money(1, 12), '12.5'],
    [money(1, 12), '12.345', 'Only numbers with up to two decimals allowed'],
    [money(1, 12), '-5', 'Only numbers with up to two decimals allowed'],
    ...casesOf(personName(1, 80), ['two words', 'S. Karthik', "Leela D'Souza", 'Anna-Marie Paul', 'रवि सेन']),
    [personName(1, 80), '5 A', 'Only alphabets allowed'],
    // Here two blanks stand between the words.
    [personName(1, 80), 'two  words', 'Only alphabets allowed'],
    [digits(1, 7), '1a', 'Only numbers allowed '],
    [{ ...text(), mustContain: '1aA' }, 'abcdefgh', 'Must contain One Digit, Lowercase-Letter and Uppercase-Letter'],
    [{ ...text(), mustContain: '@' }, 'a', 'Must contain One Special-Symbol'],
    [{ format: 'day', minLength: 1 }, '31/02/2019', 'Invalid date'],
    [{ format: 'day', minLength: 1 }, '2019-05-12', 'Only DD/MM/YYYY format allowed'],
    // People may also type a date as the app shows it.
    [{ format: 'day', minLength: 1 }, '12-May-2019'],
    [past, today, 'Only past date allowed'],
    [past, pastDay],
    [{ format: 'notPast', minLength: 1 }, today],
    [{ format: 'future', minLength: 1 }, pastDay, 'Only future date allowed'],
    [{ format: 'bloodGroup', minLength: 0 }, 'ab+', 'Only a blood group such as AB+ allowed'],
    ...casesOf(webPage(), ['hill.school/maps?q=1', 'https://maps.example.org/x', '']),
    ...casesOf(
      webPage(),
      ['@greenfield', 'Hill School https://maps.example.org/x', 'office@hill.school', 'ftp://x.y/z'],
      'Invalid URL',
    ),
    [undefined, 'anything'],
  ];
  for (const [rule, value, message] of cases)
    assert.equal(checkRule(value, rule), message, `${JSON.stringify(rule)} "${value}"`);
});
