/**
 * The portal's forms to sign in with a user id and a password, to get a new password, and to unlock a locked account.
 */
import { html } from 'lit-html';
import { digits, password, text } from '../../contract/rules.ts';
import { portalCode } from '../../contract/services/portal.ts';
import { ask } from '../kit/ask.ts';
import { drawn, mount, store } from '../kit/draw.ts';
import { createForm, type Field } from '../kit/form.ts';
import { say, texts } from '../kit/messages.ts';
import { addHistoryEntry, connectBackButton } from './back.ts';
import { enterPortal, leavePortal, signIn } from './session.ts';
import { siteInstitute } from './site.ts';

const newPassword = { kind: 'password', rule: password(8, 16) } as const;
export const newPasswordFields = [
  {
    ...newPassword,
    name: 'password',
    label: 'New password',
    // Only the form in `home.ts`, for people who are signed in, also has the field `old`.
    check: (chosen, { old }) => (chosen === old ? 'This is the old password' : undefined),
  },
  {
    ...newPassword,
    name: 'again',
    label: 'The same again',
    check: (again, { password }) => (again === password ? undefined : texts.otherPassword),
  },
] as const satisfies Field[];

const state = store({
  step: 'signIn' as keyof typeof steps,
  /** The user id for which a password is being chosen. */
  user: '',
  /** The name of the person whose account is locked. */
  lockedName: '',
  /** Whether the person has just asked for a password. A text then says that it may be on its way. */
  hasRequested: false,
});
/** Shows another form, with the cursor in the first field that is still empty. */
async function show(changes: Partial<typeof state>) {
  Object.assign(state, changes);
  await drawn();
  // A site that has the portal in a frame would scroll to it while somebody reads something else.
  if (!document.hasFocus()) return;
  [...document.querySelectorAll<HTMLInputElement>('.form input')].find(({ value }) => !value)?.focus();
}
const showSignInStep = () => show({ step: 'signIn' });

const signInForm = createForm([
  { name: 'user', label: 'User id', kind: 'number', rule: digits(1, 12) },
  { name: 'password', label: 'Password', kind: 'password', rule: text(1, 100) },
]);
const requestForm = createForm([
  { name: 'contact', label: 'Mobile number or e-mail address', rule: text(1, 254) },
  { name: 'name', label: 'Full name of the student or colleague', rule: text(1, 80) },
]);
const newPasswordForm = createForm(newPasswordFields);
const unlockForm = createForm([{ name: 'password', label: 'Password', kind: 'password', rule: text(1, 100) }]);

/**
 * How long people wait before the same password is sent again. A new one replaces the one before, so the first message
 * would arrive with a password that no longer works.
 */
const waitingMinutes = 6;
/** For whom a password was requested last, and when. Undefined once somebody has tried to sign in since. */
let lastRequest: { recipient: string; time: number } | undefined;
const isWaiting = (recipient: string) =>
  lastRequest?.recipient === recipient && performance.now() - lastRequest.time < waitingMinutes * 60_000;

async function signInByPassword() {
  const { user, password } = signInForm.read();
  // After a wrong try people may need another one-time password at once.
  lastRequest = undefined;
  const opened = await ask(signIn.signIn({ user, password, site: siteInstitute() }), {
    onErrorCode: {
      [portalCode.choosePassword]() {
        void show({ user, step: 'choose', hasRequested: false });
        addHistoryEntry();
      },
    },
  });
  if (opened) enterPortal(opened);
}
async function requestPassword() {
  const { contact, name } = requestForm.read();
  const recipient = `${contact} ${name}`;
  if (isWaiting(recipient)) {
    say(`You have just asked for this password. If no message comes, ask again after ${waitingMinutes} minutes.`);
    return;
  }
  if (!(await ask(signIn.sendPassword({ contact, name })))) return;
  lastRequest = { recipient, time: performance.now() };
  signInForm.reset();
  void show({ step: 'signIn', hasRequested: true });
}
async function choosePassword() {
  const { password } = newPasswordForm.read();
  const saved = await ask(signIn.choosePassword({ user: state.user, password }), { successText: texts.updated });
  if (!saved) return;
  signInForm.reset();
  signInForm.write('user', state.user);
  void showSignInStep();
}
async function unlock() {
  const opened = await ask(signIn.unlock(unlockForm.read()), {
    onErrorCode: {
      [portalCode.notUnlocked]: ({ number }) => say(`The password is wrong.\nTries left: ${number}`),
      // Nobody is signed in any more, for example after the session has ended. The page then shows the form to sign in.
      [portalCode.signInAnew]: leavePortal,
    },
  });
  if (opened) enterPortal(opened);
}

const steps = {
  signIn: {
    title: 'Sign In',
    form: signInForm,
    button: 'Sign In',
    run: signInByPassword,
    secondButton: {
      label: 'Get a password, or a new one',
      run() {
        void show({ step: 'request' });
        addHistoryEntry();
      },
    },
  },
  request: {
    title: 'Get a Password',
    form: requestForm,
    button: 'Send',
    run: requestPassword,
    secondButton: { label: 'Back', run: showSignInStep },
  },
  choose: {
    title: 'Choose a Password',
    form: newPasswordForm,
    button: 'Save',
    run: choosePassword,
    secondButton: undefined,
  },
  unlock: {
    title: 'Locked',
    form: unlockForm,
    button: 'Unlock',
    run: unlock,
    secondButton: { label: 'Log Out', run: leavePortal },
  },
};

/** The text above the fields: whose account is locked, or that a password is on its way. */
function introduction() {
  if (state.step === 'unlock') return html`<p>${state.lockedName}</p>`;
  if (state.step !== 'signIn' || !state.hasRequested) return '';
  return html`<p>If your institute has this name with this number or address, your user id and a one-time password are
    on their way. Nothing came? Check the name.</p>`;
}
function view() {
  const { title, form, button, run, secondButton } = steps[state.step];
  return html`
    <div class="welcome"><img src="/icon.svg" alt=""><b>Orvellium</b><p>For staff, students and their families.</p></div>
    <main><section class="screen">
      <header class="heading"><h1>${title}</h1></header>
      <form class="form" @submit=${(event: Event) => {
        event.preventDefault();
        if (form.isValid()) void run();
      }}>
        ${introduction()}${form.fields()}
        <button class="main">${button}</button>
        ${
          secondButton
            ? html`<button type="button" class="quiet" @click=${secondButton.run}>${secondButton.label}</button>`
            : ''
        }
      </form></section></main>`;
}

/** `lockedName` is the name of the person whose account is locked; null shows the form to sign in. */
export function showSignIn(lockedName: string | null) {
  void show(lockedName ? { step: 'unlock', lockedName } : {});
  const hasStepBefore = () => state.step === 'request' || state.step === 'choose';
  connectBackButton(hasStepBefore, showSignInStep);
  const container = document.getElementById('app')!;
  // The styles of the sign-in are written for this id.
  container.id = 'home';
  mount(container, view);
}
