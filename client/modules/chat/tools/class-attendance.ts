/** The sheet for today's attendance of a class. Coaching institutes have a sheet for each subject. */
import { html } from 'lit-html';
import { type DaysFormat, letterOn } from '../../../../contract/days.ts';
import { type SubjectSheet, subjectAttendanceService } from '../../../../contract/services/attendance.ts';
import { serviceOf } from '../../../frame/server.ts';
import { isSchool } from '../../../frame/session.ts';
import { ask } from '../../../kit/ask.ts';
import { dateText, plusDays, schoolDay } from '../../../kit/dates.ts';
import { store } from '../../../kit/draw.ts';
import { createForm } from '../../../kit/form.ts';
import { texts } from '../../../kit/messages.ts';
import { notLoaded } from '../../../kit/no-rows.ts';
import { createPeopleSheet, type SheetRow } from '../../../kit/people-sheet.ts';
import { go, isOnTop, type Screen } from '../../../kit/screens.ts';
import { optionsOf } from '../../../kit/select.ts';
import { chat, type Group } from '../state.ts';
import {
  alreadyTaken,
  attendanceParameters,
  createTodaysSheet,
  noStudentsYet,
  server,
  sheetParameters,
} from './sheets.ts';

const subjectAttendance = serviceOf(subjectAttendanceService);
type Subject = ReturnType<typeof optionsOf>[number];

/** The boxes that are ticked for a day's letter: absent, present or late. */
const ticksByLetter: Record<string, { present?: true; late?: true }> = {
  A: {},
  P: { present: true },
  L: { present: true, late: true },
};
/** The letter that stands for the ticked boxes. */
function letterOfTicks({ ticks }: SheetRow<'present' | 'late'>) {
  if (ticks.late) return 'L';
  return ticks.present ? 'P' : 'A';
}
/** A student on the sheet. The sheet of a school has the same rows as a `SubjectSheet`. */
type Person = SubjectSheet['people'][number];
/** The format of the attendance texts that this kind of institute gets. */
const format: DaysFormat = isSchool ? 'sheet' : 'stored';
/** The running academic session, with the class or section of the sheet. */
const runningSession = ({ sessions }: SubjectSheet) => sessions[0]!;
/** The letter that a student's attendance has for a day, by default for today. */
const letterOf = ({ days }: Person, loaded: SubjectSheet, day = schoolDay()) =>
  letterOn(days, day, runningSession(loaded).starts, format);
/** Whether the attendance of a student was taken on a day, by default today. */
const isMarked = (person: Person, loaded: SubjectSheet, day?: string) => letterOf(person, loaded, day) in ticksByLetter;

const reasonOf = ({ from, to, reason }: SubjectSheet['leaves'][number]) =>
  from === to ? reason : `${reason} (Till ${dateText(to)})`;
function rowOf(person: Person, loaded: SubjectSheet) {
  const { id, name } = person;
  const leave = loaded.leaves.find(leave => leave.id === id);
  return {
    id,
    name,
    // Until attendance is taken, everybody who is not on leave is ticked as present.
    ticks: ticksByLetter[letterOf(person, loaded)] ?? { present: !leave },
    awayReason: leave && reasonOf(leave),
  };
}

/**
 * The columns that a wide screen shows before today's boxes: the last seven days on which attendance was taken. Each
 * column is a function that returns the letter of a row.
 */
function earlierDays(loaded: SubjectSheet) {
  const lastMonth = Array.from({ length: 30 }, (_, index) => plusDays(schoolDay(), -(index + 1)));
  const wasTaken = (day: string) => loaded.people.some(person => isMarked(person, loaded, day));
  const days = lastMonth.filter(wasTaken).slice(0, 7).reverse();
  const people = new Map(loaded.people.map(person => [person.id, person]));
  return Object.fromEntries(
    days.map(day => [dateText(day, 'dd Mmm'), ({ id }: { id: string }) => letterOf(people.get(id)!, loaded, day)]),
  );
}

/**
 * Creates the screen of a group. In a school the caller loads the sheet and shows it; in a coaching institute the
 * screen loads the sheet of the subject that the person chooses.
 */
function createScreen(
  group: Group,
  { marksLate = true, subjects = [] }: { marksLate?: boolean; subjects?: Subject[] },
) {
  const state = store({ failed: false });
  /** The boxes that show an "A" while they are not ticked. */
  const presenceBoxes = ['present'] as const;
  const sheet = createPeopleSheet({ present: 'A/P', late: 'L' }, presenceBoxes);
  const choice = createForm([
    {
      name: 'subject',
      label: 'Subject',
      kind: 'select',
      options: subjects,
      onChange: () => {
        void loadSubjectSheet();
      },
    },
  ]);
  const chosenSubject = () => choice.values.subject;
  const askSubjectSheet = () => subjectAttendance.subjectSheet({ ...sheetParameters(group), subject: chosenSubject() });
  const today = createTodaysSheet<Person, SubjectSheet, SheetRow<'present' | 'late'>>({
    group,
    sheet,
    rowOf,
    isMarked,
    subject: chosenSubject,
    load: () => (isSchool ? server.classSheet(sheetParameters(group)) : askSubjectSheet()),
    isOnView: () => isOnTop(screen),
  });
  /** Loads the sheet of the chosen subject. The previous subject's sheet is removed at once, even if the call fails. */
  async function loadSubjectSheet() {
    const subject = chosenSubject();
    today.clear();
    state.failed = false;
    if (!subject) return;
    const reply = await ask(askSubjectSheet(), { coversPage: true });
    if (subject !== chosenSubject()) return;
    if (reply) today.show(reply);
    else state.failed = true;
  }

  async function save() {
    const prepared = await today.prepareSave();
    if (!prepared) return;
    const { loaded, people, rows, markSaved } = prepared;
    const { taken } = today.state;
    const rowsWith = (letter: string) => rows.filter(row => letterOfTicks(row) === letter);
    const absent = rowsWith('A');
    const present = rowsWith('P');
    const late = rowsWith('L');
    // The lists of absent, present and late students repeat the letters. When today's attendance is only corrected, a
    // coaching institute sends them empty. A school always fills them, and sends `notify: false` for a correction.
    const fillsLists = isSchool || !taken;
    const ids = (students: typeof rows) => (fillsLists ? students.map(({ id }) => id) : []);
    // A name can have a roll number behind it, "Meera Das - 12", which is not sent.
    const names = (students: typeof rows) => (fillsLists ? students.map(({ name }) => name.split('-')[0]!.trim()) : []);
    // `place` is the id of the class or section. Attendance is stored for it, not for the chat group.
    const { place, session, starts, className } = runningSession(loaded);
    const parameters = {
      ...attendanceParameters(people, rows.map(letterOfTicks), starts, format),
      group: place,
      session,
      className,
      type: group.type,
      absent: ids(absent),
      present: ids(present),
      late: ids(late),
      absentNames: names(absent),
      presentNames: names(present),
      lateNames: names(late),
    };
    const counts = { absentCount: absent.length, presentCount: present.length, lateCount: late.length };
    const subjectName = subjects.find(({ value }) => value === chosenSubject())?.label;
    const call = isSchool
      ? server.saveClassSheet({ ...parameters, ...counts, notify: !taken })
      : subjectAttendance.saveSubjectSheet({ ...parameters, subject: chosenSubject(), subjectName });
    if (await ask<unknown>(call, { successText: texts.saved })) markSaved();
  }

  function peopleView() {
    const { loaded, taken } = today.state;
    return sheet.view({
      notice: taken ? alreadyTaken : undefined,
      boxes: marksLate ? ['present', 'late'] : ['present'],
      whenEmpty: noStudentsYet,
      earlierDays: WEB && loaded ? earlierDays(loaded) : undefined,
    });
  }
  function subjectSheetView() {
    if (today.state.loaded) return peopleView();
    return state.failed ? notLoaded(loadSubjectSheet) : '';
  }
  const screen: Screen = {
    title: isSchool ? `Att (${group.name})` : group.name,
    hidesMenu: true,
    needsWholeWidth: true,
    purpose: () =>
      sheet.state.rows?.length ? `Tap A/P for who is absent${marksLate ? ', L for who is late' : ''}` : undefined,
    actions: () => [{ label: 'Save', run: save }],
    mayLeave: today.mayLeave,
    afterLeaving: today.afterLeaving,
    view() {
      return isSchool ? peopleView() : html`<div class="form">${choice.fields()}</div>${subjectSheetView()}`;
    },
  };
  return { screen, show: today.show };
}

export async function takeAttendance(group: Group) {
  if (!isSchool) return takeSubjectAttendance(group);
  const reply = await ask(server.classSheet(sheetParameters(group)), { coversPage: true });
  if (!reply) return;
  const { screen, show } = createScreen(group, { marksLate: reply.marksLate });
  show(reply);
  go(screen);
}
async function takeSubjectAttendance(group: Group) {
  const call = chat.subjects({ group: group.key, type: group.type });
  const reply = await ask(call, { coversPage: true });
  if (reply) go(createScreen(group, { subjects: optionsOf(reply.subjects) }).screen);
}
