import assert from 'node:assert/strict';
import { before, test } from 'node:test';
import { toFileText } from '../../contract/attachments.ts';
import { commonCodes } from '../../contract/codes.ts';
import { joinHeadings, seenFile, websiteService } from '../../contract/services/website.ts';
import { mostFeatures, ticks } from '../../contract/website.ts';
import { addPicture } from '../demo/files.ts';
import { keyOfPart, savePart, textsOf } from '../domain/website.ts';
import { actAs, demoPhones, openDemo, refused } from '../testing.ts';

before(openDemo);
/** The id of the branch whose website Asha edits. */
const ashasBranch = 1;
/** A session of the website's editor. Tests open two where people edit at the same time. */
const website = () => actAs(demoPhones.asha).service(websiteService);
const account = () => Number(actAs(demoPhones.asha).account.id);
/** Uploads a picture in a module of the app, usually the website's editor. Calls take the text that it returns. */
const newPicture = (module = 'WEBSITE') => toFileText(addPicture(account(), module, 'cup.jpg'));
/** With an empty `seen`, a text is saved even if a colleague has changed it meanwhile. */
const seen: string[] = [];
/** A branch that tests add to the branches on the website. */
const newBranch = {
  name: 'Hilltop',
  phone: '1',
  mail: 'a@example.org',
  days: 'Monday',
  line1: '1 Hill',
  line2: '',
  map: '',
};
const contact = { phone: '1', mail: 'a@example.org', other: '', days: 'Monday', line1: '1 Hill', line2: 'Town', seen };

// The editor shows a tick at each section of the website that is filled in.
test('each change sets its own tick, and taking the last one away clears it', async () => {
  const mine = website();
  const hers = website();
  /** The ticks that are set, by their position in the text "YNN...". The first letter is tick 1. */
  const tickNumbers = async () =>
    [...(await mine.ticks()).ticks].flatMap((letter, index) => (letter === 'Y' ? index + 1 : []));
  const saveAboutText = (section: 'about' | 'aim' | 'mission' | 'vision') =>
    mine.saveText({ text: 'We are here.', section, seen });
  assert.equal((await mine.ticks()).ticks, 'N'.repeat(ticks.length));
  /** Each change, with the number of the tick that it sets. Undefined: this change alone sets no tick. */
  const steps: [tick: number | undefined, change: () => Promise<{ ticks: string }>][] = [
    [1, () => mine.saveSlide({ picture: newPicture(), slot: 's1' })],
    [14, () => hers.saveContact(contact)],
    [
      undefined,
      () => mine.saveText({ text: joinHeadings({ heading: 'Welcome', subHeading: 'to us' }), section: 'slider', seen }),
    ],
    [2, () => saveAboutText('about')],
    [3, () => saveAboutText('aim')],
    [4, () => saveAboutText('mission')],
    [5, () => saveAboutText('vision')],
    [6, () => hers.saveMessagePicture({ picture: newPicture(), section: 'message1' })],
    [7, () => mine.saveMessage({ title: 'Welcome', content: 'Come in.', section: 'message2', seen })],
    [undefined, () => mine.addProgramme({})],
    // Programme 3 is one of those that every website begins with.
    [8, () => mine.saveProgramme({ title: 'KG', age: '5', content: 'We play.', number: '3', seen })],
    [12, () => mine.saveFeature({ text: 'Small classes', slot: '' })],
    [undefined, () => mine.saveAdmissionFile({ file: newPicture() })],
    [13, () => mine.saveAdmission({ content: 'Come and see.', requirements: 'Nothing.', seen })],
    [15, () => mine.addAlbum({ name: 'Sports' })],
    // None of these addresses is required, so the section also counts as filled in without any.
    [16, () => mine.saveSocialPages({ twitter: '', linkedin: '', youtube: '', facebook: '', seen })],
    [17, () => mine.chooseDesign({ design: 'Harbour' })],
    [undefined, () => mine.saveFranchisePicture({ picture: newPicture() })],
    [18, () => mine.addDetail({ heading: 'Open a school', content: '' })],
    [19, () => mine.addBranch(newBranch)],
  ];
  const expected: number[] = [];
  for (const [tick, change] of steps) {
    const { ticks: shown } = await change();
    if (tick) expected.push(tick);
    assert.deepEqual(
      await tickNumbers(),
      expected.toSorted((a, b) => a - b),
      String(change),
    );
    assert.equal(shown, (await hers.ticks()).ticks);
  }
  // The website has one feature (tick 12) and one slide (tick 1). Deleting them clears both ticks.
  await mine.saveFeature({ text: '', slot: 'f1' });
  await hers.saveSlide({ picture: '', slot: 's1' });
  assert.deepEqual(
    await tickNumbers(),
    expected.filter(tick => tick !== 1 && tick !== 12).toSorted((a, b) => a - b),
  );
  // A design can be chosen only once.
  await assert.rejects(mine.chooseDesign({ design: 'Meadow' }), refused(commonCodes.withReason));
});

test('a save keeps texts that its form does not show, and two people can add a feature at once', async () => {
  const mine = website();
  const hers = website();
  // The contact form has no field for `other`, the second mail address. A blank changes nothing.
  savePart({ branch: ashasBranch, section: 'contact', number: 1 }, { other: 'head@example.org' });
  await mine.saveContact({ ...contact, other: ' ' });
  assert.equal((await hers.contact()).contact[0]!.other, 'head@example.org');
  // The first test has given this message a picture, which is saved separately from the texts.
  await mine.saveMessage({ title: 'Hello', content: 'Welcome.', section: 'message1', seen });
  assert.ok((await mine.messages()).messages[0]!.files);

  // The first test has deleted its only feature, so the numbers begin with 1.
  const added = await Promise.all(
    [mine, hers].map((editor, index) => editor.saveFeature({ text: `Feature ${index}`, slot: '' })),
  );
  assert.deepEqual(
    added.map(({ slot }) => slot),
    ['f1', 'f2'],
  );
  for (let count = added.length; count < mostFeatures; count++) await mine.saveFeature({ text: 'More', slot: '' });
  await assert.rejects(hers.saveFeature({ text: 'Too much', slot: '' }), {
    ...refused(commonCodes.withReason),
    message: /Maximum of 10/,
  });

  // The number of a branch that was deleted is given to no other, so nobody changes the wrong one.
  const { id: deleted } = await mine.addBranch(newBranch);
  await hers.deleteBranch({ branch: deleted, seen });
  await mine.addBranch({ ...newBranch, name: 'Newtown' });
  await assert.rejects(hers.changeBranch({ ...newBranch, branch: deleted, seen }), refused(commonCodes.notAllowed));
});

test('a picture that is sent twice is in its album once', async () => {
  const mine = website();
  const { id: album } = await mine.addAlbum({ name: 'Sports' });
  const first = newPicture();
  const second = newPicture();
  await mine.addPictures({ album, pictures: [first] });
  await mine.addPictures({ album, pictures: [first, second] });
  const { albums } = await mine.pictures({ album });
  assert.equal(albums[0]!.list.length, 2);
});

test('pictures and the admission form can be deleted', async () => {
  const mine = website();
  const [programme] = (await mine.programmes()).programmes;
  const sections: [section: string, save: (file: string) => Promise<unknown>][] = [
    ['message1', picture => mine.saveMessagePicture({ picture, section: 'message1' })],
    ['programme', picture => mine.saveProgrammePicture({ picture, programme: programme!.id })],
    ['franchise', picture => mine.saveFranchisePicture({ picture })],
    ['admission', file => mine.saveAdmissionFile({ file })],
  ];
  for (const [section, save] of sections) {
    await save(newPicture());
    assert.ok(textsOf(ashasBranch, section).files, section);
    await save('');
    assert.equal(textsOf(ashasBranch, section).files, undefined, section);
  }
});

test('a save changes only the edited fields, and is refused when a colleague has changed the same one', async () => {
  const mine = website();
  const hers = website();
  await mine.saveContact(contact);
  // `changed` names the edited field, and `seen` has the value that it had when the form was opened.
  await hers.saveContact({ ...contact, phone: '2', changed: 'phone', seen: ['1'] });
  await mine.saveContact({ ...contact, days: 'Friday', changed: 'days', seen: ['Monday'] });
  const stored = (await mine.contact()).contact[0]!;
  assert.deepEqual([stored.phone, stored.days], ['2', 'Friday']);
  await assert.rejects(
    mine.saveContact({ ...contact, phone: '3', changed: 'phone', seen: ['1'] }),
    refused(commonCodes.withReason),
  );
  // The same holds for pictures.
  const [first, second, third] = [newPicture(), newPicture(), newPicture()];
  const slide = { slot: 's1', seen: seenFile('') };
  await mine.saveSlide({ ...slide, picture: first });
  await mine.saveSlide({ ...slide, picture: first });
  await assert.rejects(hers.saveSlide({ ...slide, picture: second }), refused(commonCodes.withReason));
  await hers.saveSlide({ ...slide, picture: second, seen: seenFile(first) });
  await assert.rejects(
    mine.saveSlide({ ...slide, picture: '', seen: seenFile(first) }),
    refused(commonCodes.withReason),
  );
  // An album that looked empty has got a picture since, and later one more.
  const { id: album } = await mine.addAlbum({ name: 'Trip' });
  const seenOfAlbum = async () => (await mine.albums()).albums.find(({ id }) => id === album)!.seen;
  for (const picture of [third, newPicture()]) {
    const seenBefore = await seenOfAlbum();
    await hers.addPictures({ album, pictures: [picture] });
    await assert.rejects(mine.deleteAlbum({ album, seen: seenBefore }), refused(commonCodes.withReason));
  }
  await mine.deleteAlbum({ album, seen: await seenOfAlbum() });
  // A feature that a colleague has replaced meanwhile can't be deleted unread.
  const { slot } = await mine.saveFeature({ text: 'New', slot: 'f3' });
  await assert.rejects(hers.saveFeature({ text: '', slot, seen: 'Old' }), refused(commonCodes.withReason));
  // Nor can a text about the franchise.
  const { id: detail } = await mine.addDetail({ heading: 'Costs', content: 'Few' });
  await hers.changeDetail({ detail, heading: 'Costs', content: 'None', seen: [] });
  await assert.rejects(mine.deleteDetail({ detail, seen: ['Costs', 'Few'] }), refused(commonCodes.withReason));
  await mine.deleteDetail({ detail, seen: ['Costs', 'None'] });
  // Texts of earlier versions may end in a blank.
  const older = { branch: ashasBranch, section: 'detail', number: 30 };
  savePart(older, { heading: 'Training ' });
  await mine.deleteDetail({ detail: keyOfPart(older), seen: ['Training ', ''] });
});

test('texts that break a rule are refused, and so are files from other pages of the app', async () => {
  const mine = website();
  const refusedCalls: [mistake: string, call: () => Promise<unknown>][] = [
    ['blanks', () => mine.saveText({ text: '   ', section: 'about', seen })],
    ['too long', () => mine.saveText({ text: 'a'.repeat(1001), section: 'about', seen })],
    ['an unknown section', () => mine.saveText({ text: 'a', section: 'toString', seen })],
    ['a seventh slide', () => mine.saveSlide({ picture: newPicture(), slot: 's7' })],
    ['a picture of the chat', () => mine.saveSlide({ picture: newPicture('CHAT'), slot: 's2' })],
    [
      'a name in place of an address',
      () => mine.saveSocialPages({ twitter: '@greenfield', linkedin: '', youtube: '', facebook: '', seen }),
    ],
    ['no album and no picture', () => mine.addPictures({ album: '', pictures: [] })],
  ];
  for (const [mistake, call] of refusedCalls) await assert.rejects(call, { name: 'Refused' }, mistake);
  await mine.saveText({ text: 'a'.repeat(1000), section: 'about', seen });
  assert.equal(textsOf(ashasBranch, 'about').text?.length, 1000);
  // The three programmes that every website begins with can't be deleted.
  const [firstProgramme] = (await mine.programmes()).programmes;
  await assert.rejects(mine.deleteProgramme({ programme: firstProgramme!.id, seen }), refused(commonCodes.notAllowed));
});
