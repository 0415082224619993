/** Where the app goes when the local database could not be written: restart, and from the third time a day clean up. */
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

/** How often the database has failed today, this time included. */
const earlier = storage.read<{ dt: string; cnt: number }>(keys.databaseFailures);
const count = earlier?.dt === dayHere() ? earlier.cnt + 1 : 1;
storage.write(keys.databaseFailures, { dt: dayHere(), cnt: count });

const state = store({ cleaning: false, problem: '' });
const restart = () => location.replace('login');

async function cleanUp() {
  Object.assign(state, { cleaning: true, problem: '' });
  const database = createDatabase('database.js', () => {});
  database.open();
  try {
    await database.run(moduleTables.map(table => ({ sql: `DROP TABLE IF EXISTS ${table}` })));
    storage.write(keys.databaseFailures, { dt: dayHere(), cnt: 0 });
    restart();
  } catch (error) {
    Object.assign(state, { cleaning: false, problem: (error as DatabaseError).message });
  }
}

const texts = [
  'Oops! Something went wrong. Restarting app should fix this.',
  'Sorry for the inconvenience.\nLets troubleshoot the issue.',
  'We found some issue with the local app data. CleanUp will fix this.',
];
const button = () => {
  if (count < 3 || state.problem)
    return html`<button class="main" @click=${restart}>${count === 2 ? 'Troubleshoot' : 'Restart App'}</button>`;
  return html`<button class="main" ?disabled=${state.cleaning} @click=${cleanUp}>
    ${state.cleaning ? 'Processing' : 'Clean Up'}</button>`;
};

mount(
  document.getElementById('app')!,
  () => html`
    <section class="screen">
      <header class="heading"><span class="side"></span><h1>Something Went Wrong</h1></header>
      <div class="scroll broken">
        <svg viewBox="0 0 120 90" aria-hidden="true"><ellipse cx="60" cy="22" rx="38" ry="12" /><path d="M22 22v46c0 7 17 12 38 12s38-5 38-12V22M22 45c0 7 17 12 38 12s38-5 38-12M62 30l-8 12 12 8-9 13" /></svg>
        <p>${texts[Math.min(count, 3) - 1]}</p>
        ${state.problem ? html`<p role="alert">SQL Update ERROR: ${state.problem}</p>` : ''}
        ${button()}
      </div>
    </section>${chrome.chrome()}`,
);

const parameters = new URLSearchParams(location.search);
const { account, box_server: server = account } = window.OVConfig;
// Statements travel as they are: this service takes no markup.
const remote = createRemote(server, { ...policies.shell, timeout: 10_000 }, chrome, createConnection(server));
const { model, platform, version } = device.info;
connect(appLoginService, remote)
  .reportError({
    error: parameters.get('err'),
    user: `${storage.get(keys.firstName) ?? ''} ${storage.get(keys.lastName) ?? ''}`,
    phone: storage.get(keys.signedInNumber),
    statement: parameters.get('query'),
    frame: parameters.get('module'),
    model,
    platform,
    version,
  })
  // The way out is on the screen whether or not the report arrives.
  .catch(() => {});
