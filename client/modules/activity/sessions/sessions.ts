/** The screen on which academic sessions are added, changed and switched on, and shown to staff and students. */
import { html } from 'lit-html';
import { dayLength } from '../../../../contract/dates.ts';
import { required, text } from '../../../../contract/rules.ts';
import type { RowOf } from '../../../../contract/service.ts';
import { longestSession, noCopy, sessionService } from '../../../../contract/services/sessions.ts';
import { serviceOf } from '../../../frame/server.ts';
import { ask } from '../../../kit/ask.ts';
import { dateText, schoolDay } from '../../../kit/dates.ts';
import { createForm } from '../../../kit/form.ts';
import { formScreen } from '../../../kit/form-screen.ts';
import { texts } from '../../../kit/messages.ts';
import { oneLine } from '../../../kit/record-table.ts';
import { createRecords } from '../../../kit/records.ts';
import { go, optionsButton, type Screen, showMenu } from '../../../kit/screens.ts';
import { optionsOf } from '../../../kit/select.ts';
import { labelledSwitch, switchButton } from '../../../kit/tabs.ts';
import { loadInstitute } from '../institute.ts';
import { moduleTexts } from '../texts.ts';

const server = serviceOf(sessionService);
type Session = RowOf<typeof sessionService, 'sessions', 'sessions'>;

const sessions = createRecords<Session>();
const loadSessions = () => sessions.load(async () => (await ask(server.sessions(), { coversPage: true }))?.sessions);

/** The form that changes a session, or adds one when no session is given. */
const sessionForm = (session?: Session) =>
  createForm([
    { name: 'name', label: 'Name', rule: text(1, 50) },
    { name: 'starts', label: 'From', kind: 'date', rule: required },
    {
      name: 'ends',
      label: 'To',
      kind: 'date',
      rule: required,
      check(ends, { starts = '' }) {
        if (ends <= starts) return moduleTexts.endsTooSoon;
        const days = (Date.parse(ends) - Date.parse(starts)) / dayLength;
        return days > longestSession ? moduleTexts.sessionTooLong : undefined;
      },
    },
    {
      name: 'copy',
      label: 'Copy from',
      kind: 'select',
      // The classes of a new session are mostly those of the newest one so far.
      initialValue: () => sessions.rows[0]?.id ?? noCopy,
      options: () => [{ value: noCopy, label: 'None' }, ...optionsOf(sessions.rows)],
      isShown: () => !session,
    },
  ]);

function editSession(session?: Session) {
  const form = sessionForm(session);
  if (session) {
    const { id, name, starts, ends } = session;
    form.openDraft(`session ${id}`, { name, starts, ends });
  } else form.openDraft('session new');
  go(
    formScreen({
      title: 'Add / Edit Session',
      form,
      closesAfterSave: !!session,
      async save({ name, starts, ends, copy }) {
        const change = ({ id }: Session) => {
          const call = server.changeSession({ session: id, name, starts, ends, changed: form.changed() });
          return ask(call, { successText: texts.updated });
        };
        const add = () => {
          const call = server.addSession({ name, starts, ends, copiedId: copy }, form);
          // The dates may overlap with a session that a colleague has just added, so the list is loaded again.
          return ask(call, { successText: texts.added, onFailure: sessions.refresh });
        };
        const saved = await (session ? change(session) : add());
        // The home shows the name of the session in which the office works, and this may be the saved session.
        if (saved) await Promise.all([loadSessions(), loadInstitute()]);
        return saved;
      },
    }),
  );
}

const switchActive = async (session: Session) => {
  const active = !session.active;
  const call = server.switchSession({ session: session.id, value: active ? 'on' : 'off', what: 'active' });
  if (await sessions.save(session, { active }, call)) await loadInstitute();
};
const isShownTo = (who: 'staff' | 'students', { shown }: Session) => shown === 'all' || shown === who;
/** The word for `shown`, from who sees the session. */
function toShown({ staff, students }: Record<'staff' | 'students', boolean>) {
  if (staff) return students ? 'all' : 'staff';
  return students ? 'students' : 'nobody';
}
/** The switch that shows a session to staff or to students, or hides it from them. */
const visibilitySwitch = (who: 'staff' | 'students') => ({
  isOn: (session: Session) => isShownTo(who, session),
  flip(session: Session) {
    const before = { staff: isShownTo('staff', session), students: isShownTo('students', session) };
    const shown = toShown({ ...before, [who]: !before[who] });
    const call = server.switchSession({ session: session.id, value: shown, what: 'shown', changed: who });
    return sessions.save(session, { shown }, call);
  },
});

const isRunning = ({ starts, ends }: Session) => starts <= schoolDay() && schoolDay() <= ends;
const titleView = (session: Session) =>
  html`${oneLine(session.name)} ${isRunning(session) ? html`<span class="tag good">This year</span>` : ''}`;
const optionsOfSession = (session: Session) =>
  optionsButton(session.name, () => showMenu([{ label: 'Edit', run: () => editSession(session) }], session.name));
/** The three switches of each session, by their labels. */
const switches = {
  Active: { isOn: ({ active }: Session) => active, flip: switchActive },
  Emp: visibilitySwitch('staff'),
  Stu: visibilitySwitch('students'),
};
/** A switch without a visible label, since the heading of its column says what it is for. */
const switchInTable = (label: keyof typeof switches, session: Session) => {
  const { isOn, flip } = switches[label];
  return switchButton(`${label}, ${session.name}`, isOn(session), () => flip(session));
};
const columns = {
  Session: titleView,
  From: ({ starts }: Session) => oneLine(dateText(starts)),
  To: ({ ends }: Session) => oneLine(dateText(ends)),
  Active: (session: Session) => switchInTable('Active', session),
  Emp: (session: Session) => switchInTable('Emp', session),
  Stu: (session: Session) => switchInTable('Stu', session),
  '': optionsOfSession,
};
const sessionRow = (session: Session) => {
  const { starts, ends } = session;
  return html`<li>
    <div class="record"><span class="row"><span class="text"><b>${titleView(session)}</b>
        <small>${dateText(starts)} to ${dateText(ends)}</small></span></span>
      ${optionsOfSession(session)}</div>
    <div class="filters">${Object.entries(switches).map(([label, { isOn, flip }]) =>
      labelledSwitch(label, isOn(session), () => flip(session), session.name),
    )}</div></li>`;
};
const screen: Screen = {
  title: 'Session',
  subtitle: () =>
    sessions.rows.length ? 'Emp and Stu: staff and students see it beside the one that runs' : undefined,
  actions: () => [{ label: 'Add', icon: 'plus', run: () => editSession() }],
  view: () =>
    sessions.view(sessionRow, {
      label: 'Sessions',
      icon: 'calendar',
      table: WEB && { columns },
      whenEmpty: {
        text: 'No session yet',
        hint: 'A session is a school year. Classes and students belong to one.',
        action: { label: 'Add the first', run: () => editSession() },
      },
    }),
};
export async function showSessions() {
  if (await loadSessions()) go(screen);
}
