/** The start page: installs the whole app on this device, and then opens it. */
import { html } from 'lit-html';
import { appLoginService } from '../../contract/services/login.ts';
import { ArchiveError, installArchive } from '../device/archive.ts';
import { fetchDeployment } from '../device/deployment.ts';
import { dataRoot, readInstalled, shellAddress } from '../device/installed.ts';
import * as keys from '../device/keys.ts';
import { storage } from '../device/storage.ts';
import { mount, store } from '../kit/draw.ts';
import { CallError } from '../remote/call-error.ts';
import { connect } from '../remote/client.ts';
import { policies } from '../remote/policy.ts';
import { createRemote } from '../remote/remote.ts';

/** The archive that holds the whole app. Its name is the same for all versions. */
const firstArchive = 'update_25-03-2023.zip';
/** The addresses in `config.ts`. */
type Addresses = Record<'accsrv' | 'updates', string>;
const { accsrv: accountsServer, updates: archiveFolder } = window.appConfig as unknown as Addresses;

const connection = { online: true, check: async () => navigator.onLine };
const doNothing = () => {};
// This page shows the progress and the failures itself, so the functions with which calls show them do nothing.
const remote = createRemote(
  accountsServer,
  policies.start,
  {
    startOperation: doNothing,
    endOperation: doNothing,
    getIgnorePrg: () => false,
    unsetIgnorePrg: doNothing,
    showNoInternet: doNothing,
    hideNoInternet: doNothing,
  },
  connection,
);
const accounts = connect(appLoginService, remote);

/** The message that people see when the installation has failed. */
function explain(error: unknown) {
  if (error instanceof ArchiveError) return `${error.message} Nothing was installed.`;
  if (error instanceof CallError && error.reason === 'refused') return error.message;
  const { name } = error as Error;
  if (name === 'QuotaExceededError') return 'This device has no space left for the app. Please free some and retry.';
  if (!navigator.serviceWorker || ['SecurityError', 'NotAllowedError', 'NotSupportedError'].includes(name))
    return 'This browser does not let the app store its files. Please allow it, or leave private mode.';
  return 'The app could not be installed. Please check your internet connection.';
}

const state = store({ step: 'download' as 'download' | 'unpack', progress: 0, problem: '' });

async function install() {
  Object.assign(state, { step: 'download', progress: 0, problem: '' });
  try {
    await navigator.serviceWorker.register('/sw.js');
    await navigator.serviceWorker.ready;
    // The service worker doesn't open an app that another server's key has signed. Such an app is installed anew.
    const isInstalled = !!storage.readText(keys.appRoot) && (await readInstalled())?.key === UPDATE_KEY;
    if (!isInstalled) {
      // The server is asked before the download: it refuses the call when the app was opened at a wrong address.
      const newestStamp = await accounts.timestamp();
      if (!newestStamp) throw new ArchiveError('The server does not know this version yet.');
      await installArchive({
        url: archiveFolder + firstArchive,
        publicKey: UPDATE_KEY,
        onProgress: progress => {
          state.progress = progress;
        },
        onDownloaded: () => {
          state.step = 'unpack';
        },
      });
      await fetchDeployment(accountsServer);
      storage.writeText(keys.installedStamp, newestStamp);
      storage.writeText(keys.root, '/');
      storage.writeText(keys.appRoot, dataRoot);
      // The table of modules may be from an earlier installation, with its version stamps. The app makes a new table.
      storage.remove(keys.moduleTable);
      // Asks the browser not to delete the app when the device runs short of space.
      void navigator.storage.persist?.();
    }
    location.replace(shellAddress);
  } catch (error) {
    console.error(error);
    state.problem = explain(error);
  }
}

mount(document.getElementById('app')!, () => {
  const percent = Math.ceil(state.progress * 100);
  if (state.problem) {
    return html`
      <p role="alert">${state.problem}</p>
      <button class="main" @click=${install}>Retry</button>`;
  }
  return html`
    <h1><span class="spinner" aria-hidden="true"></span>
      ${state.step === 'download' ? 'Downloading files. Please wait' : 'Extracting files. Please wait'}</h1>
    ${
      state.step === 'download'
        ? html`<div class="bar" role="progressbar" aria-label="Download" aria-valuenow=${percent}>
            <div style="width:${percent}%"></div></div>`
        : ''
    }`;
});
// For developers: the servers' addresses say "localhost", and a page at "127.0.0.1" would not get their cookies.
if (location.hostname === '127.0.0.1') location.replace(location.href.replace('127.0.0.1', 'localhost'));
else void install();
