/**
 * The addresses of the branches in the portal. Staff can read the address of their own branch. People with the right to
 * manage branches see a list of all addresses, and can change them and add branches.
 */
import { html } from 'lit-html';
import { holds } from '../../contract/rights.ts';
import { mail, phone, postcode, text } from '../../contract/rules.ts';
import { addressService, type BranchAddress, postcodeService } from '../../contract/services/branches.ts';
import { serviceOf } from '../frame/server.ts';
import { account } from '../frame/session.ts';
import { ask } from '../kit/ask.ts';
import { store } from '../kit/draw.ts';
import { createForm } from '../kit/form.ts';
import { formScreen } from '../kit/form-screen.ts';
import { say, texts } from '../kit/messages.ts';
import { createRecords, dial, recordRow } from '../kit/records.ts';
import { go } from '../kit/screens.ts';
import { nameContains, searchBox } from '../kit/search.ts';
import { optionsFromLabels, select } from '../kit/select.ts';

const server = serviceOf(addressService);
const postcodes = serviceOf(postcodeService);

const branches = createRecords<BranchAddress>();
const mayWrite = holds(account, addressService.methods.changeAddress.right);
const isReadOnly = () => !mayWrite;

function createAddressForm() {
  const form = createForm([
    { name: 'name', label: 'Name', rule: text(1, 100), isReadOnly },
    { name: 'code', label: 'Branch code', rule: text(0, 20), isReadOnly },
    { name: 'mail', label: 'Email', kind: 'mail', rule: mail(0, 200), isReadOnly },
    { name: 'phone', label: 'Ph No.', kind: 'phone', rule: phone(0, 20), isReadOnly },
    { name: 'address', label: 'Address', kind: 'area', rule: text(0, 200), isReadOnly },
    { name: 'postcode', label: 'Pin code', kind: 'number', rule: postcode(0, 6), isReadOnly, onChange: fillTown },
    { name: 'city', label: 'City', rule: text(0, 80), isReadOnly },
    { name: 'state', label: 'State', rule: text(0, 80), isReadOnly },
    { name: 'country', label: 'Country', rule: text(0, 80), isReadOnly },
  ]);
  /** Fills in city, state and country. People can also type them, because the server doesn't know new postcodes. */
  async function fillTown(postcode: string) {
    if (!/^\d{6}$/.test(postcode)) return;
    const town = await ask(postcodes.lookUp({ postcode }));
    // The person may have typed another postcode before the reply came.
    if (!town || form.values.postcode !== postcode) return;
    if (!town.city) return say(texts.noPostcode);
    for (const name of ['city', 'state', 'country'] as const) form.write(name, town[name]);
  }
  return form;
}
function showBranch(branch: BranchAddress) {
  /** The branch as it is stored now, also after a save on this screen. */
  const currentBranch = branches.follow(branch);
  const form = createAddressForm();
  form.fill(branch);
  go(
    formScreen({
      title: () => currentBranch().name,
      form,
      editsRecord: true,
      async save(entered) {
        if (!form.isChanged()) return say(texts.nothingChanged, 'note');
        return branches.save(
          branch,
          entered,
          server.changeAddress({ ...entered, branch: branch.id, changed: form.changed() }),
        );
      },
      // Without the right to change the address, the screen has no button to save it.
      ...(mayWrite ? {} : { actions: () => [] }),
    }),
  );
}
/** Reads the branch anew before it opens: somebody else may have changed it. */
async function openBranch(row: BranchAddress) {
  const branch = (await ask(server.address({ branch: row.id }), { coversPage: true }))?.branches[0];
  if (!branch) return;
  // The list behind the screen shows the newest values too.
  branches.change(row, branch);
  showBranch(branch);
}
const openNewBranch = () =>
  go(
    formScreen({
      title: 'New branch',
      form: createAddressForm(),
      closesAfterSave: true,
      async save(entered, written) {
        const saved = await ask(server.addBranchWithAddress(entered, written), {
          coversPage: true,
          successText: texts.created,
        });
        if (saved) branches.add({ ...entered, id: String(saved.id) });
        return saved;
      },
    }),
  );

const sortFields = {
  name: 'Name',
  code: 'Branch code',
  postcode: 'Pin code',
  city: 'City',
  state: 'State',
  country: 'Country',
} as const;
const listState = store({ search: '', order: 'name' as keyof typeof sortFields });
/** Searches all fields but the id, which nobody sees. */
const matchesSearch = ({ id: _, ...branch }: BranchAddress) =>
  Object.values(branch).some(value => nameContains(value, listState.search));
/** Sorts by the field that was chosen. Branches in which it is empty come last. */
const compareBranches = (one: BranchAddress, other: BranchAddress) => {
  const value = one[listState.order];
  const otherValue = other[listState.order];
  if (!value) return otherValue ? 1 : 0;
  if (!otherValue) return -1;
  return value.localeCompare(otherValue, 'en', { numeric: true });
};

export async function showAddresses() {
  async function read() {
    const call = mayWrite ? server.addresses() : server.ownAddress();
    return (await ask(call, { coversPage: true }))?.branches;
  }
  if (!(await branches.load(read))) return;
  // Without the right to manage branches, the only row is the person's own branch.
  if (!mayWrite) return showBranch(branches.rows[0]!);
  Object.assign(listState, { search: '', order: 'name' });
  go({
    title: 'Addresses',
    hidesMenu: true,
    actions: () => [{ label: 'Add branch', icon: 'plus', run: openNewBranch }],
    view: () => html`
      ${searchBox('Search Addresses', listState.search, text => {
        listState.search = text;
      })}
      <div class="narrows"><label><small>Sorted by</small>${select({
        label: 'Sorted by',
        options: optionsFromLabels(sortFields),
        chosen: listState.order,
        choose: order => {
          listState.order = order as keyof typeof sortFields;
        },
      })}</label></div>
      ${branches.view(
        branch =>
          recordRow({
            title: branch.name,
            note: [branch.code, branch.address, branch.city].filter(Boolean).join(', ') || undefined,
            afterTitle: dial(branch.name, branch.phone || undefined),
            open: () => openBranch(branch),
          }),
        { label: 'Addresses', icon: 'place', only: matchesSearch, order: compareBranches },
      )}`,
  });
}
