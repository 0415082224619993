/** The settings for the check-in of the staff: where the branch is, and the times of the working day. */
import { html } from 'lit-html';
import { digits, text } from '../../../../contract/rules.ts';
import { checkInService } from '../../../../contract/services/attendance.ts';
import { findPosition } from '../../../device/position.ts';
import { serviceOf } from '../../../frame/server.ts';
import { tell } from '../../../frame/shell.ts';
import { ask } from '../../../kit/ask.ts';
import { store } from '../../../kit/draw.ts';
import { createForm } from '../../../kit/form.ts';
import { formScreen } from '../../../kit/form-screen.ts';
import { say, texts } from '../../../kit/messages.ts';
import { go } from '../../../kit/screens.ts';

const server = serviceOf(checkInService);
const state = store({ locating: false });

const isReadOnly = () => true;
const shortText = text(1, 50);
const form = createForm([
  { name: 'latitude', label: 'Latitude', isReadOnly, rule: shortText },
  { name: 'longitude', label: 'Longitude', isReadOnly, rule: shortText },
  {
    name: 'range',
    label: 'Range (in meters)',
    kind: 'number',
    placeholder: 'Allowed Range',
    rule: digits(1, 5),
    initialValue: '100',
  },
  // When the working day begins. Only the next time, `latest`, decides who is late.
  { name: 'starts', label: 'In Time', kind: 'time', rule: shortText },
  // Staff who come after this time are late.
  {
    name: 'latest',
    label: 'Max In Time',
    kind: 'time',
    rule: shortText,
    check: (latest, { starts = '' }) => (latest < starts ? 'Can not be before "In Time"' : undefined),
  },
  // Staff who leave before this time miss the second half of the day.
  {
    name: 'ends',
    label: 'Min Out Time',
    kind: 'time',
    rule: shortText,
    check: (ends, { starts = '', latest = '' }) =>
      ends <= starts || ends <= latest ? 'Must be after "In Time" and "Max In Time"' : undefined,
  },
]);

async function fillInPosition() {
  state.locating = true;
  // The shell shows its progress bar until the phone has found the position.
  tell('startOperation');
  const position = await findPosition();
  state.locating = false;
  tell('endOperation');
  if (!position) return say('Please turn on location');
  form.write('latitude', String(position.latitude));
  form.write('longitude', String(position.longitude));
}

const screen = formScreen({
  title: 'Smart Att Settings',
  form,
  editsRecord: true,
  save: ({ range, ...others }) =>
    ask(server.saveCheckInRules({ ...others, range: Number(range) }), { successText: texts.saved }),
  belowFields: () =>
    html`<button type="button" class="main soft" ?disabled=${state.locating}
      @click=${fillInPosition}>Get GPS Loc</button>`,
});

export async function showCheckIn() {
  const reply = await ask(server.checkInRules(), { coversPage: true });
  if (!reply) return;
  form.reset();
  // There is no row until the branch has saved its settings for the first time.
  form.fill(reply.rules[0] ?? {});
  go(screen);
}
