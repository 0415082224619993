/** The present and former staff of a branch, with their details, documents and rights. */
import './people.css';
import { html } from 'lit-html';
import { uploadModules } from '../../../../contract/files.ts';
import { roles } from '../../../../contract/records.ts';
import type { ReplyOf } from '../../../../contract/service.ts';
import { type Colleague, peopleService } from '../../../../contract/services/people.ts';
import { serviceOf } from '../../../frame/server.ts';
import { account, isSchool } from '../../../frame/session.ts';
import { ask } from '../../../kit/ask.ts';
import { createForm } from '../../../kit/form.ts';
import { formScreen } from '../../../kit/form-screen.ts';
import { texts } from '../../../kit/messages.ts';
import { joinPhones, splitName } from '../../../kit/people.ts';
import { createRecords } from '../../../kit/records.ts';
import { rowOpener } from '../../../kit/reopen.ts';
import { askSure, closeScreen, go, type Screen } from '../../../kit/screens.ts';
import { may } from '../institute.ts';
import { accessTab, administratorsAccess } from './access.ts';
import {
  bloodGroup,
  dateOfBirth,
  detailFields,
  formValuesOf,
  genders,
  mailField,
  nameField,
  otherPhoneField,
  personalFields,
  phoneField,
  saveDetails,
} from './details.ts';
import { documentsTab } from './documents.ts';
import { memberScreen, portrait } from './member.ts';
import { contactColumns, personRow } from './person-row.ts';

const server = serviceOf(peopleService);

const staff = createRecords<Colleague>();
const worksHere = ({ ended }: Colleague) => !ended;
/** The server refuses the details of an administrator to everybody but administrators. */
const canOpen = ({ isAdministrator }: Colleague) => !isAdministrator || may('admin');

const list: Screen = {
  title: 'Staff Details',
  cssClass: 'people',
  hidesMenu: true,
  staysBeside: true,
  actions: () => [{ label: 'Add staff', icon: 'plus', run: addColleague }],
  view: () =>
    staff.view(
      // People who have left have a tab of their own, so their names need not be crossed out.
      colleague =>
        personRow(
          { ...colleague, ended: null },
          canOpen(colleague) ? () => openColleague(colleague) : undefined,
          staff.isOpenBeside(colleague),
        ),
      {
        label: 'Staff',
        icon: 'people',
        table: WEB && { columns: contactColumns, open: openColleague, canOpen },
        tabs: { Active: worksHere, Terminated: ({ ended }) => ended },
      },
    ),
  ...(WEB && { reopen: rowOpener(() => staff.rows, openColleague) }),
};
export async function showStaff() {
  // The home counts those who work here. Without this, their list would be hidden after a look at the others.
  staff.state.tab = 'Active';
  if (await staff.load(async () => (await ask(server.staff(), { coversPage: true }))?.staff)) go(list);
}

/** What the server tells about a colleague in addition to the row in the list. */
type StoredDetails = ReplyOf<typeof peopleService, 'details'>;
const readDetails = ({ id }: Colleague) => ask(server.details({ role: roles.staff, member: id }), { coversPage: true });
/** Each colleague gets a new screen, so that a slow save can't end up on the colleague who was opened after it. */
function colleagueScreen(colleague: Colleague, { rights, documents, isAdministrator }: StoredDetails): Screen {
  const { id } = colleague;
  /** Returns the colleague's row with everything that was saved since this screen was opened. */
  const current = staff.follow(colleague);
  const isActive = () => worksHere(current());
  async function terminateOrReappoint() {
    const before = current();
    const terminates = isActive();
    if (!(await askSure(`${terminates ? 'Terminate' : 'ReAppoint'}: ${before.name}`, { danger: terminates }))) return;
    // The screen closes below: changes that are not saved yet would be lost.
    if (!(await screen.mayLeave!())) return;
    const call = server.endMember({ member: id, ends: terminates, role: roles.staff });
    if (!(await ask(call, { successText: texts.updated }))) return;
    // Removing and adding the colleague moves the row to the end of the other tab's list.
    staff.remove(before);
    staff.add({ ...before, ended: terminates });
    await closeScreen(screen);
  }

  // The details of people who have left can be read but not changed.
  const form = createForm(
    [...detailFields, ...personalFields].map(field => ({ ...field, isReadOnly: () => !isActive() })),
  );
  form.openDraft(`colleague ${id}`, formValuesOf(colleague));
  const details = formScreen({
    title: '',
    form,
    editsRecord: true,
    async save(entered) {
      const saved = await saveDetails(id, entered, form.changed());
      if (saved) staff.change(colleague, saved);
      return saved;
    },
    // Nobody can terminate themselves.
    belowFields: () =>
      id === account.member
        ? ''
        : html`<button type="button" class="main ${isActive() ? 'ends' : 'soft'}" @click=${terminateOrReappoint}>${
            isActive() ? 'Terminate' : 'ReAppoint'
          }</button>`,
  });
  const readDocuments = async () => (await readDetails(colleague))?.documents;
  const screen = memberScreen({
    title: 'Staff Details',
    top: () => portrait(current(), uploadModules.staffPhoto, photo => staff.change(colleague, { photo })),
    tabs: {
      Details: { ...details, actions: () => (isActive() ? details.actions!() : []) },
      'Assign Access': isAdministrator ? administratorsAccess : accessTab(id, rights),
      Documents: documentsTab(id, uploadModules.staffDocuments, documents, readDocuments),
    },
  });
  return screen;
}
async function openColleague(colleague: Colleague) {
  const reply = await readDetails(colleague);
  if (!reply) return;
  staff.markOpened(colleague);
  go(colleagueScreen(colleague, reply), colleague.id);
}

const newColleagueForm = createForm([
  nameField,
  { ...phoneField, label: 'Number', placeholder: 'Mobile' },
  otherPhoneField,
  mailField,
  { name: 'gender', label: 'Gender', kind: 'select', options: genders, initialValue: 'M', isShown: () => isSchool },
  { ...dateOfBirth, isShown: () => isSchool },
  { ...bloodGroup, isShown: () => isSchool },
]);
newColleagueForm.openDraft('colleague');
function addColleague() {
  let added: Colleague | undefined;
  staff.markOpened();
  go(
    formScreen({
      title: 'Staff Details',
      form: newColleagueForm,
      closesAfterSave: true,
      keepsDraft: true,
      async save({ name, phone, other, ...entered }) {
        const phones = joinPhones(phone, other);
        const call = server.addColleague({ ...splitName(name), ...entered, phones }, newColleagueForm);
        // The server refuses a second person with the same name and number. Somebody else in the office may have just
        // added the first, so the list is loaded again.
        const saved = await ask(call, { successText: texts.added, onFailure: staff.refresh });
        if (!saved) return false;
        added = {
          id: String(saved.id),
          ended: false,
          photo: null,
          mother: null,
          father: null,
          address: null,
          postcode: null,
          isAdministrator: null,
          ...entered,
          name,
          phone,
          other,
        };
        staff.add(added);
        return true;
      },
      afterLeaving: () => {
        if (added) void openColleague(added);
      },
    }),
  );
}
