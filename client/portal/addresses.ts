/** Where the own branch is and how it is reached; whoever looks after the branches writes it down for all of them. */
import { holds } from '../../contract/rights.ts';
import { mail, phone, postcode, text } from '../../contract/rules.ts';
import { addressService, type BranchAddress } from '../../contract/services/branches.ts';
import { serviceOf } from '../frame/server.ts';
import { account } from '../frame/session.ts';
import { ask } from '../kit/ask.ts';
import { createForm } from '../kit/form.ts';
import { formScreen } from '../kit/form-screen.ts';
import { say, texts } from '../kit/messages.ts';
import { createRecords, dial, recordRow } from '../kit/records.ts';
import { go } from '../kit/screens.ts';

const server = serviceOf(addressService);

const branches = createRecords<BranchAddress>();
const mayWrite = holds({ role: account.role, access: account.access }, addressService.methods.changeAddress.right);
const locked = () => !mayWrite;

/** What follows from a postcode is filled in; for one that the post has opened since, it can be typed. */
async function fillPlace(postcode: string) {
  if (!/^\d{6}$/.test(postcode)) return;
  const place = await ask(server.placeOfPostcode({ postcode }));
  if (!place || form.values.postcode !== postcode) return;
  if (!place.city) return say(texts.noPin);
  for (const name of ['city', 'state', 'country'] as const) form.write(name, place[name]);
}
const form = createForm([
  { name: 'code', label: 'Branch code', rule: text(0, 20), locked },
  { name: 'mail', label: 'Email', kind: 'mail', rule: mail(0, 200), locked },
  { name: 'phone', label: 'Ph No.', kind: 'phone', rule: phone(0, 20), locked },
  { name: 'address', label: 'Address', kind: 'area', rule: text(0, 200), locked },
  { name: 'postcode', label: 'Pin code', kind: 'number', rule: postcode(0, 6), locked, changed: fillPlace },
  { name: 'city', label: 'City', rule: text(0, 80), locked },
  { name: 'state', label: 'State', rule: text(0, 80), locked },
  { name: 'country', label: 'Country', rule: text(0, 80), locked },
]);
const screen = formScreen({
  title: () => branches.current()!.name,
  form,
  edits: true,
  save(entered) {
    const branch = branches.current()!;
    return branches.save(branch, entered, server.changeAddress({ ...entered, id: branch.id, changed: form.changed() }));
  },
  ...(mayWrite ? {} : { actions: () => [] }),
});
function show(branch: BranchAddress) {
  branches.open(branch);
  form.reset();
  form.fill(branch);
  go(screen);
}

export async function showAddresses() {
  if (!(await branches.load(async () => (await ask(server.addresses(), { cover: true }))?.branches))) return;
  if (!mayWrite) return show(branches.rows[0]!);
  go({
    title: 'Addresses',
    full: true,
    view: () =>
      branches.view(
        branch =>
          recordRow({
            title: branch.name,
            note: [branch.address, branch.city].filter(Boolean).join(', ') || undefined,
            end: dial(branch.name, branch.phone || undefined),
            open: () => show(branch),
          }),
        { label: 'Addresses', icon: 'place' },
      ),
  });
}
