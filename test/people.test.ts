import { roles } from '../contract/records.ts';
import { enquiryService } from '../contract/services/enquiries.ts';
import { peopleService, profileService } from '../contract/services/people.ts';
import { callsOf, expect, people, test } from './fixture.ts';

test('the office admits a student, finds him by two letters of his name, and reads his full details', async ({
  phone,
}) => {
  const [asha, family] = await Promise.all([phone(people.asha), phone(people.meera)]);
  const home = await asha.go('Erp');

  await home.getByRole('group', { name: 'Add' }).getByRole('button', { name: 'Student' }).click();
  await home.getByRole('button', { name: /7 - B.*2 students/s }).click();
  // The server proposes the next admission id of the school year, which the office can't edit.
  await expect(home.getByLabel('Admission ID')).not.toBeEditable();
  await home.getByLabel('Name').fill('Ravi Kumar Das');
  await home.getByLabel('Number').fill(people.meera.number);
  await home.getByRole('button', { name: 'Save' }).click();
  // The form is not sent without a date of birth.
  await expect(home.getByLabel('DOB')).toBeFocused();
  await home.getByLabel('DOB').fill('2014-05-06');
  await home.getByLabel('Mother').fill('Anita Das');
  await home.getByLabel('Blood Group').selectOption('AB-');
  // No admission fee.
  await home.getByRole('radio', { name: 'No' }).click();
  await home.getByRole('button', { name: 'Save' }).click();
  await expect(home.getByRole('heading', { name: 'Ravi Kumar Das' })).toBeVisible();
  // His family, whose app is open, finds him among its accounts.
  await family.go('Switch');
  await expect(family.page.getByRole('button', { name: /Ravi Kumar Das/i })).toBeVisible();
  await home.getByRole('button', { name: 'Back' }).click();
  // The form for the next student is empty. Only the choice about the admission fee stays.
  await home.getByRole('button', { name: /7 - B.*3 students/s }).click();
  await expect(home.getByLabel('Name')).toHaveValue('');
  await expect(home.getByRole('radio', { name: 'No' })).toBeChecked();
  // It also stays when the app is closed before the next student is saved.
  await home.getByLabel('Name').fill('Tom Das');
  await asha.page.reload();
  await asha.open(people.asha.account);
  await asha.go('Erp');
  await home.getByRole('group', { name: 'Add' }).getByRole('button', { name: 'Student' }).click();
  await home.getByRole('button', { name: /7 - B.*3 students/s }).click();
  await expect(home.getByLabel('Name')).toHaveValue('Tom Das');
  await expect(home.getByRole('radio', { name: 'No' })).toBeChecked();
  await home.getByRole('button', { name: 'Back' }).click();
  await home.getByRole('button', { name: 'Yes' }).click();
  await home.getByRole('button', { name: 'Back' }).click();

  await home.getByRole('button', { name: 'Search' }).click();
  const nobodyFound = home.getByText('No records found');
  await home.getByRole('searchbox').fill('Kumr');
  await expect(nobodyFound).toBeVisible();
  // On a bad line, this is not said of the corrected name, for which nobody has searched yet.
  await asha.page.route(callsOf(profileService, 'search'), route => route.abort(), { times: 1 });
  const failed = asha.page.waitForEvent('requestfailed');
  await home.getByRole('searchbox').fill('Kumar');
  await failed;
  await expect(nobodyFound).toBeHidden();
  await home.getByRole('searchbox').fill('KU');
  const foundStudent = home
    .getByRole('list', { name: 'Student List' })
    .getByRole('button', { name: /Ravi Kumar Das.*7 - B/s });
  await expect(foundStudent).toBeVisible();
  // He stays on view while the answer for the whole word takes long, also after the blank that phones add to it.
  await asha.page.route(callsOf(profileService, 'search'), () => {});
  const searching = asha.page.waitForRequest(callsOf(profileService, 'search'));
  await home.getByRole('searchbox').fill('Kumar');
  await searching;
  await home.getByRole('searchbox').fill('Kumar ');
  await asha.page.waitForTimeout(500);
  await foundStudent.click();
  await home.getByRole('button', { name: 'Remark' }).click();
  await home.getByLabel('Remark').fill('Reads aloud well');
  await home.getByRole('button', { name: 'Save' }).click();
  await expect(home.getByRole('list', { name: 'Previous Remarks' })).toContainText(/Asha Rao.*Reads aloud well/s);
  await home.getByRole('button', { name: 'Back' }).click();
  await home.getByRole('button', { name: 'Full Details' }).click();
  await expect(home.getByText('06-May-2014')).toBeVisible();
  await expect(home.getByText('AB-', { exact: true })).toBeVisible();
  // Meera has the same phone number, so the details list her as his sibling.
  await home.getByRole('button', { name: 'Meera Das' }).click();
  await expect(home.getByRole('heading', { name: 'Meera Das' })).toBeVisible();
  await expect(home.getByRole('heading', { name: 'Personal Details' }).locator('..')).toContainText('7 - B');
  // After a search, "Back" leads from the profile to the home. The search is not shown again.
  await home.getByRole('button', { name: 'Back' }).click();
  await expect(home.getByRole('tab', { name: 'Activity' })).toBeVisible();
});

test('after a lost reply, a second save undoes the first one but nothing that colleagues wrote', async ({ phone }) => {
  const asha = await phone(people.asha);
  const home = await asha.go('Erp');
  const office = asha.service(peopleService);
  const storedIsha = async () => (await office.staff()).staff.find(({ name }) => name === 'Isha Nair')!;
  const save = () => home.getByRole('button', { name: 'Save' }).click();
  await home.getByRole('list', { name: 'Figures' }).getByRole('button', { name: 'Staff' }).click();
  await home.getByRole('button', { name: 'Isha Nair' }).click();

  // While Asha has the form open, a colleague changes the address. The call has to send all fields, but the server
  // saves only those that `changed` names.
  const { id } = await storedIsha();
  const unchanged = { first: '', last: '', phones: '', mail: '', mother: '', father: '' };
  const address = '5 Hill Road';
  await office.changeDetails({ ...unchanged, member: id, role: roles.staff, address, changed: 'address' });
  const saveWithLostReply = async (calls: RegExp) => {
    await asha.loseReply(calls);
    await save();
    await expect(asha.page.getByText('The answer did not arrive')).toBeVisible();
  };
  await home.getByLabel('Alt No.').fill('9000000092');
  await saveWithLostReply(callsOf(peopleService, 'changeDetails'));
  // The server has stored this number. Asha empties the field, which is now as it was when she opened the form. The
  // second save has to send it all the same, or the number would stay.
  await home.getByLabel('Alt No.').fill('');
  await save();
  await expect(asha.page.getByText('Updated Successfully')).toBeVisible();
  // `other` is the second phone number, which the form calls "Alt No.".
  expect(await storedIsha()).toMatchObject({ address, other: null });

  await home.getByRole('tab', { name: 'Assign Access' }).click();
  const dues = home.getByRole('checkbox', { name: 'Dues' });
  const rights = async () => (await office.details({ role: roles.staff, member: id })).rights;
  const rightsBefore = await rights();
  await dues.click();
  await saveWithLostReply(callsOf(peopleService, 'changeRights'));
  expect(await rights()).not.toBe(rightsBefore);
  await dues.click();
  await save();
  await expect.poll(rights).toBe(rightsBefore);
  await home.getByRole('button', { name: 'Back' }).click();
  await home.getByRole('button', { name: 'Back' }).click();

  await home.getByRole('list', { name: 'Figures' }).getByRole('button', { name: 'Enquiry' }).click();
  await home.getByRole('button', { name: /^7.*open/s }).click();
  await home.getByRole('button', { name: /^Gita Pawar/ }).click();
  const number = home.getByLabel('Number', { exact: true });
  const storedNumber = await number.inputValue();
  await number.fill('5550100199');
  await saveWithLostReply(callsOf(enquiryService, 'changeEnquiry'));
  await number.fill(storedNumber);
  await save();
  await expect(asha.page.getByText('Updated Successfully')).toBeVisible();
  await home.getByRole('button', { name: 'Back' }).click();
  await expect(home.getByRole('button', { name: /^Gita Pawar/ })).toContainText(storedNumber);
});

test('a person who leaves the app while rights are being saved is told later that they may be lost', async ({
  phone,
}) => {
  const asha = await phone(people.asha);
  const home = await asha.go('Erp');
  await home.getByRole('list', { name: 'Figures' }).getByRole('button', { name: 'Staff' }).click();
  await home.getByRole('button', { name: 'Isha Nair' }).click();
  await home.getByRole('tab', { name: 'Assign Access' }).click();
  await home.getByRole('checkbox', { name: 'Dues' }).click();
  // The call never gets a reply. Asha leaves the app while it is running.
  const call = asha.page.waitForRequest(callsOf(peopleService, 'changeRights'));
  await asha.page.route(callsOf(peopleService, 'changeRights'), () => {}, { times: 1 });
  await home.getByRole('button', { name: 'Save' }).click();
  await call;
  await asha.page.reload();
  await asha.open('Asha Rao');
  await asha.go('Erp');
  const message = 'Perhaps not saved: Staff Details. Please look whether your changes are there.';
  await expect(asha.page.getByText(message)).toBeVisible();
});

test('a colleague who gets or loses a right sees the difference at once', async ({ phone }) => {
  const [asha, isha] = await Promise.all([phone(people.asha), phone(people.isha)]);
  const [home, ishasHome] = await Promise.all([asha.go('Erp'), isha.go('Erp')]);
  const figures = ishasHome.getByRole('list', { name: 'Figures' });
  // The home is loaded. It has no figures, because Isha may see none of the lists that they count.
  await expect(ishasHome.getByRole('tab', { name: 'Drive' })).toBeVisible();
  await expect(figures).toBeHidden();

  const staffButton = home.getByRole('list', { name: 'Figures' }).getByRole('button', { name: 'Staff' });
  await staffButton.click();
  // A look at those who have left doesn't hide the others the next time.
  await home.getByRole('tab', { name: 'Terminated' }).click();
  await home.getByRole('button', { name: 'Back' }).click();
  await staffButton.click();
  await home.getByRole('button', { name: 'Isha Nair' }).click();
  await home.getByRole('tab', { name: 'Assign Access' }).click();
  await expect(home.getByRole('checkbox', { name: 'Chat' })).toBeChecked();
  /** Asha gives Isha the rights to see students and staff, or takes them back. */
  const switchStudentRight = async () => {
    for (const name of ['Student', 'Staff']) {
      await home.getByRole('group', { name: 'Statistics' }).getByRole('checkbox', { name }).click();
    }
    await home.getByRole('button', { name: 'Save' }).click();
    await expect(asha.page.getByText('Updated Successfully')).toBeVisible();
  };
  await switchStudentRight();
  // A double tap opens the screen only once.
  await figures.getByRole('button', { name: 'Student' }).dblclick();
  await ishasHome.getByRole('button', { name: /7 - A/ }).click();
  await expect(ishasHome.getByRole('button', { name: /^Maya Joshi/ })).toBeVisible();
  await ishasHome.getByRole('button', { name: 'Back' }).click();
  await ishasHome.getByRole('button', { name: 'Back' }).click();

  // Isha can give colleagues no more rights than she has, and can't terminate herself.
  await figures.getByRole('button', { name: 'Staff' }).click();
  // Only administrators can open the details of Asha, an administrator. So her row is no button.
  const staff = ishasHome.getByRole('list', { name: 'Staff', exact: true });
  await expect(staff).toContainText('Asha Rao');
  await expect(staff.getByRole('button', { name: 'Asha Rao' })).toHaveCount(0);
  await ishasHome.getByRole('button', { name: 'Isha Nair' }).click();
  await expect(ishasHome.getByRole('button', { name: 'Save' })).toBeVisible();
  await expect(ishasHome.getByRole('button', { name: 'Terminate' })).toBeHidden();
  await ishasHome.getByRole('tab', { name: 'Assign Access' }).click();
  await expect(ishasHome.getByRole('checkbox', { name: 'Chat' })).toBeEnabled();
  await expect(ishasHome.getByRole('checkbox', { name: 'Dues' })).toBeDisabled();
  await ishasHome.getByRole('button', { name: 'Back' }).click();
  await ishasHome.getByRole('button', { name: 'Back' }).click();

  // The message of the first save has to disappear, or the test would take it for the message of the second save.
  await expect(asha.page.getByText('Updated Successfully')).toBeHidden();
  await switchStudentRight();
  await expect(figures).toBeHidden();

  // Terminating her would lose the rights that were changed and not saved, so the page asks first.
  await home.getByRole('checkbox', { name: 'Calendar' }).click();
  await home.getByRole('tab', { name: 'Details' }).click();
  await home.getByRole('button', { name: 'Terminate' }).click();
  await home.getByRole('button', { name: 'Yes' }).click();
  await expect(home.getByRole('dialog')).toContainText('Leave without saving ?');
  await home.getByRole('button', { name: 'No' }).click();
  await expect(home.getByRole('button', { name: 'Terminate' })).toBeVisible();
});

test('a person who changes her phone number has to confirm it with a one-time password', async ({
  phone,
  person,
  server,
}) => {
  const asha = await phone(people.asha);
  const home = await asha.go('Erp');
  const openOwnDetails = async () => {
    await home.getByRole('list', { name: 'Figures' }).getByRole('button', { name: 'Staff' }).click();
    await home.getByRole('button', { name: 'Asha Rao' }).click();
  };
  await openOwnDetails();
  const number = home.getByLabel('Ph No.');
  const dialog = home.getByRole('dialog', { name: 'New number' });
  const save = home.getByRole('button', { name: 'Save' });
  // With a mistyped digit the one-time password goes to a stranger, and the number stays as it was.
  await number.fill('9000000091');
  await save.click();
  await expect(dialog).toContainText('9000000091');
  await dialog.getByRole('button', { name: 'Cancel' }).click();
  await number.fill('+91 90000 00092');
  await save.click();
  await expect(dialog).toContainText('9000000092');
  /** Types the one-time password that was sent to the new number. */
  const confirmNumber = async (newNumber: string) => {
    await dialog.getByLabel('Enter OTP').fill(await server.otp(newNumber));
    await dialog.getByRole('button', { name: 'Continue' }).click();
  };
  await confirmNumber('9000000092');
  await expect(asha.page.getByText('Updated Successfully')).toBeVisible();
  // Asha is still signed in: her details stay open, and after a reload the app asks for no password.
  await home.getByRole('tab', { name: 'Assign Access' }).click();
  await expect(home.getByText('Administrators have all rights.')).toBeVisible();
  await asha.page.reload();
  await asha.open('Asha Rao');
  // What she answered about her mail address counts only for the old number, so the app asks again.
  const share = asha.module('Share');
  await share.getByLabel('I do not have an Email Id').check();
  await share.getByRole('button', { name: 'Save' }).click();
  await expect((await asha.go('Erp')).getByRole('list', { name: 'Figures' })).toBeVisible();

  // Another new number is saved, but the reply is lost. The phone learns of the number when it starts again.
  await openOwnDetails();
  await number.fill('9000000093');
  await save.click();
  await expect(dialog).toContainText('9000000093');
  await asha.loseReply(callsOf(peopleService, 'changeDetails'));
  await confirmNumber('9000000093');
  await expect(asha.page.getByText('The answer did not arrive')).toBeVisible();
  await asha.page.reload();
  await asha.open('Asha Rao');

  // On another phone she pastes the number in the form in which contacts are stored.
  const otherPhone = await person();
  await otherPhone.install();
  await otherPhone.page.getByLabel('Mobile Number').fill('+91 90000 00093');
  await otherPhone.page.getByRole('button', { name: 'Continue' }).click();
  await expect(otherPhone.page.getByText('Sent to 9000000093')).toBeVisible();
});
