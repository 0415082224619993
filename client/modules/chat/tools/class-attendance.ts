/** Today's attendance of a class, from its card; a coaching institute takes it in each subject. */
import { html } from 'lit-html';
import { type DayCount, letterOn } from '../../../../contract/days.ts';
import { type LessonSheet, lessonService } from '../../../../contract/services/attendance.ts';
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
import { alreadyTaken, asked, createToday, marksOf, server } from './sheets.ts';

const lessons = serviceOf(lessonService);
type Subject = ReturnType<typeof optionsOf>[number];

const ticks: Record<string, { present?: true; late?: true }> = {
  A: {},
  P: { present: true },
  L: { present: true, late: true },
};
type Person = LessonSheet['people'][number];
const count: DayCount = isSchool ? 'sheet' : 'kept';
const letterOf = ({ days }: Person, { sessions: [session] }: LessonSheet, day = schoolDay()) =>
  letterOn(days, day, session!.starts, count);
const isMarked = (person: Person, loaded: LessonSheet, day?: string) => letterOf(person, loaded, day) in ticks;

const reasonOf = ({ from, to, reason }: LessonSheet['leaves'][number]) =>
  from === to ? reason : `${reason} (Till ${dateText(to)})`;
function rowOf(person: Person, loaded: LessonSheet) {
  const { id, name } = person;
  const leave = loaded.leaves.find(one => one.id === id);
  return {
    id,
    name,
    ticks: ticks[letterOf(person, loaded)] ?? { present: !leave },
    away: leave && reasonOf(leave),
  };
}

/** The last days on which anything was taken, for who has room to read them. */
function earlier(loaded: LessonSheet) {
  const days = Array.from({ length: 30 }, (_, ago) => plusDays(schoolDay(), -1 - ago));
  const taken = days.filter(day => loaded.people.some(one => isMarked(one, loaded, day))).slice(0, 7);
  const people = new Map(loaded.people.map(person => [person.id, person]));
  return Object.fromEntries(
    taken
      .reverse()
      .map(day => [dateText(day, 'dd Mmm'), ({ id }: { id: string }) => letterOf(people.get(id)!, loaded, day)]),
  );
}

/** Made for this group. A school's sheet comes with it; in a coaching institute it is that of the chosen subject. */
function createScreen(
  group: Group,
  { marksLate = true, subjects = [] }: { marksLate?: boolean; subjects?: Subject[] },
) {
  const state = store({ failed: false });
  const sheet = createPeopleSheet({ present: 'A/P', late: 'L' }, ['present']);
  const choice = createForm([
    {
      name: 'subject',
      label: 'Subject',
      kind: 'select',
      options: subjects,
      changed: () => {
        void loadLesson();
      },
    },
  ]);
  const chosen = () => choice.values.subject;
  const askLesson = () => lessons.lessonSheet({ ...asked(group), subject: chosen() });
  const today = createToday<Person, LessonSheet, SheetRow<'present' | 'late'>>({
    group,
    sheet,
    rowOf,
    isMarked,
    part: chosen,
    load: () => (isSchool ? server.classSheet(asked(group)) : askLesson()),
    isOnView: () => isOnTop(screen),
  });
  /** What was on view belongs to another subject: it goes, whatever the server answers. */
  async function loadLesson() {
    const subject = chosen();
    today.clear();
    state.failed = false;
    if (!subject) return;
    const reply = await ask(askLesson(), { cover: true });
    if (subject !== chosen()) return;
    if (reply) today.show(reply);
    else state.failed = true;
  }

  async function save() {
    const marked = await today.toSave();
    if (!marked) return;
    const { loaded, people, rows, settle } = marked;
    const { taken } = today.state;
    const codes = rows.map(({ ticks }) => (ticks.late ? 'L' : ticks.present ? 'P' : 'A'));
    const [absent, present, late] = ['A', 'P', 'L'].map(code => rows.filter((_, at) => codes[at] === code));
    // A coaching institute hears of a day once, a school by the last sign of the call.
    const told = (people = rows) => (isSchool || !taken ? people : []);
    const ids = (people = rows) => told(people).map(({ id }) => id);
    const names = (people = rows) => told(people).map(({ name }) => name.split('-')[0]!.trim());
    const { section, session, starts, className } = loaded.sessions[0]!;
    const sent = {
      ...marksOf(people, codes, starts, count),
      section,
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
    const counts = { absentCount: absent!.length, presentCount: present!.length, lateCount: late!.length };
    const subjectName = subjects.find(({ value }) => value === chosen())?.label;
    const call = isSchool
      ? server.saveClassSheet({ ...sent, ...counts, notify: !taken })
      : lessons.saveLessonSheet({ ...sent, subject: chosen(), subjectName });
    if (await ask<unknown>(call, { done: texts.saved })) settle();
  }

  function peopleView() {
    const { loaded, taken } = today.state;
    return sheet.view({
      notice: taken ? alreadyTaken : undefined,
      boxes: marksLate ? ['present', 'late'] : ['present'],
      none: { text: 'No students yet', hint: 'The office admits students, and promotes those of last year.' },
      ...(WEB && loaded && { earlier: earlier(loaded) }),
    });
  }
  const screen: Screen = {
    title: isSchool ? `Att (${group.name})` : group.name,
    full: true,
    alone: true,
    purpose: () =>
      sheet.state.rows?.length ? `Tap A/P for who is absent${marksLate ? ', L for who is late' : ''}` : undefined,
    actions: () => [{ label: 'Save', run: save }],
    mayLeave: today.leave,
    afterLeaving: today.left,
    view() {
      if (isSchool) return peopleView();
      const rows = () => (today.state.loaded ? peopleView() : state.failed ? notLoaded(loadLesson) : '');
      return html`<div class="form">${choice.fields()}</div>${rows()}`;
    },
  };
  return { screen, show: today.show };
}

export async function takeAttendance(group: Group) {
  if (isSchool) {
    const reply = await ask(server.classSheet(asked(group)), { cover: true });
    if (!reply) return;
    const { screen, show } = createScreen(group, reply);
    show(reply);
    go(screen);
  } else {
    const reply = await ask(chat.subjects({ group: group.key, type: group.type, toolRole: null }), {
      cover: true,
      quiet: true,
    });
    if (reply) go(createScreen(group, { subjects: optionsOf(reply.subjects) }).screen);
  }
}
