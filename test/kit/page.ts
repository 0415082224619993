/**
 * A page that shows every component of `client/kit`, to try it and to copy how it is used. `npm run kit` serves the
 * page. Each file of the kit begins with a short example. The files, by purpose:
 *
 * forms             form, form-screen, fields, keypad, composer (a text with files)
 * lists             records, pages (ten rows at a time), names (added and renamed in place), linker (two lists), notes
 * tables            record-table, people-sheet (attendance), score-grid (marks and ratings)
 * above a list      tabs, period (a day or a month), search, filter
 * empty lists       no-rows, blank (while the list loads)
 * texts             messages, amounts, dates, dateblock, richtext, attachments
 * state and calls   draw (state, and drawing it), ask (calls the server and shows how the call has ended)
 * screens           screens, layers (questions, menus and overlays)
 *
 * `floating.ts` beside this file has tips and effects that no screen of the app uses.
 */
import '../../client/kit/page.css';
import { html } from 'lit-html';
import { amount } from '../../client/kit/amounts.ts';
import { ask } from '../../client/kit/ask.ts';
import { showAttachments } from '../../client/kit/attachments.ts';
import { avatar, hueStyle } from '../../client/kit/avatar.ts';
import { blankRows } from '../../client/kit/blank.ts';
import { createComposer } from '../../client/kit/composer.ts';
import { store, wait } from '../../client/kit/draw.ts';
import { filterSelect } from '../../client/kit/filter.ts';
import { foldedRow } from '../../client/kit/fold.ts';
import { createForm } from '../../client/kit/form.ts';
import { formScreen } from '../../client/kit/form-screen.ts';
import { icon } from '../../client/kit/icons.ts';
import { keypad, quickTexts } from '../../client/kit/keypad.ts';
import { createLinker } from '../../client/kit/linker.ts';
import { say, texts } from '../../client/kit/messages.ts';
import { createNames } from '../../client/kit/names.ts';
import { noRows, notLoaded } from '../../client/kit/no-rows.ts';
import { noteList } from '../../client/kit/notes.ts';
import { startPage } from '../../client/kit/page.ts';
import { createPages } from '../../client/kit/pages.ts';
import { createPeopleSheet } from '../../client/kit/people-sheet.ts';
import { dayOf, monthOf, periodBar } from '../../client/kit/period.ts';
import { recordTable } from '../../client/kit/record-table.ts';
import { createRecords, dial, recordRow } from '../../client/kit/records.ts';
import { richText } from '../../client/kit/richtext.ts';
import { createScoreGrid } from '../../client/kit/score-grid.ts';
import type { Pad } from '../../client/kit/scores.ts';
import { go, goBack, goHome, type Screen, showConfirm, showMenu, showOverlay } from '../../client/kit/screens.ts';
import { nameContains } from '../../client/kit/search.ts';
import { searchScreen } from '../../client/kit/search-screen.ts';
import { labelledSwitch, tabBar } from '../../client/kit/tabs.ts';
import { asWork, Refused } from '../../client/remote/client.ts';
import { commonCodes } from '../../contract/codes.ts';
import { pageSize } from '../../contract/pages.ts';
import { digits, mail, mobile, money, past, personName, required, text } from '../../contract/rules.ts';
import { openFloating } from './floating.ts';

const state = store({
  answer: '',
  /** What the form has saved, as JSON. */
  savedEntry: '',
  refreshCount: 0,
  subjectsLoaded: false,
  /** What the list "Pages" shows: "all" rows, "none", or that it could not be loaded, "fails". */
  filter: 'all',
  /** The day or month above the list "Records". */
  period: dayOf('2020-01-31'),
});

/* This page has no server. These are the replies to a call that went well and to one that was refused. */
const successReply = () => asWork(wait(200).then(() => ({})));
const refusal = (code: number, reason = '') => asWork<never>(Promise.reject(new Refused(code, { reason })));

const subjects = [
  { value: '1', label: 'English' },
  { value: '2', label: 'Science' },
  { value: '3', label: 'History' },
];
/** The numbers in the rules are the least and the most letters that a text may have. */
const form = createForm([
  { name: 'name', label: 'Name', rule: personName(1, 80) },
  { name: 'phone', label: 'Ph No.', kind: 'phone', rule: mobile(0, 10) },
  { name: 'mail', label: 'E-mail', kind: 'mail', rule: mail() },
  { name: 'born', label: 'Born', kind: 'date', rule: past },
  { name: 'amount', label: 'Amount', kind: 'amount', rule: money(1, 12) },
  { name: 'remark', label: 'Remark', rule: text(0, 50) },
  {
    name: 'subject',
    label: 'Subject',
    kind: 'select',
    rule: required,
    options: () => (state.subjectsLoaded ? subjects : undefined),
  },
  { name: 'also', label: 'Also', kind: 'several', options: subjects },
  {
    name: 'mode',
    label: 'Mode',
    kind: 'choice',
    initialValue: 'cash',
    keptAfterSave: true,
    options: [
      { value: 'cash', label: 'Cash' },
      { value: 'cheque', label: 'Cheque' },
    ],
  },
  {
    name: 'number',
    label: 'Cheque number',
    kind: 'number',
    rule: digits(6, 6),
    isShown: ({ mode }) => mode === 'cheque',
  },
  { name: 'text', label: 'Message', kind: 'area' },
  { name: 'agreed', label: 'Send a receipt', kind: 'check' },
  {
    name: 'total',
    label: 'With 10 % fee',
    kind: 'fixed',
    computed: ({ amount }) => (amount ? `${Number(amount) * 1.1}` : ''),
  },
]);
function findSubject() {
  const search = store({ text: '' });
  const matches = () => subjects.filter(({ label }) => search.text && nameContains(label, search.text));
  go(
    searchScreen({
      placeholder: 'A part of the name',
      onChange: text => {
        search.text = text;
      },
      view: () => html`<ul class="list">${matches().map(({ label }) => recordRow({ title: label }))}</ul>`,
    }),
  );
}
const formView = formScreen({
  title: 'Form',
  form,
  belowFields:
    () => html`<div class="pad-and-texts">${keypad(form, 'amount')}${quickTexts(form, 'remark', ['Food', 'Travel', 'Rent'])}</div>
    <output>${state.savedEntry}</output>`,
  async save(entry) {
    // This page has no message for the code 33.
    if (entry.name === 'Nobody') return ask(refusal(33));
    state.savedEntry = JSON.stringify(entry);
    say(texts.submitted);
    return true;
  },
});
function openForm() {
  go(formView);
  // The subjects arrive a moment later, as they would from a server.
  setTimeout(() => {
    state.subjectsLoaded = true;
  }, 300);
}

/** The rows of the screen "Pages", from "Record 23" down to "Record 1". */
const pagedRecords = Array.from({ length: 23 }, (_, index) => ({ id: `${23 - index}`, name: `Record ${23 - index}` }));
const paged = createPages({
  opensEmpty: true,
  count: async () => {
    await wait(150);
    if (state.filter === 'fails') return refusal(commonCodes.serverFailed);
    return { count: state.filter === 'none' ? 0 : pagedRecords.length };
  },
  async page({ direction, anchor }) {
    await wait(150);
    // `anchor` is the id of the first row on view for a newer page, and of the last one for an older page.
    const anchorIndex = pagedRecords.findIndex(({ id }) => id === anchor);
    const start = { first: 0, newer: anchorIndex - pageSize, older: anchorIndex + 1 }[direction];
    return { rows: pagedRecords.slice(Math.max(0, start), start + pageSize) };
  },
});
const pagesScreen: Screen = {
  title: 'Pages',
  view: () => html`
    <div class="filters">${['all', 'none', 'fails'].map(
      filter =>
        html`<button class="chip" aria-pressed=${state.filter === filter} @click=${() => {
          state.filter = filter;
          return paged.refresh();
        }}>${filter}</button>`,
    )}</div>
    ${paged.view(
      row => html`<li class="row"><span class="text"><b>${row.name}</b></span>
      <button class="tool" aria-label="Delete ${row.name}" @click=${() => paged.remove(row)}>${icon('bin')}</button></li>`,
      {
        whenEmpty: { text: 'Nothing booked on this day', hint: 'Choose another day, or book an entry.' },
      },
    )}`,
};
async function openPages() {
  if (await paged.open()) go(pagesScreen);
}

const listRows = Array.from({ length: 200 }, (_, index) => `Row ${index + 1}`);
const listScreen: Screen = {
  title: 'List',
  view: () =>
    html`<ul class="list">${listRows.map(
      row => html`<li><button class="row" @click=${() => go(detailScreen(row))}>
      ${avatar(row)}<span class="text"><b>${row}</b><small>Tap to open</small></span><span class="badge">3</span></button></li>`,
    )}</ul>`,
};
const detailScreen = (title: string): Screen => ({
  title,
  view: () => html`<div class="form"><button class="main" @click=${goHome}>Home</button>
    <button class="main" @click=${() => goBack()}>Go back</button></div>`,
});

const classes = createNames<{ id: string; name: string; open: boolean }>({
  rowKind: 'Class',
  extraFields: [
    {
      name: 'level',
      label: 'Stands for',
      kind: 'select',
      initialValue: '1',
      options: ['Class 6', 'Class 7', 'Class 8'].map((label, index) => ({ value: `${index + 1}`, label })),
    },
  ],
  add: async name => (await ask(successReply(), { coversPage: true })) && { id: name, name, open: false },
  rename: (_, name) =>
    ask(name === 'taken' ? refusal(commonCodes.withReason, 'Duplicate Record Error') : successReply(), {
      coversPage: true,
    }),
  remove: () => ask(successReply(), { coversPage: true, successText: texts.deleted }),
  switches: [{ label: 'Open', isOn: row => row.open, flip: async row => ({ open: !row.open }) }],
});
async function openNames() {
  await classes.load(async () => [{ id: '8', name: '8', open: true }]);
  go({ title: 'Names', hidesMenu: true, view: classes.view });
}

const students = ['Meera Das', 'Kiran Das', 'Nina Paul', 'Tara Sen'].map((name, index) => ({ id: `${index}`, name }));
/** Has two boxes for each student. The second argument names those that read "A", absent, when they have no tick. */
const sheet = createPeopleSheet({ present: 'A/P', late: 'L' }, ['present']);
function openSheet() {
  sheet.fill(
    students.map(({ id, name }) => ({
      id,
      name,
      ticks: { present: name !== 'Kiran Das' },
      awayReason: name === 'Kiran Das' ? 'Fever (Till 03-Jul-2019)' : undefined,
      locked: name === 'Tara Sen' ? ['late'] : [],
    })),
  );
  go({ title: 'Sheet', hidesMenu: true, view: () => sheet.view({ notice: 'The Attendance is already taken' }) });
}
const ratedAreas = ['Enthusiastic', 'Manners', 'Neatness', 'Reading'];
const marksGrid = createScoreGrid();
const gradesGrid = createScoreGrid();
const ratingsGrid = createScoreGrid();
/** Opens a grid without scores. `pad` says which keys the pad below it has. */
function openScores(title: string, grid: typeof marksGrid, columns: string[], pad: Pad) {
  grid.fill(students.map(student => ({ ...student, cells: columns.map(() => '') })));
  go({ title, hidesMenu: true, view: () => grid.view(columns, pad) });
}
const clubs = createLinker({
  linkedHeading: 'Added Clubs',
  othersHeading: 'All Clubs',
  hasSearchBox: true,
  add: ({ id }) => asWork(Promise.resolve({ key: id })),
  remove: () => successReply(),
});
const openClubs = () =>
  clubs.open(
    'Clubs',
    // The first club is linked already.
    ['Chess', 'Drama', 'Robots'].map((name, index) => ({ name, id: name, key: name, linkKey: index ? null : name })),
  );

interface Student {
  id: string;
  name: string;
  due: number;
  paid: number;
  phone?: string;
  hasLeft?: boolean;
  active?: boolean;
}
const studentsWithDues: Student[] = [
  { id: '1', name: 'Meera Das', due: 12500, paid: 12500, phone: '9000000003', active: true },
  { id: '2', name: 'Kiran Das', due: 14000, paid: 9500.5 },
  { id: '3', name: 'Nina Paul', due: 14000, paid: 0, hasLeft: true },
];
const studentRecords = createRecords<Student>();
function studentRow(student: Student) {
  const flipActive = () => studentRecords.save(student, { active: !student.active }, successReply());
  return recordRow({
    title: student.name,
    note: student.phone ?? 'No number',
    beforeTitle: avatar(student.name),
    isCrossedOut: student.hasLeft,
    isMarked: student.id === studentRecords.state.openedId,
    open: () => studentRecords.markOpened(student),
    afterTitle: html`${dial(student.name, student.phone)}
      ${labelledSwitch('Active', !!student.active, flipActive, student.name)}`,
  });
}
const takeNinaBack = () =>
  studentRecords.save(studentsWithDues[2]!, { hasLeft: false }, successReply(), 'Termination Reverted Successfully');
const recordsScreen: Screen = {
  title: 'Records',
  view: () => html`
    ${periodBar(state.period, period => {
      state.period = period;
    })}
    ${studentRecords.view(studentRow, {
      label: 'People',
      tabs: { Here: student => !student.hasLeft, Left: student => !!student.hasLeft },
      whenEmpty: { text: 'Nobody has left' },
    })}
    <button class="quiet" @click=${() => {
      state.period = monthOf(state.period.from);
    }}>Whole month</button>
    <button class="quiet" @click=${takeNinaBack}>Take Nina back</button>
    <h2 class="section">A table as records</h2>
    ${recordTable(
      studentsWithDues,
      {
        Name: ({ name }) => name,
        Due: ({ due }) => amount(due),
        Paid: ({ paid }) => amount(paid),
        Balance: ({ due, paid }) => html`<span class=${due > paid ? 'is-bad' : 'is-good'}>${amount(due - paid)}</span>`,
      },
      ({ hasLeft }) => !!hasLeft,
    )}`,
};
async function openRecords() {
  await studentRecords.load(async () => studentsWithDues);
  go(recordsScreen);
}

/** This page has no server, so the upload of a file fails and the composer offers to try again. */
const composer = createComposer({ module: 'KIT', placeholder: 'Type a message' });
const receivedFiles = ['Plan.pdf', 'Song.mp3'].map((name, index) => ({
  id: `f${index}`,
  name,
  size: 48_000,
  duration: '',
}));

const figures = { Students: '412', Dues: '25 K', Present: '96 %', Enquiries: '7' };
/** Shows the small parts of screens side by side. The tabs and filters do nothing here. */
const piecesScreen: Screen = {
  title: 'Pieces',
  view: () => html`
    <ul class="figures">${Object.entries(figures).map(
      ([label, figure]) => html`<li><span><b>${figure}</b>${label}</span></li>`,
    )}</ul>
    ${tabBar(['Today', 'Month', 'Year'], 'Today', () => {})}
    <div class="narrows">${['Class', 'Subject'].map(label => filterSelect(label, new Map([['1', `${label} 1`]]), '', () => {}))}</div>
    <ul class="list">
      <li class="row">${avatar('7 B')}<span class="text"><b>7 B</b><small>A state is a tag</small></span><span class="tag good">Paid</span></li>
      <li class="row">${avatar('8 A')}<span class="text"><b>8 A</b><small>Soon or partly</small></span><span class="tag warn">Due</span></li>
      <li class="row">${avatar('10')}<span class="text"><b>10</b><small>Wrong or late</small></span><span class="tag bad">Overdue</span></li>
      <li class="row">${avatar('Science')}<span class="text"><b>Science</b><small>A name of its own colour</small></span><span
        class="tag tone" style=${hueStyle('Science')}>Science</span></li>
    </ul>
    <h2 class="section">Texts that open</h2>
    <ul class="list">${foldedRow({
      key: 'kit',
      date: '2026-12-21',
      text: 'Parents are invited to the annual day on Saturday.\nThe gate opens at nine.',
      note: 'Used 30, balance 940',
    })}</ul>
    <h2 class="section">A card</h2>
    <div class="form"><div class="card">One thing and what belongs to it.</div>
      <div class="choices"><button class="chip" aria-pressed="true">On</button><button class="chip" aria-pressed="false">Off</button></div>
      <button class="main">Main</button><button class="main soft">Soft</button><button class="main danger">Danger</button>
      <button class="quiet">Quiet</button></div>
    <h2 class="section">Text and files to send</h2>
    <div class="form">${composer.view()}</div>
    <h2 class="section">Files that came</h2>
    <div class="form">${showAttachments(receivedFiles)}</div>
    <div class="form">${noteList('What people wrote', [
      { title: 'Isha Nair', text: 'Six of us would like a chess club.', time: '2026-12-21' },
    ])}</div>
    <h2 class="section">A list that is loading, is empty, or could not be loaded</h2>
    ${blankRows('Loading', 3)}
    ${noRows('people', { text: 'No students yet', hint: 'Admit the first one.' })}
    ${notLoaded(() => say('Tried again', 'note'))}`,
};

async function askQuestion() {
  state.answer = (await showConfirm()) ? 'yes' : 'no';
}
const showOptions = () =>
  showMenu([
    { label: 'Edit', run: () => openForm() },
    {
      label: 'Delete',
      danger: true,
      confirm: 'Delete this row ?',
      run: () => {
        state.answer = 'deleted';
      },
    },
    // An entry that doesn't apply at the moment is false, and isn't shown.
    false,
  ]);
function openOverlay() {
  const close = showOverlay(
    'Overlay',
    () => html`<div class="form"><p>Taps beside this box close it.</p>
      <button class="main" data-focus @click=${() => close()}>Done</button></div>`,
  );
}

const faultyScreen: Screen = {
  title: 'Fault',
  view() {
    throw new Error('A view that throws');
  },
};

/** Calls that end in different ways, to see the message that `ask` shows for each. */
const calls: [label: string, run: () => Promise<unknown>][] = [
  ['Call that goes well', () => ask(asWork(wait(400)), { successText: texts.updated, coversPage: true })],
  ['Call without the right', () => ask(refusal(commonCodes.notAllowed))],
  ['Call with a warning', () => ask(refusal(commonCodes.withReason, 'Already taken today'))],
  ['Call with an unknown code', () => ask(refusal(777))],
];

/** The rows of the first screen. */
const entries: [label: string, open: () => unknown][] = [
  ['Form', () => openForm()],
  ['List', () => go(listScreen)],
  ['Pages', openPages],
  ['Records', openRecords],
  ['Names', openNames],
  ['Two lists', openClubs],
  ['Sheet', openSheet],
  ['Marks', () => openScores('Marks', marksGrid, ['Marks'], { maximum: 100 })],
  ['Grades', () => openScores('Grades', gradesGrid, ['Grade'], { grades: ['A1', 'A2', 'B1', 'B2', 'C'] })],
  ['Ratings', () => openScores('Ratings', ratingsGrid, ratedAreas, { ratedAreas })],
  ['Search', findSubject],
  ['Pieces', () => go(piecesScreen)],
  ['Question', askQuestion],
  ['Options', showOptions],
  ['Overlay', openOverlay],
  ['Floating', openFloating],
  ['Screen with a fault', () => go(faultyScreen)],
  ...calls,
];

const textWithMarkup = 'See www.example.org, <b>bold</b>, <script>alert(1)</script> and a < b & c';

startPage({
  frame: 'kit',
  menuItem: 'Kit',
  // A test calls these as the shell would, to see that the page survives a callback that fails.
  callbacks: {
    refresh: () => {
      state.refreshCount++;
    },
    broken: () => {
      throw new Error('A callback that throws');
    },
  },
  home: {
    title: 'Kit',
    view: () => html`<ul class="list">${entries.map(
      ([label, open]) =>
        html`<li><button class="row" @click=${open}><span class="text"><b>${label}</b></span>${icon('next')}</button></li>`,
    )}</ul>
    <div class="form">
      <p>${richText(textWithMarkup, { markup: true })}</p>
      <p>Answer: <output>${state.answer}</output> Refreshed: ${state.refreshCount}</p>
      <div class="nothing">${icon('chat')}<b>Nothing here yet</b><p>An empty state says what to do.</p></div>
    </div>`,
  },
});
