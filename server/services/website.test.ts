import assert from 'node:assert/strict';
import { before, test } from 'node:test';
import { joiner, toEntry } from '../../contract/attachments.ts';
import { websiteService } from '../../contract/services/website.ts';
import { mostFeatures, ticks } from '../../contract/website.ts';
import { addPicture } from '../demo/files.ts';
import { partOf, savePart } from '../domain/website.ts';
import { actAs, openDemo } from '../testing.ts';

before(openDemo);
const refused = (code: number) => ({ name: 'Refused', code });
const website = () => actAs('9000000001').service(websiteService);
const account = () => Number(actAs('9000000001').account.accountid);
const picture = (module = 'WEBSITE') => toEntry(addPicture(account(), module, 'cup.jpg'));
const branch = {
  name: 'Hilltop',
  phone: '1',
  mail: 'a@example.org',
  days: 'Monday',
  line1: '1 Hill',
  line2: '',
  map: '',
};
const contact = { phone: '1', mail: 'a@example.org', other: '', days: 'Monday', line1: '1 Hill', line2: 'Town' };

test('each change sets its own tick, and taking the last one away clears it', async () => {
  const [mine, hers] = [website(), website()];
  const done = async () => [...(await mine.getStat()).stat].flatMap((letter, at) => (letter === 'Y' ? at + 1 : []));
  const about = (section: string) => mine.setAbout({ text: 'We are here.', section });
  assert.equal((await mine.getStat()).stat, 'N'.repeat(ticks.length));
  const steps: [tick: number | undefined, change: () => Promise<{ stat: string }>][] = [
    [1, () => mine.setSlider({ picture: picture(), slot: 's1' })],
    [14, () => hers.setContact(contact)],
    [undefined, () => mine.setAbout({ text: `Welcome${joiner}to us`, section: 'SH' })],
    [2, () => about('A')],
    [3, () => about('I')],
    [4, () => about('M')],
    [5, () => about('V')],
    [6, () => hers.setWhyImg({ picture: picture(), item: '1' })],
    [7, () => mine.setWhy({ title: 'Welcome', content: 'Come in.', item: '2' })],
    [undefined, () => mine.addProg()],
    [8, () => mine.setProg({ title: 'KG', age: '5', content: 'We play.', number: '3' })],
    [12, () => mine.setFeat({ text: 'Small classes', slot: '' })],
    [undefined, () => mine.setAdmFile({ file: picture() })],
    [13, () => mine.setAdm({ content: 'Come and see.', requirements: 'Nothing.' })],
    [15, () => mine.addGal({ name: 'Sports' })],
    [16, () => mine.updSocial({ twitter: '', linkedin: '', youtube: '', facebook: '' })],
    [17, () => mine.updateDesign({ design: 'Harbour' })],
    [undefined, () => mine.setFranImg({ picture: picture() })],
    [18, () => mine.addFran({ heading: 'Open a school', content: '' })],
    [19, () => mine.addBranch(branch)],
  ];
  const expected: number[] = [];
  for (const [tick, change] of steps) {
    const { stat } = await change();
    if (tick) expected.push(tick);
    assert.deepEqual(
      await done(),
      expected.toSorted((a, b) => a - b),
      String(change),
    );
    assert.equal(stat, (await hers.getStat()).stat);
  }
  await mine.setFeat({ text: '', slot: 'f1' });
  await hers.setSlider({ picture: '', slot: 's1' });
  assert.deepEqual((await done()).slice(0, 2), [2, 3]);
  assert.ok(!(await done()).includes(12));
  await assert.rejects(mine.updateDesign({ design: 'Meadow' }), refused(2000));
});

test('what a form does not show stays, and two who add at once both find theirs', async () => {
  const [mine, hers] = [website(), website()];
  savePart({ branch: 1, section: 'contact', number: 1 }, { other: 'head@example.org' });
  await mine.setContact({ ...contact, other: ' ' });
  assert.equal((await hers.getContact()).contact[0]!.other, 'head@example.org');
  await mine.setWhy({ title: 'Hello', content: 'Welcome.', item: '1' });
  assert.ok((await mine.getWhy()).why[0]!.files);

  const added = await Promise.all([mine, hers].map((one, at) => one.setFeat({ text: `Feature ${at}`, slot: '' })));
  assert.deepEqual(
    added.map(({ xl }) => xl),
    ['f1', 'f2'],
  );
  for (let more = 2; more < mostFeatures; more++) await mine.setFeat({ text: 'More', slot: '' });
  await assert.rejects(hers.setFeat({ text: 'Too much', slot: '' }), { ...refused(2000), message: /Maximum of 10/ });

  // The number of a branch that was deleted is given to no other, so nobody changes the wrong one.
  const { xl: old } = await mine.addBranch(branch);
  await hers.delBranch({ id: old });
  await mine.addBranch({ ...branch, name: 'Newtown' });
  await assert.rejects(hers.updBranch({ ...branch, id: old }), refused(1001));
});

test('what does not fit is refused, and so are files of other places', async () => {
  const mine = website();
  const wrong: [string, () => Promise<unknown>][] = [
    ['blanks', () => mine.setAbout({ text: '   ', section: 'A' })],
    ['too long', () => mine.setAbout({ text: 'a'.repeat(1001), section: 'A' })],
    ['another section', () => mine.setAbout({ text: 'a', section: 'toString' })],
    ['a seventh slide', () => mine.setSlider({ picture: picture(), slot: 's7' })],
    ['a picture of the chat', () => mine.setSlider({ picture: picture('CHAT'), slot: 's2' })],
    ['no picture', () => mine.addImg({ id: '', pictures: [] })],
  ];
  for (const [what, call] of wrong) await assert.rejects(call, { name: 'Refused' }, what);
  await mine.setAbout({ text: 'a'.repeat(1000), section: 'A' });
  assert.equal(partOf(1, 'about').text?.length, 1000);
  const [kg] = (await mine.getProg()).prog;
  await assert.rejects(mine.delProg({ id: kg!.id }), refused(1001));
});
