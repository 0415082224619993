/**
 * The page that opens after a failed write to the local database. It offers to restart the app. From the third failure
 * of a day on it offers a Clean Up instead, which deletes the modules' tables.
 */
import './shell.css';
import { html } from 'lit-html';
import { appLoginService } from '../../contract/services/login.ts';
import { moduleTables } from '../../contract/tables.ts';
import { createConnection } from '../device/connection.ts';
import { createDatabase, type DatabaseError } from '../device/database.ts';
import { device } from '../device/device.ts';
import * as keys from '../device/keys.ts';
import { storage } from '../device/storage.ts';
import { dayHere } from '../kit/dates.ts';
import { mount, store } from '../kit/draw.ts';
import { connect } from '../remote/client.ts';
import { policies } from '../remote/policy.ts';
import { createRemote } from '../remote/remote.ts';
import * as chrome from './chrome.ts';

/** The day of the last failure, and how many there were on that day. */
const lastFailures = storage.read<{ dt: string; cnt: number }>(keys.databaseFailures);
/** How often the database has failed today, this time included. */
const failuresToday = lastFailures?.dt === dayHere() ? lastFailures.cnt + 1 : 1;
storage.write(keys.databaseFailures, { dt: dayHere(), cnt: failuresToday });

const state = store({
  /** Whether a Clean Up is running. */
  cleaning: false,
  /** Why the last Clean Up has failed. The page then offers only a restart. */
  problem: '',
});
const restart = () => location.replace('login');

async function cleanUp() {
  Object.assign(state, { cleaning: true, problem: '' });
  // Somebody has opened the app in another window, which now uses the database. The button can be tapped again.
  const whenTakenOver = () => {
    state.cleaning = false;
  };
  const database = createDatabase('database.js', whenTakenOver);
  database.open();
  try {
    await database.run(moduleTables.map(table => ({ sql: `DROP TABLE IF EXISTS ${table}` })));
    storage.write(keys.databaseFailures, { dt: dayHere(), cnt: 0 });
    restart();
  } catch (error) {
    Object.assign(state, { cleaning: false, problem: (error as DatabaseError).message });
  }
}

/** What the page says after the first, the second and every later failure of a day. */
const texts = [
  'Oops! Something went wrong. Restarting app should fix this.',
  'Sorry for the inconvenience.\nLets troubleshoot the issue.',
  'We found some issue with the local app data. CleanUp will fix this.',
];
const restartOrCleanUp = () => {
  if (failuresToday < 3 || state.problem) {
    // Both buttons restart the app.
    const label = failuresToday === 2 ? 'Troubleshoot' : 'Restart App';
    return html`<button class="main" @click=${restart}>${label}</button>`;
  }
  return html`<button class="main" ?disabled=${state.cleaning} @click=${cleanUp}>
    ${state.cleaning ? 'Processing' : 'Clean Up'}</button>`;
};

/** A drawing of a database with a crack. */
const brokenDatabase = html`<svg viewBox="0 0 120 90" aria-hidden="true">
  <ellipse cx="60" cy="22" rx="38" ry="12" />
  <path d="M22 22v46c0 7 17 12 38 12s38-5 38-12V22M22 45c0 7 17 12 38 12s38-5 38-12M62 30l-8 12 12 8-9 13" /></svg>`;

mount(
  document.getElementById('app')!,
  () => html`
    <section class="screen">
      <header class="heading"><span class="side"></span><h1>Something Went Wrong</h1></header>
      <div class="scroll broken">
        ${brokenDatabase}
        <p>${texts[Math.min(failuresToday, 3) - 1]}</p>
        ${state.problem ? html`<p role="alert">SQL Update ERROR: ${state.problem}</p>` : ''}
        ${restartOrCleanUp()}
      </div>
    </section>${chrome.chrome()}`,
);

const parameters = new URLSearchParams(location.search);
// Until an account has been opened, only the server for signing in is known.
const server = window.OVConfig.box_server ?? window.OVConfig.account;
// The shell's policy sends texts as they are. With a module's policy the failed statement would arrive as HTML.
const remote = createRemote(server, { ...policies.shell, timeout: 10_000 }, chrome, createConnection(server));
const { model, platform, version } = device.info;
connect(appLoginService, remote)
  .reportError({
    error: parameters.get('err'),
    user: `${storage.readText(keys.firstName) ?? ''} ${storage.readText(keys.lastName) ?? ''}`,
    phone: storage.readText(keys.signedInNumber),
    statement: parameters.get('query'),
    frame: parameters.get('module'),
    model,
    platform,
    version,
  })
  // A lost report is ignored: the person can restart the app all the same.
  .catch(() => {});
