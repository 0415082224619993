import { enquiryService } from '../contract/services/enquiries.ts';
import { callsOf, dayFrom, expect, people, test } from './fixture.ts';

test('the office adds an enquiry, sends the person an SMS and closes the enquiry', async ({ phone, server }) => {
  const asha = await phone(people.asha);
  const home = await asha.go('Erp');
  const back = home.getByRole('button', { name: 'Back' });

  // The new enquiry is counted on the home and listed at once. The demo has five others.
  const figures = home.getByRole('list', { name: 'Figures' });
  await home.getByRole('group', { name: 'Add' }).getByRole('button', { name: 'Enquiry' }).click();
  await home.getByRole('list', { name: 'Classes' }).getByRole('button', { name: '6' }).click();
  await home.getByLabel('Name').fill('Rita Bose');
  await home.getByLabel('Number', { exact: true }).fill('5550100123');
  await home.getByRole('radio', { name: 'High' }).click();
  await home.getByLabel('Remind on').fill(dayFrom());
  const call = asha.page.waitForRequest(callsOf(enquiryService, 'addEnquiry'));
  await home.getByRole('button', { name: 'Save' }).click();
  // Rita has no alternate number, but the comma before it is sent all the same.
  expect((await call).postData()).toContain(`string:${encodeURIComponent('5550100123,')}\n`);
  await expect(asha.page.getByText('Enquiry Created Successfully')).toBeVisible();
  // The form is empty now, and shows its first field for the next enquiry.
  await expect(home.getByLabel('Name')).toBeInViewport();
  // Back from the form to the classes, and from there to the home.
  await back.click();
  await back.click();
  await expect(figures).toContainText(/6\s*Enquiry/);
  await figures.getByRole('button', { name: /Enquiry/ }).click();
  await home.getByRole('list', { name: 'Classes' }).getByRole('button', { name: /^6/ }).click();
  const rita = home.getByRole('listitem').filter({ hasText: 'Rita Bose' });
  await expect(rita).toContainText('Today');
  // The reminder moves to a day that is long over. So the list of closed enquiries says "ago", at the end of this story.
  await rita.getByRole('button').click();
  await home.getByLabel('Remind on').fill('2020-01-01');
  await home.getByRole('button', { name: 'Save' }).click();
  // Phones add a blank behind a suggested word. The field is emptied all the same.
  await home.getByLabel('Add Remark').fill('Visits on Monday ');
  await home.getByLabel('Add Remark').press('Enter');
  await expect(home.getByRole('list', { name: 'Remarks' })).toContainText('Now Visits on Monday');
  await expect(home.getByLabel('Add Remark')).toHaveValue('');
  const sms = home.getByRole('button', { name: 'Send SMS' });
  await sms.click();
  await home.getByLabel('Message').fill('Dear Rita,');
  // The first tap leaves the SMS, and the second one leaves the enquiry.
  await back.click();
  await back.click();
  // "Send SMS" above the list writes to everybody in it. The SMS that was begun for Rita alone doesn't appear there.
  await sms.click();
  await expect(home.getByText(/^To .*Rita Bose/)).toBeVisible();
  await expect(home.getByLabel('Message')).toHaveValue('');
  await back.click();
  await rita.getByRole('button').click();
  // The list has a button "Send SMS" too, so the story waits for the details.
  await home.getByLabel('Add Remark').waitFor();
  // The SMS has to go to the changed number.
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
  // The last remark was typed but not sent, so after the usual question the app asks a second one.
  await home.getByLabel('Add Remark').fill('Has found a place');
  const close = home.getByRole('button', { name: 'Close' });
  await close.click();
  await home.getByRole('button', { name: 'Yes' }).click();
  await expect(home.getByRole('dialog')).toContainText('Leave without saving ?');
  await home.getByRole('button', { name: 'No' }).click();
  // The remark is saved, but its reply is lost, so Asha sends it again with other words. The first words stay.
  const sendRemark = () => home.getByRole('button', { name: 'Send remark' }).click();
  await asha.saveAndLoseReply(callsOf(enquiryService, 'addRemark'), sendRemark);
  await home.getByLabel('Add Remark').fill('Has found another place');
  await sendRemark();
  await expect(home.getByRole('list', { name: 'Remarks' })).toContainText('Has found a place');
  await home.getByLabel('Add Remark').fill('');
  await close.click();
  await home.getByRole('button', { name: 'Yes' }).click();
  await expect(rita).toHaveCount(0);
  await home.getByRole('tab', { name: 'Closed' }).click();
  await expect(rita).toContainText('ago');
  // The fields of a closed enquiry can't be changed.
  await rita.getByRole('button').click();
  await expect(home.getByLabel('Name')).toHaveValue('Rita Bose');
  await expect(home.getByLabel('Name')).not.toBeEditable();
  await expect(home.getByLabel('Remind on')).not.toBeEditable();
  await back.click();
  // The list of classes counts one open enquiry less.
  await back.click();
  await expect(home.getByRole('button', { name: /^All/ })).toContainText('5 open');
});
