/** The portal's first screen after signing in: a menu that depends on role and rights. */
import { html } from 'lit-html';
import { holds, type Right } from '../../contract/rights.ts';
import { text } from '../../contract/rules.ts';
import { portalPeopleService } from '../../contract/services/portal.ts';
import { serviceOf } from '../frame/server.ts';
import { account, ownName } from '../frame/session.ts';
import { shell } from '../frame/shell.ts';
import { ask } from '../kit/ask.ts';
import { fileAddress } from '../kit/files/addresses.ts';
import { createForm } from '../kit/form.ts';
import { formScreen } from '../kit/form-screen.ts';
import { icon } from '../kit/icons.ts';
import { texts } from '../kit/messages.ts';
import { noRows } from '../kit/no-rows.ts';
import { startPage } from '../kit/page.ts';
import { go, handleAppBack, isOnTop, type Screen } from '../kit/screens.ts';
import { showSideMenu } from '../kit/side-menu.ts';
import { showBranches } from '../modules/activity/branches/branches.ts';
import '../modules/activity/people/people.css';
import * as chrome from '../shell/chrome.ts';
import { showAddresses } from './addresses.ts';
import { addHistoryEntry, connectBackButton } from './back.ts';
import { showFellows } from './fellows.ts';
import { showProfile } from './profile.ts';
import { enterPortal, leavePortal, portal, reloadWindows, signIn } from './session.ts';
import { newPasswordFields } from './signin.ts';

const server = serviceOf(portalPeopleService);

async function showDocuments() {
  const documents = (await ask(server.documents(), { coversPage: true }))?.documents;
  if (!documents) return;
  const row = ({ id, name }: (typeof documents)[number]) =>
    html`<li><a class="row" href=${fileAddress(id)} download>${icon('file')}<span class="text"><b>${name}</b></span></a></li>`;
  go({
    title: 'Documents',
    hidesMenu: true,
    view: () =>
      documents.length
        ? html`<ul class="list" aria-label="Documents">${documents.map(row)}</ul>`
        : noRows('file', { text: 'No documents yet', hint: 'The office can add some.' }),
  });
}

const passwordForm = createForm([
  { name: 'old', label: 'Old password', kind: 'password', rule: text(1, 100) },
  ...newPasswordFields,
]);
const passwordScreen = formScreen({
  title: 'Password',
  form: passwordForm,
  closesAfterSave: true,
  save: ({ old, password }) => ask(server.changePassword({ old, password }), { successText: texts.updated }),
});

/**
 * Locks the account until the person enters the password again. Reloading the page also clears what it showed, which
 * nobody else at this computer should read.
 */
async function lock() {
  if (await ask(signIn.lock())) reloadWindows();
}

const menuEntries: { name: string; label: string; right: Right; open(): unknown }[] = [
  { name: 'profile', label: 'My Profile', right: 'anyone', open: showProfile },
  { name: 'staff', label: 'Staff', right: 'staff', open: () => showFellows('Staff', server.staff) },
  { name: 'teachers', label: 'Teachers', right: 'student', open: () => showFellows('Teachers', server.teachers) },
  {
    name: 'classmates',
    label: 'Classmates',
    right: 'student',
    open: () => showFellows('Classmates', server.classmates),
  },
  { name: 'documents', label: 'Documents', right: 'anyone', open: showDocuments },
  { name: 'branches', label: 'Branch', right: 'branches', open: showBranches },
  { name: 'addresses', label: 'Addresses', right: 'staff', open: showAddresses },
  { name: 'password', label: 'Password', right: 'anyone', open: () => go(passwordScreen) },
];

/** `others` are the accounts of the same person in other branches. */
export function showPortal(others: readonly { id: string; branch: string }[]) {
  const menu = [
    ...menuEntries.filter(({ right }) => holds(account, right)),
    ...others.map(({ id, branch }) => ({
      name: `account ${id}`,
      label: `Go to ${branch}`,
      async open() {
        const opened = await ask(portal.openAccount({ account: id }));
        if (opened) enterPortal(opened);
      },
    })),
  ];
  const home: Screen = {
    title: account.organisationName,
    cssClass: 'portal',
    actions: () => [
      { label: 'Lock', icon: 'lock', run: lock },
      { label: 'Log Out', icon: 'logout', run: leavePortal },
    ],
    view: () => html`
      <section class="card"><b>${ownName}</b><small>${account.branchName}, user id ${account.member}</small></section>
      <ul class="list">${menu.map(
        ({ label, open }) =>
          html`<li><button class="row" @click=${open}><span class="text"><b>${label}</b></span>${icon('next')}</button></li>`,
      )}</ul>`,
  };
  // The portal has no shell around it, so the page itself provides these two functions of the shell.
  Object.assign(shell, {
    // Called when the server has closed the account, because another window has locked it or signed out. The page
    // that is loaded then shows the form to unlock the account or to sign in.
    reopen: () => location.reload(),
    // Called by the kit after each change of screens.
    leaveScreen() {
      chrome.leaveScreen();
      addHistoryEntry();
    },
  });
  // No item of the app's bottom menu belongs to this page, and no screen comes before its home.
  startPage({ frame: 'portal', menuItem: '', home, leavePage() {} });
  connectBackButton(() => !isOnTop(home), handleAppBack);
  // The buttons "Lock" and "Log Out" are only on the home screen, so the side menu needs an entry that leads there. The
  // menu returns to the home screen before it opens any entry, so this one has nothing left to open. An entry with
  // `isShown` stands for a part of the home screen, and is only marked while that screen is on view.
  const homeEntry = { name: 'home', label: 'Home', open() {}, isShown: () => true };
  showSideMenu('Portal', home, () => [homeEntry, ...menu]);
}
