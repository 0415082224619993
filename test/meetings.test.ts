import type { Locator } from '@playwright/test';
import { cycleKind, meetingService } from '../contract/services/meetings.ts';
import { ratingService } from '../contract/services/ratings.ts';
import { callsOf, clickOnTop, expect, type Person, people, test } from './fixture.ts';

test('the office chooses the areas by which pupils are rated', async ({ phone }) => {
  const asha = await phone(people.asha);
  const home = await asha.go('Erp');
  await home.getByRole('tab', { name: 'More' }).click();
  const openAreas = async () => {
    await home.getByRole('button', { name: 'PTM', exact: true }).click();
    await home.getByRole('button', { name: 'Area', exact: true }).click();
  };
  const area = (name: string) => home.getByRole('checkbox', { name });
  await openAreas();
  // The list begins with the area "Attention". The word "false" once stood above it.
  await expect(home.getByRole('group', { name: 'Choose 4' })).toHaveText(/^\s*Attention/);
  // "Homework" is one of the four chosen areas. Without it there are only three.
  await area('Homework').click();
  await home.getByRole('button', { name: 'Save' }).click();
  await expect(home.getByText('4 areas must be selected')).toBeVisible();
  await area('Reading').click();
  await home.getByRole('button', { name: 'Save' }).click();
  // The reports of all branches lose the ratings in this area.
  await expect(home.getByText('Leave out: Homework')).toBeVisible();
  await home.getByRole('button', { name: 'Yes' }).click();
  await expect(asha.page.getByText('Updated Successfully')).toBeVisible();
  await home.getByRole('button', { name: 'Back', exact: true }).click();
  await openAreas();
  await expect(area('Reading')).toBeChecked();
  await expect(area('Homework')).not.toBeChecked();
});

test('the last choice counts for ratings and cycles, also when the reply to an earlier one was lost', async ({
  phone,
}) => {
  const ravi = await phone(people.ravi);
  const chat = await ravi.go('Chat');
  const press = (name: string) => clickOnTop(chat, name);
  const openRatings = async () => {
    await press('Options, 7 B');
    await press('PTM');
    await chat.getByLabel('Subject').selectOption('English');
  };
  const nina = chat.getByRole('row', { name: /Nina Paul/ });
  const pad = chat.getByRole('group', { name: 'Keypad for Nina Paul' });
  async function pressOnPad(key: Locator) {
    await nina.getByRole('button', { name: /Nina Paul/ }).click();
    await key.click();
    await pad.getByRole('button', { name: 'Close' }).click();
  }
  const rateAttention = (rating: string) =>
    pressOnPad(pad.getByRole('group', { name: 'Attention' }).getByRole('button', { name: rating }));
  const save = () => press('Save');
  await openRatings();
  await rateAttention('3');
  await ravi.saveAndLoseReply(callsOf(ratingService, 'addRatings'), save);
  // The server has the lost rating, which must not look like one that a colleague has given meanwhile.
  await rateAttention('4');
  await save();
  await expect(ravi.page.getByText('Updated Successfully')).toBeVisible();
  const clearRating = async () => {
    await pressOnPad(pad.getByRole('button', { name: 'Clear' }));
    await save();
    await press('Back');
    await openRatings();
    await expect(nina).not.toContainText(/[34]/);
  };
  await clearRating();
  // After the rating was cleared, the same rating is a new one, and not the lost call sent again.
  await rateAttention('3');
  await ravi.saveAndLoseReply(callsOf(ratingService, 'addRatings'), save);
  // The page doesn't know that the rating is saved, so it asks whether to leave.
  await press('Back');
  await press('Yes');
  await openRatings();
  await expect(nina).toContainText('3');
  await clearRating();
  await rateAttention('3');
  await save();
  await press('Back');
  await openRatings();
  await expect(nina).toContainText('3');

  const asha = await phone(people.asha);
  const meetings = asha.service(meetingService);
  const firstCycle = async () => (await meetings.cycles()).cycles[0]!;
  const home = await asha.go('Erp');
  await home.getByRole('tab', { name: 'More' }).click();
  await home.getByRole('button', { name: 'PTM', exact: true }).click();
  await home.getByRole('button', { name: 'Cycle', exact: true }).click();
  // The switch "Act" publishes a cycle or withdraws it.
  const publishedSwitch = home.getByRole('button', { name: 'Act, First meeting' });
  await asha.saveAndLoseReply(callsOf(meetingService, 'switchCycle'), () => publishedSwitch.click());
  await expect(publishedSwitch).toHaveAttribute('aria-pressed', 'false');
  // The cycle is published again elsewhere. To withdraw it then is a new call, and not the lost one sent again.
  // The page also sends `name`, `record` and `kind`, which the server doesn't need.
  const { id, name, record } = await firstCycle();
  await meetings.switchCycle({ cycle: id, name, record, field: 'published', value: 'published', kind: cycleKind });
  await home.getByRole('button', { name: 'Back', exact: true }).click();
  await home.getByRole('button', { name: 'PTM', exact: true }).click();
  await home.getByRole('button', { name: 'Cycle', exact: true }).click();
  await expect(publishedSwitch).toHaveAttribute('aria-pressed', 'true');
  await publishedSwitch.click();
  await expect.poll(async () => (await firstCycle()).published).toBe(false);
});

test('two teachers rate the same pupil in different areas, and neither save deletes what the other has given', async ({
  phone,
}) => {
  // A second phone of the same teacher stands for the colleague.
  const firstPhone = await phone(people.ravi);
  const secondPhone = await phone(people.ravi);
  const openRatings = async (teacher: Person) => {
    const chat = await teacher.go('Chat');
    await clickOnTop(chat, 'Options, 7 B');
    await clickOnTop(chat, 'PTM');
    await chat.getByLabel('Subject').selectOption('English');
    const nina = chat.getByRole('row', { name: /Nina Paul/ });
    const pad = chat.getByRole('group', { name: 'Keypad for Nina Paul' });
    const rateAndSave = async (area: string, rating: string) => {
      await nina.getByRole('button', { name: /Nina Paul/ }).click();
      await pad.getByRole('group', { name: area }).getByRole('button', { name: rating }).click();
      await pad.getByRole('button', { name: 'Close' }).click();
      await clickOnTop(chat, 'Save');
    };
    return {
      nina,
      rateAndSave,
      save: () => clickOnTop(chat, 'Save'),
      message: (text: string) => teacher.page.getByText(text),
    };
  };
  // Both open the ratings before one of them saves.
  const [first, second] = await Promise.all([openRatings(firstPhone), openRatings(secondPhone)]);
  await first.rateAndSave('Attention', '3');
  await first.message('Updated Successfully').waitFor();
  await second.rateAndSave('Homework', '5');
  await second.message('Updated Successfully').waitFor();
  // The row shows the ratings in the order of the areas: Attention, Homework, Behaviour and Progress.
  await expect(second.nina).toContainText(/3\s*5/);
  // Only somebody who rates the pupil in the same area is told of the colleague's rating.
  await first.rateAndSave('Homework', '4');
  await first.message('Entered meanwhile: Nina Paul 3 5 – –.').waitFor();
  // Having seen it, the first teacher saves again, which replaces it.
  await first.save();
  await expect(first.nina).toContainText(/3\s*4/);
  await expect(first.message('Updated Successfully')).toBeVisible();
  // After a save, the sheet also shows what the colleague has given since it was opened.
  await second.rateAndSave('Behaviour', '2');
  await expect(second.nina).toContainText(/3\s*4\s*2/);
});
