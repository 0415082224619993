/** Today's attendance of a class, from its card; a coaching institute takes it in each subject. */
import { html } from 'lit-html';
import { type Count, letterOn } from '../../../../contract/days.ts';
import { type LessonSheet, lessonService } from '../../../../contract/services/attendance.ts';
import { serviceOf } from '../../../frame/server.ts';
import { isSchool } from '../../../frame/session.ts';
import { ask } from '../../../kit/ask.ts';
import { dateText, plusDays, schoolDay } from '../../../kit/dates.ts';
import { store } from '../../../kit/draw.ts';
import { createForm } from '../../../kit/form.ts';
import { say, texts } from '../../../kit/messages.ts';
import { notLoaded } from '../../../kit/no-rows.ts';
import { createPeopleSheet } from '../../../kit/people-sheet.ts';
import { go, isOnTop, type Screen } from '../../../kit/screens.ts';
import { chat, type Group } from '../state.ts';
import { draftOf, leaveSheet, marksOf, newestOf, renewOvernight, server, taken } from './sheets.ts';

const lessons = serviceOf(lessonService);

const state = store({
  group: undefined as Group | undefined,
  loaded: undefined as LessonSheet | undefined,
  /** On which it was loaded. */
  day: '',
  /** Somebody had a mark of today when the sheet was opened. */
  taken: false,
  marksLate: true,
  subjects: [] as { value: string; label: string }[],
  failed: false,
});
const sheet = createPeopleSheet({ present: 'A/P', late: 'L' }, ['present']);

const ticks: Record<string, { present?: true; late?: true }> = {
  A: {},
  P: { present: true },
  L: { present: true, late: true },
};
const count: Count = isSchool ? 'sheet' : 'kept';
const letterOf = ({ days }: LessonSheet['people'][number], { sessions: [session] }: LessonSheet, day = schoolDay()) =>
  letterOn(days, day, session!.starts, count);
const isTaken = (loaded: LessonSheet, day?: string) =>
  loaded.people.some(person => letterOf(person, loaded, day) in ticks);

const reasonOf = ({ from, to, reason }: LessonSheet['leaves'][number]) =>
  from === to ? reason : `${reason} (Till ${dateText(to)})`;
/** With the taps that are not saved. */
function fill(loaded: LessonSheet) {
  sheet.fill(
    loaded.people.map(person => {
      const { id, name } = person;
      const leave = loaded.leaves.find(one => one.id === id);
      return {
        id,
        name,
        ticks: ticks[letterOf(person, loaded)] ?? { present: !leave },
        away: leave && reasonOf(leave),
      };
    }),
    draftOf(state.group!, subject.values.subject),
  );
  Object.assign(state, { loaded, day: schoolDay() });
}
function show(loaded: LessonSheet) {
  fill(loaded);
  state.taken = isTaken(loaded);
}

const asked = (group: Group) => ({ group: group.key, branch: group.branch, type: group.type });
const askLesson = () => lessons.lessonSheet({ ...asked(state.group!), subject: subject.values.subject });
const askSheet = (): Promise<LessonSheet> => (isSchool ? server.classSheet(asked(state.group!)) : askLesson());
renewOvernight(() => (state.loaded && isOnTop(screen) ? state.day : ''), askSheet, show);

async function save() {
  const { group, day, loaded: opened } = state;
  if (!opened || !sheet.state.rows?.length) return say('No data to save');
  const loaded = await newestOf(day, askSheet, show);
  if (!loaded) return;
  if (loaded !== opened) fill(loaded);
  // Whom a colleague has marked meanwhile, and nobody tapped here, stays as marked.
  const tapped = sheet.changed();
  const all = sheet.state.rows;
  const before = loaded.people.filter(
    (person, at) => tapped.includes(all[at]!) || !(letterOf(person, loaded) in ticks),
  );
  const rows = all.filter((_, at) => before.includes(loaded.people[at]!));
  const codes = rows.map(({ ticks }) => (ticks.late ? 'L' : ticks.present ? 'P' : 'A'));
  const [absent, present, late] = ['A', 'P', 'L'].map(code => rows.filter((_, at) => codes[at] === code));
  // A coaching institute hears of a day once, a school by the last sign of the call.
  const told = (people = rows) => (isSchool || !state.taken ? people : []);
  const ids = (people = rows) => told(people).map(({ id }) => id);
  const names = (people = rows) => told(people).map(({ name }) => name.split('-')[0]!.trim());
  const { section, session, starts, className } = loaded.sessions[0]!;
  const sent = {
    ...marksOf(before, codes, starts, count),
    ...{ section, session, className, type: group!.type },
    ...{ absent: ids(absent), present: ids(present), late: ids(late) },
    ...{ absentNames: names(absent), presentNames: names(present), lateNames: names(late) },
  };
  const call = isSchool
    ? server.saveClassSheet({
        ...sent,
        absentCount: absent!.length,
        presentCount: present!.length,
        lateCount: late!.length,
        notify: state.taken ? 'N' : 'Y',
      })
    : lessons.saveLessonSheet({ ...sent, subject: subject.values.subject, subjectName: subjectName() });
  if (await ask<unknown>(call, { done: texts.saved })) sheet.settle(all);
}

const subject = createForm([
  {
    name: 'subject',
    label: 'Subject',
    kind: 'select',
    options: () => state.subjects,
    changed: () => void loadLesson(),
  },
]);
const subjectName = () => state.subjects.find(({ value }) => value === subject.values.subject)?.label;
/** What was on view belongs to another subject: it goes, whatever the server answers. */
async function loadLesson() {
  const chosen = subject.values.subject;
  sheet.fill(undefined);
  Object.assign(state, { loaded: undefined, taken: false, failed: false });
  if (!chosen) return;
  const reply = await ask(askLesson(), { cover: true });
  if (chosen !== subject.values.subject) return;
  if (reply) show(reply);
  else state.failed = true;
}

/** The last days on which anything was taken, for who has room to read them. */
function earlier(loaded: LessonSheet) {
  const { starts } = loaded.sessions[0]!;
  const days = Array.from({ length: 30 }, (_, ago) => plusDays(schoolDay(), -1 - ago));
  const taken = days.filter(day => day >= starts && isTaken(loaded, day)).slice(0, 7);
  const people = new Map(loaded.people.map(person => [person.id, person]));
  return Object.fromEntries(
    taken
      .reverse()
      .map(day => [dateText(day, 'dd Mmm'), ({ id }: { id: string }) => letterOf(people.get(id)!, loaded, day)]),
  );
}
function view() {
  const { loaded, failed, marksLate } = state;
  const people = () =>
    sheet.view({
      notice: state.taken ? taken : undefined,
      boxes: marksLate ? ['present', 'late'] : ['present'],
      ...(WEB && loaded && { earlier: earlier(loaded) }),
    });
  if (isSchool) return people();
  return html`<div class="form">${subject.fields()}</div>${loaded ? people() : failed ? notLoaded(loadLesson) : ''}`;
}
const screen: Screen = {
  title: () => (isSchool ? `Att (${state.group!.name})` : state.group!.name),
  full: true,
  alone: true,
  purpose: () =>
    sheet.state.rows?.length ? `Tap A/P for who is absent${state.marksLate ? ', L for who is late' : ''}` : undefined,
  actions: () => [{ label: 'Save', run: save }],
  leave: leaveSheet(sheet),
  view,
};

export async function takeAttendance(group: Group) {
  if (isSchool) {
    const reply = await ask(server.classSheet(asked(group)), { cover: true });
    if (!reply) return;
    Object.assign(state, { group, marksLate: reply.marksLate });
    show(reply);
  } else {
    const reply = await ask(chat.subjects({ group: group.key, type: group.type, toolRole: null }), {
      cover: true,
      quiet: true,
    });
    if (!reply) return;
    const subjects = reply.subjects.map(({ id, name }) => ({ value: id, label: name }));
    Object.assign(state, { group, subjects });
    subject.reset();
    await loadLesson();
  }
  go(screen);
}
