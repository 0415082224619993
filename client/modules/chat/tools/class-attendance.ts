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
import { say, texts } from '../../../kit/messages.ts';
import { notLoaded } from '../../../kit/no-rows.ts';
import { createPeopleSheet, type SheetRow } from '../../../kit/people-sheet.ts';
import { go, isOnTop, type Screen } from '../../../kit/screens.ts';
import { optionsOf } from '../../../kit/select.ts';
import type { Call } from '../../../remote/client.ts';
import { chat, type Group } from '../state.ts';
import { noSubjects } from '../texts.ts';
import {
  alreadyTaken,
  attendanceParameters,
  createTodaysSheet,
  noStudentsYet,
  type PreparedSave,
  server,
  sheetParameters,
} from './sheets.ts';

const subjectAttendance = serviceOf(subjectAttendanceService);
type Row = SheetRow<'present' | 'late'>;

/** The boxes that are ticked for a day's letter: absent, present or late. */
const ticksByLetter: Record<string, { present?: true; late?: true }> = {
  A: {},
  P: { present: true },
  L: { present: true, late: true },
};
/** The letter that stands for the ticked boxes. */
function letterOfTicks({ ticks }: Row) {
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

const idOf = ({ id }: Row) => id;
/** A name can have a roll number behind it, "Meera Das - 12", which is not sent. */
const sentNameOf = ({ name }: Row) => name.split('-')[0]!.trim();
/**
 * The parameters that schools and coaching institutes save. The server reads only the letters, and ignores the lists of
 * absent, present and late students. In a coaching institute these lists travel empty when today's attendance is
 * corrected.
 */
function parametersToSave(
  { loaded, people, rows, untappedRows }: PreparedSave<SubjectSheet, Person, Row>,
  { type, isCorrection }: { type: Group['type']; isCorrection: boolean },
) {
  // `place` is the id of the class or section. Attendance is stored for it, not for the chat group.
  const { place, session, starts, className } = runningSession(loaded);
  const listedRows = isSchool || !isCorrection ? rows : [];
  const rowsWith = (letter: string) => listedRows.filter(row => letterOfTicks(row) === letter);
  const absent = rowsWith('A');
  const present = rowsWith('P');
  const late = rowsWith('L');
  return {
    ...attendanceParameters(people, rows.map(letterOfTicks), starts, format),
    group: place,
    session,
    className,
    type,
    untapped: untappedRows.map(idOf),
    absent: absent.map(idOf),
    present: present.map(idOf),
    late: late.map(idOf),
    absentNames: absent.map(sentNameOf),
    presentNames: present.map(sentNameOf),
    lateNames: late.map(sentNameOf),
  };
}

/** What differs between the sheet of a class in a school and the sheet of a subject in a coaching institute. */
interface SheetOptions {
  /** Whether the sheet has boxes for students who came late. */
  marksLate: boolean;
  load(): Call<SubjectSheet>;
  save(
    parameters: ReturnType<typeof parametersToSave>,
    isCorrection: boolean,
  ): Call<{ isOutdated?: boolean | undefined }>;
  /** The id of the chosen subject. */
  subject?(): string;
  isOnView(): boolean;
}
function createStudentSheet(group: Group, { marksLate, save, ...options }: SheetOptions) {
  /** The boxes that show an "A" while they are not ticked. */
  const presenceBoxes = ['present'] as const;
  const sheet = createPeopleSheet({ present: 'A/P', late: 'L' }, presenceBoxes, { areOneValue: true });
  const today = createTodaysSheet<Person, SubjectSheet, Row>({ group, sheet, rowOf, isMarked, ...options });
  async function saveRows() {
    const prepared = await today.prepareSave();
    if (!prepared) return;
    const isCorrection = today.state.taken;
    const call = save(parametersToSave(prepared, { type: group.type, isCorrection }), isCorrection);
    const reply = await ask(call, { successText: texts.saved });
    if (!reply) return;
    prepared.markSaved();
    if (reply.isOutdated) await today.renew();
  }
  return {
    today,
    /** What the screens of both kinds of sheets have in common. */
    screenSettings: {
      hidesMenu: true,
      needsWholeWidth: true,
      subtitle: () =>
        sheet.state.rows?.length ? `Tap A/P for who is absent${marksLate ? ', L for who is late' : ''}` : undefined,
      actions: () => [{ label: 'Save', run: saveRows }],
      mayLeave: today.mayLeave,
      afterLeaving: today.afterLeaving,
    },
    view() {
      const { loaded, taken } = today.state;
      return sheet.view({
        notice: taken ? alreadyTaken : undefined,
        shownBoxes: marksLate ? ['present', 'late'] : ['present'],
        whenEmpty: noStudentsYet,
        earlierDays: WEB && loaded ? earlierDays(loaded) : undefined,
      });
    },
  };
}

export const takeAttendance = (group: Group) => (isSchool ? takeClassAttendance(group) : takeSubjectAttendance(group));

/** Opens the sheet of a class or section in a school. */
async function takeClassAttendance(group: Group) {
  const load = () => server.classSheet(sheetParameters(group));
  const reply = await ask(load(), { coversPage: true });
  if (!reply) return;
  const { today, screenSettings, view } = createStudentSheet(group, {
    marksLate: reply.marksLate,
    load,
    save: (parameters, isCorrection) =>
      server.saveClassSheet({
        ...parameters,
        absentCount: parameters.absent.length,
        presentCount: parameters.present.length,
        lateCount: parameters.late.length,
        notify: !isCorrection,
      }),
    isOnView: () => isOnTop(classScreen),
  });
  const classScreen: Screen = { ...screenSettings, title: `Att (${group.name})`, view };
  today.show(reply);
  go(classScreen);
}

/** Opens the sheet of a batch in a coaching institute. It is loaded once the person has chosen a subject. */
async function takeSubjectAttendance(group: Group) {
  const reply = await ask(chat.subjects({ group: group.key, type: group.type }), { coversPage: true });
  if (!reply) return;
  if (!reply.subjects.length) return say(noSubjects(group.name));
  const subjects = optionsOf(reply.subjects);
  const state = store({ hasLoadFailed: false });
  const choice = createForm([
    {
      name: 'subject',
      label: 'Subject',
      kind: 'select',
      options: subjects,
      onChange: () => {
        void loadChosen();
      },
    },
  ]);
  const chosenSubject = () => choice.values.subject;
  const load = () => subjectAttendance.subjectSheet({ ...sheetParameters(group), subject: chosenSubject() });
  const { today, screenSettings, view } = createStudentSheet(group, {
    marksLate: true,
    subject: chosenSubject,
    load,
    save(parameters) {
      const subject = chosenSubject();
      const subjectName = subjects.find(({ value }) => value === subject)?.label;
      return subjectAttendance.saveSubjectSheet({ ...parameters, subject, subjectName });
    },
    isOnView: () => isOnTop(subjectScreen),
  });
  async function loadChosen() {
    const subject = chosenSubject();
    // The previous subject's sheet is removed at once, even if the call fails.
    today.clear();
    state.hasLoadFailed = false;
    if (!subject) return;
    const loaded = await ask(load(), { coversPage: true });
    // If the person has chosen another subject meanwhile, this sheet is not shown.
    if (subject !== chosenSubject()) return;
    if (loaded) today.show(loaded);
    else state.hasLoadFailed = true;
  }
  function sheetView() {
    if (today.state.loaded) return view();
    return state.hasLoadFailed ? notLoaded(loadChosen) : '';
  }
  const subjectScreen: Screen = {
    ...screenSettings,
    title: group.name,
    view: () => html`<div class="form">${choice.fields()}</div>${sheetView()}`,
  };
  go(subjectScreen);
}
