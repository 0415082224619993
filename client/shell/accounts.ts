/** The shell's list of accounts with its buttons, and the page with the helpline's numbers and addresses. */
import { html } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { worksheetsOnlyInstitute } from '../../contract/deployment.ts';
import { type Account, roles } from '../../contract/records.ts';
import { loginCode } from '../../contract/services/login.ts';
import { alerts } from '../device/alerts.ts';
import { avatar, hideBrokenPicture, hueStyle } from '../kit/avatar.ts';
import { backButton } from '../kit/back-button.ts';
import { redraw } from '../kit/draw.ts';
import { portraitAddress } from '../kit/files/addresses.ts';
import { icon } from '../kit/icons.ts';
import { showToast } from './chrome.ts';
import { askToLogOut, logOut } from './leaving.ts';
import { leaveEndedAccount, openAccount, opened } from './open-account.ts';
import { acceptPerson, deployment, hasWorksheetButton, leavePersonBefore, listedAccounts, people } from './people.ts';
import { goBack, show, view } from './screens.ts';
import { accountsService, ask, quietly, signInArguments } from './server.ts';
import { download } from './updates.ts';
import { goToLogOut } from './ways-out.ts';
import { openWorksheets } from './worksheets.ts';

/** "GREENFIELD school" as "Greenfield school". */
const capitalised = (text: string | null) => {
  const trimmed = (text ?? '').trim();
  return trimmed.charAt(0).toUpperCase() + trimmed.slice(1).toLowerCase();
};
const roleNames: Record<string, string> = { [roles.student]: 'Student', [roles.administrator]: 'Admin' };

function instituteText({ branchName, organisationName }: Account) {
  const branch = capitalised(branchName);
  const organisation = capitalised(organisationName);
  // A branch whose name is longer than the institute's usually has the institute's name in its own.
  const hasInstitute = branch === organisation || (branchName ?? '').length > (organisationName ?? '').length;
  return hasInstitute ? branch : `${branch} (${organisation})`;
}
/** "(7 B)" for a student, empty for staff. */
const classText = ({ className, sectionName }: Account) =>
  className ? `(${[className, sectionName].filter(Boolean).join(' ')})` : '';

/**
 * False for students of the institute that has only worksheets. The list has no row for them, because the button
 * "WorkSheet" above the list opens all that they use.
 */
const hasModules = ({ role, organisation }: Account) =>
  !(role === roles.student && Number(organisation) === worksheetsOnlyInstitute);

function accountRow(account: Account) {
  const name = `${capitalised(account.firstName)} ${capitalised(account.lastName)}`.trim();
  const role = roleNames[account.role] ?? 'Staff';
  const picture = account.photo && portraitAddress(account.photo);
  const logoAddress = `${window.OVConfig.school}/School/downloadOrg/${account.organisation}.jpeg`;
  const logo = account.logo ? html`<img class="logo" src=${logoAddress} alt="" @error=${hideBrokenPicture}>` : '';
  const institute = html`<small>${logo}${instituteText(account)} <span class="place">${classText(account)}</span></small>`;
  return html`
    <li>
      <button class="row ${account.type}-role${account.role}" aria-current=${opened.marked === account.id}
        @click=${() => openAccount(account)}>
        ${avatar(name, picture)}
        <span class="text"><b>${name || 'New account'}</b>${institute}</span>
        <span class="tag tone" style=${hueStyle(role)}>${role}</span>${icon('next')}
      </button>
    </li>`;
}

export const notRefreshed = 'Your accounts could not be refreshed.';
/**
 * Fetches the person's accounts again, and returns whether they have come. With `silent`, at the start of the app, no
 * progress bar is shown.
 */
export async function refreshAccounts({ silent = false } = {}) {
  if (WEB && !silent) showToast('Refreshing. Please wait....', 'note');
  const person = people.persons.find(({ phone }) => phone === people.signedInNumber);
  if (!person || view.isLoggingOut) return false;
  const args = signInArguments(person.numberKey);
  let reply = await (silent ? quietly(accountsService.signIn, args) : ask(accountsService.signIn(args)));
  // The person may have got a new number on another device. Without a number the call asks who is signed in here.
  if (reply?.code === loginCode.notSignedIn) reply = await quietly(accountsService.signIn, signInArguments(''));
  // A reply that comes after Log Out would sign the person in again.
  if (!reply || view.isLoggingOut || leavePersonBefore()) return false;
  if (reply.code === loginCode.ok && acceptPerson(reply)) {
    leaveEndedAccount();
    return true;
  }
  if (reply.code === loginCode.notSignedIn) await logOut();
  else showToast(notRefreshed);
  return false;
}

/** Shows the accounts of a new number that was just proved on this device. */
export async function followNumber(numberKey: string) {
  const reply = await quietly(accountsService.signIn, signInArguments(numberKey));
  if (reply?.code === loginCode.ok) acceptPerson(reply);
}

/**
 * Switches the notifications of the closed app on or off. The app asks for them once; here people change their answer.
 */
async function switchAlerts() {
  const problem = await alerts.answer(!alerts.areOn);
  if (problem) showToast(problem);
  redraw();
}
const alertSwitch = () => html`
  <button class="quiet" role="switch" aria-checked=${alerts.areOn} @click=${switchAlerts}>
    News while the app is closed: ${alerts.areOn ? 'On' : 'Off'}</button>`;

/** In the web edition, the Log Out has a page of its own. */
const startLogOut = () => (WEB ? goToLogOut() : askToLogOut());

export const accountList = () => {
  const accounts = listedAccounts();
  return html`
    <section class="screen" aria-label="Users">
      <header class="heading">
        <span class="side"></span>
        <h1 tabindex="-1">Users</h1>
        <button class="word" @click=${() => refreshAccounts()}>Refresh</button>
        <button class="word" @click=${startLogOut}>Log Out</button>
      </header>
      <div class="scroll accounts">
        ${
          hasWorksheetButton()
            ? html`<button class="card line worksheet" @click=${() => openWorksheets(accounts)}>${icon('worksheet')}
                <b>WorkSheet</b><small>${download.worksheetProgress}</small>${icon('next')}</button>`
            : ''
        }
        <ul class="list">${repeat(accounts.filter(hasModules), account => account.id, accountRow)}</ul>
        ${accounts.length ? '' : html`<p class="empty">No open account. Your institute opens it; then tap Refresh.</p>`}
        ${alerts.isSupported || alerts.needsHomeScreen ? alertSwitch() : ''}
        ${footnote()}
      </div>
    </section>`;
};

/** People who try the app with the trial number see its offer. Others can open the page with the helpline. */
function footnote() {
  const { trial, help } = deployment;
  if (trial?.number === people.signedInNumber) {
    return html`<p class="trial"><b>Best Learning App</b><br>Get for <s>15,000</s> free<br>
      Login - ${trial.number} &nbsp;|&nbsp; OTP - ${trial.code}<br>Limited Period Offer</p>`;
  }
  const hasContact = help.phones.length || help.mail || help.place;
  return hasContact ? html`<button class="quiet" @click=${() => show('contact')}>Contact us</button>` : '';
}

/** The helpline's fourth phone number is only for escalations. */
const escalationIndex = 3;
export function contactScreen() {
  const { phones, mail, place } = deployment.help;
  return html`
  <section class="screen" aria-label="Contact Details">
    <header class="heading">
      ${backButton(goBack)}
      <h1 tabindex="-1">Contact Details</h1><span class="side"></span>
    </header>
    <div class="scroll contact">
      ${
        phones.length
          ? html`<h2>${icon('phone')} Call us - App Helpline (Mon-Fri 9am to 6pm)</h2>
            <ul>${phones.map(
              (number, index) =>
                html`<li><a href="tel:${number.replaceAll(' ', '')}">${number}</a>${
                  index === escalationIndex ? ' (Only for Escalations)' : ''
                }</li>`,
            )}</ul>`
          : ''
      }
      ${mail ? html`<h2>${icon('mail')} Mail Us</h2><p><a href="mailto:${mail}">${mail}</a></p>` : ''}
      ${place ? html`<h2>${icon('place')} Reach Us</h2><p>${place}</p>` : ''}
    </div>
  </section>`;
}
