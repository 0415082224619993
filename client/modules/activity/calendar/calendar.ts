/** The office edits the institute's calendar here, one year at a time. */
import { html } from 'lit-html';
import { required, text } from '../../../../contract/rules.ts';
import type { RowOf } from '../../../../contract/service.ts';
import { calendarService } from '../../../../contract/services/calendar.ts';
import { serviceOf } from '../../../frame/server.ts';
import { ask } from '../../../kit/ask.ts';
import { dayCell } from '../../../kit/dateblock.ts';
import { dateText, schoolDay } from '../../../kit/dates.ts';
import { store } from '../../../kit/draw.ts';
import { createForm } from '../../../kit/form.ts';
import { formScreen } from '../../../kit/form-screen.ts';
import { texts } from '../../../kit/messages.ts';
import { mayTakeFromOthers, sureFor } from '../../../kit/reach.ts';
import { createRecords, recordRow } from '../../../kit/records.ts';
import { go, optionsButton, type Screen, showMenu } from '../../../kit/screens.ts';
import { optionsFromLabels } from '../../../kit/select.ts';
import { labelledSwitch, switchButton } from '../../../kit/tabs.ts';
import { unwritten } from '../../../remote/client.ts';
import { refreshDashboard } from '../dashboard/dashboard.ts';

const server = serviceOf(calendarService);
type Entry = RowOf<typeof calendarService, 'entries', 'entries'>;

const entries = createRecords<Entry>();
const state = store({ year: '' });
const loadYear = () =>
  entries.load(async () => (await ask(server.entries({ year: state.year }), { coversPage: true }))?.entries);

const typeNames = { holiday: 'Holiday', event: 'Event', workingDay: 'Working Day' } as const;
const createEntryForm = () =>
  createForm([
    {
      name: 'type',
      label: 'Type',
      kind: 'choice',
      initialValue: 'holiday',
      options: optionsFromLabels(typeNames),
      oldDraftValues: { H: 'holiday', E: 'event', W: 'workingDay' },
    },
    { name: 'name', label: 'Name', rule: text(1, 50) },
    { name: 'starts', label: 'Start Date', kind: 'date', rule: required },
    {
      name: 'ends',
      label: 'End Date',
      kind: 'date',
      rule: required,
      check: (ends, { starts = '' }) => (ends < starts ? 'End date must be greater/equal' : undefined),
    },
    {
      name: 'reach',
      label: 'Applicable',
      kind: 'choice',
      initialValue: 'branch',
      options: optionsFromLabels({ branch: 'Branch', institute: 'Organization' }),
      oldDraftValues: { B: 'branch', O: 'institute' },
    },
    {
      name: 'audience',
      label: 'For',
      kind: 'choice',
      initialValue: 'everybody',
      options: optionsFromLabels({ everybody: 'All', staff: 'Teachers', students: 'Students' }),
      oldDraftValues: { A: 'everybody', T: 'staff', S: 'students' },
    },
  ]);
/** Opens the form to change an existing entry, or without one to add entries. */
function openForm(existing?: Entry) {
  const form = createEntryForm();
  if (existing) {
    // `website` is no field of the form: the list has a switch for it.
    const { id, website, ...values } = existing;
    form.openDraft(`calendar ${id}`, values);
  } else form.openDraft('calendar new');
  go(
    formScreen({
      title: 'Add Holidays / Events',
      form,
      closesAfterSave: !!existing,
      async save(entry) {
        if (existing && !(await mayTakeFromOthers(existing.name, existing.reach, entry.reach))) return false;
        // After the save, the list shows a year that has the entry. For a new entry it does so after a failure too: the
        // server may have saved the entry, and only the answer was lost.
        const firstYear = entry.starts.slice(0, 4);
        const lastYear = entry.ends.slice(0, 4);
        const isInShownYear = firstYear <= state.year && state.year <= lastYear;
        const showYear = () => (isInShownYear ? entries.refresh() : openYear(firstYear));
        const change = ({ id }: Entry) => {
          const call = server.changeEntry({ entry: id, ...entry, changed: form.changed() });
          return ask(call, { successText: texts.updated });
        };
        const add = () => ask(server.addEntry(entry, form), { successText: texts.added, onFailure: showYear });
        const saved = await (existing ? change(existing) : add());
        if (!saved) return false;
        // With another type the entry may be missing from the open tab.
        if (existing && existing.type !== entry.type) entries.state.tab = 'All';
        await Promise.all([showYear(), refreshDashboard()]);
        return true;
      },
    }),
  );
}
async function deleteEntry(entry: Entry) {
  if (!(await ask(server.deleteEntry({ entry: entry.id }), { successText: texts.deleted }))) return;
  entries.remove(entry);
  await refreshDashboard();
}
/** Sends an SMS about an entry. `confirmed` is always true, because the menu asks the person before. */
const sendSms = ({ name, starts, ends, audience, type, reach }: Entry) =>
  ask(server.announceEntry({ name, starts, ends, audience, type, reach, confirmed: true }, unwritten), {
    successText: 'SMS Sent Successfully',
  });
const showOptions = (entry: Entry) =>
  showMenu(
    [
      { label: 'Edit', run: () => openForm(entry) },
      { label: 'Send SMS', run: () => sendSms(entry), confirm: sureFor(entry.reach) },
      { label: 'Delete', run: () => deleteEntry(entry), confirm: sureFor(entry.reach), danger: true },
    ],
    entry.name,
  );
const switchWebsite = (entry: Entry) => {
  const website = !entry.website;
  return entries.save(entry, { website }, server.showEntryOnWebsite({ entry: entry.id, shown: website }));
};

const shortDay = (date: string) => dateText(date, 'dd Mmm');
const optionsButtonOf = (entry: Entry) => optionsButton(entry.name, () => showOptions(entry));
const columns = {
  Name: ({ name }: Entry) => name,
  Type: ({ type }: Entry) => typeNames[type],
  From: ({ starts }: Entry) => dayCell(starts),
  To: ({ ends }: Entry) => dayCell(ends),
  Website: (entry: Entry) => switchButton(`On website, ${entry.name}`, entry.website, () => switchWebsite(entry)),
  '': optionsButtonOf,
};
const entryRow = (entry: Entry) => {
  const { name, type, starts, ends, reach } = entry;
  const websiteSwitch = labelledSwitch('On website', entry.website, () => switchWebsite(entry), name);
  const days = ends === starts ? shortDay(starts) : `${shortDay(starts)} to ${shortDay(ends)}`;
  return recordRow({
    title: name,
    note: `${typeNames[type]}, ${days}${reach === 'institute' ? ' · All branches' : ''}`,
    afterTitle: html`${websiteSwitch}${optionsButtonOf(entry)}`,
  });
};

/** Next year, this year and last year. */
const years = () => [1, 0, -1].map(difference => String(Number(schoolDay().slice(0, 4)) + difference));
const openYear = (year: string) => {
  state.year = year;
  entries.state.tab = 'All';
  return loadYear();
};
const screen: Screen = {
  title: 'Calendar',
  actions: () => [{ label: 'Add', icon: 'plus', run: () => openForm() }],
  view: () => html`
    <div class="filters choices" role="radiogroup" aria-label="Year">${years().map(
      year =>
        html`<button role="radio" aria-checked=${year === state.year} @click=${() => openYear(year)}>${year}</button>`,
    )}</div>
    ${entries.view(entryRow, {
      label: 'Calendar',
      icon: 'calendar',
      table: WEB && { columns },
      tabs: {
        All: () => true,
        Holiday: ({ type }) => type === 'holiday',
        Event: ({ type }) => type === 'event',
        'W.Day': ({ type }) => type === 'workingDay',
      },
      whenEmpty: {
        text: 'Nothing yet',
        hint: 'Holidays, events and working days stand on the home of everybody they are for.',
      },
    })}`,
};
export async function showCalendar() {
  if (await openYear(schoolDay().slice(0, 4))) go(screen);
}
