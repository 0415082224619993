/**
 * The screens of the sign-in. People enter their mobile number, then its PIN or, on a new device, a one-time password
 * and a new PIN. The first time they also enter their names.
 */
import { html, type TemplateResult } from 'lit-html';
import { isName, plainName } from '../../contract/names.ts';
import { loginCode, type NextStep, type SignedIn } from '../../contract/services/login.ts';
import { keepNumbers, readNumbers } from '../device/accounts.ts';
import { device } from '../device/device.ts';
import * as keys from '../device/keys.ts';
import { storage } from '../device/storage.ts';
import { backButton } from '../kit/back-button.ts';
import { drawn, store } from '../kit/draw.ts';
import { icon } from '../kit/icons.ts';
import { typed } from '../kit/typed.ts';
import type { CallOptions } from '../remote/remote.ts';
import { showToast } from './chrome.ts';
import { keepCursor, keypad } from './keypad.ts';
import { wasSignedOut } from './open-account.ts';
import { acceptPerson, deployment } from './people.ts';
import { goBack, previousScreens, type ScreenName, show, signalUntilBack, view } from './screens.ts';
import {
  accountsService as accounts,
  ask as askServer,
  forgetUnreportedLogOut,
  sessionEnd,
  signInArguments,
} from './server.ts';

const mobilePattern = /^[1-9]\d{9}$/;
const resendAfterSeconds = 90;
const timeText = (moment: Date) => new Intl.DateTimeFormat(undefined, { timeStyle: 'short' }).format(moment);
/**
 * Stored on a device after the first right one-time password. People whose device lacks it signed in with an older app,
 * and have to sign in again. If this value changed, everybody would have to.
 */
export const signInMarkValue = '19062019';

/** A phone number or mail address to which a one-time password can be sent. */
interface Target {
  text: string;
  /** The id by which `sendOtp` finds the target. */
  id: string;
}
const state = store({
  /** The mobile number in the field. */
  typedNumber: '',
  /** The mobile number that is signing in: it was in the field when Continue was tapped. */
  number: '',
  /** The last number that no institute knew: while it stays in the field, a hint is shown. */
  unknownNumber: undefined as string | undefined,
  /** The PIN or one-time password in the field. */
  typedCode: '',
  /** The PIN or one-time password that was sent to the server last. */
  sentCode: '',
  firstName: '',
  lastName: '',
  /** A name was refused, so the fields with invalid names are marked. */
  hasWrongName: false,
  targets: [] as Target[],
  /** The target to which the last one-time password was sent. */
  target: undefined as Target | undefined,
  /** How many digits the one-time password has. */
  otpLength: 4,
  /** The time of an earlier message whose password can still be used. No new one was sent then. */
  earlierMessage: undefined as Date | undefined,
  /** Seconds until the password can be sent again. */
  secondsToResend: 0,
  /**
   * The key of the mobile number, which calls send with a PIN. The server returns it for a right one-time password, and
   * the device stores it for the next time.
   */
  numberKey: '',
  /** What the screen after the one-time password asks for: a PIN, a PIN that can be skipped, or names and a PIN. */
  next: 'pin' as NextStep,
  /** The address of the page that shows the demo's messages, where the server has one. */
  outbox: '',
});

function rememberNumber(phone: string, numberKey: string) {
  const others = readNumbers().filter(stored => stored.phone !== phone);
  keepNumbers([...others, { phone, numberKey }]);
}

export function openSignInScreen(screen: ScreenName) {
  Object.assign(state, { typedCode: '', sentCode: '' });
  show(screen);
}
/**
 * Calls the server. The call is cancelled when the person goes back, so that its reply doesn't open the next screen.
 */
async function ask<Args, T>(method: (args: Args, options: CallOptions) => Promise<T>, args: Args) {
  // The server may still be ending the session of the last Log Out, and would end a new session too.
  await sessionEnd;
  return askServer(method(args, { signal: signalUntilBack() }));
}

async function enterNumber() {
  const number = state.typedNumber;
  if (!mobilePattern.test(number)) return showToast('Incorrect Mobile Number');
  state.number = number;
  const storedNumber = readNumbers().find(({ phone }) => phone === number);
  if (!storedNumber) return chooseTarget();
  state.numberKey = storedNumber.numberKey;
  openSignInScreen('pin');
}

/** Sends a one-time password to the number. If there are other numbers or addresses, people choose one first. */
async function chooseTarget() {
  const { number } = state;
  const reply = await ask(accounts.otpTargets, { phone: number });
  if (!reply) return;
  if (reply.code === loginCode.unknownNumber) {
    state.unknownNumber = number;
    return showToast('This number is not registered');
  }
  // `phone` and `mail` are another number and an address of the same person, if the server knows any.
  const { ownId, phone, phoneId, mail, mailId } = reply;
  const targets: [string | null, string | null][] = [
    [number, ownId],
    [phone, phoneId],
    [mail, mailId],
  ];
  state.targets = targets.flatMap(([text, id]) => (text && id ? [{ text, id }] : []));
  const [first, second] = state.targets;
  previousScreens.otp = second ? 'target' : 'number';
  if (first && !second) return sendOtp(first);
  openSignInScreen('target');
}

/**
 * Looks for the page with the demo's messages. The demo sends no SMS to phones, so the screen has a link to this page.
 */
async function findOutbox() {
  const address = `${window.OVConfig.account}/outbox`;
  const answer = await fetch(address, { method: 'HEAD' }).catch(() => undefined);
  state.outbox = answer?.ok ? address : '';
}

let countdown: ReturnType<typeof setInterval> | undefined;
async function sendOtp(target: Target) {
  state.target = target;
  // The server ignores `kind`, but the method has this parameter.
  const reply = await ask(accounts.sendOtp, { phone: state.number, kind: 'p', target: target.id });
  if (!reply) return;
  if (reply.code !== loginCode.ok) return showToast('The password could not be sent. Please try again later.');
  Object.assign(state, { otpLength: reply.digits ?? 4, earlierMessage: reply.earlierMessage });
  openSignInScreen('otp');
  void findOutbox();
  clearInterval(countdown);
  state.secondsToResend = resendAfterSeconds;
  countdown = setInterval(() => {
    state.secondsToResend--;
    if (state.secondsToResend <= 0) clearInterval(countdown);
  }, 1000);
}

async function enterOtp() {
  // Fewer digits than `otpLength` are allowed, because an earlier password of four digits can still work after a longer
  // one was sent.
  if (state.typedCode.length < 4) return;
  const reply = await ask(accounts.checkOtp, { phone: state.number, otp: state.typedCode });
  if (!reply) return;
  if (reply.code === loginCode.tooManyTries)
    return showToast('Too many tries. Please use "Resend OTP" or try again later.');
  if (reply.code !== loginCode.ok || !reply.numberKey || !reply.next) return showToast('Incorrect OTP');
  rememberNumber(state.number, reply.numberKey);
  storage.writeText(keys.signInMark, signInMarkValue);
  state.numberKey = reply.numberKey;
  state.next = reply.next;
  openSignInScreen('newPin');
}

async function enterPin() {
  if (state.typedCode.length < 4) return;
  const reply = await ask(accounts.checkPin, { numberKey: state.numberKey, pin: state.typedCode });
  if (!reply) return;
  if (reply.code === loginCode.tooManyTries)
    return showToast('Too many tries. Please use "Forgot ?" or try again later.');
  if (reply.code === loginCode.noPin) {
    showToast('Please create your PIN first.');
    return chooseTarget();
  }
  if (reply.code !== loginCode.ok) return showToast('Incorrect PIN');
  await signInWith(null);
}

/** Signs in and loads the page again with the person's accounts. With null, the PIN stays as it is. */
async function signInWith(newPin: string | null) {
  const reply = await ask(accounts.signIn, signInArguments(state.numberKey, newPin));
  if (reply) startWithAccounts(reply);
}
function startWithAccounts(reply: SignedIn) {
  if (reply.code === loginCode.ok && acceptPerson(reply)) {
    forgetUnreportedLogOut();
    return location.reload();
  }
  showToast('Your accounts could not be opened. Please sign in again.');
  openSignInScreen('number');
}

async function setPin() {
  if (state.typedCode.length < 4) return;
  if (state.next !== 'namesAndPin') return signInWith(state.typedCode);
  const firstName = plainName(state.firstName);
  const lastName = plainName(state.lastName);
  if (!isName(firstName) || !isName(lastName)) {
    showToast('Invalid Name');
    state.hasWrongName = true;
    await drawn();
    return document.querySelector<HTMLElement>('#signin [aria-invalid="true"]')?.focus();
  }
  const { uuid, model } = device.info;
  const { numberKey, typedCode: pin } = state;
  // The server ignores `token`, but the method has this parameter.
  const reply = await ask(accounts.register, { numberKey, firstName, lastName, uuid, model, token: null, pin });
  if (reply) startWithAccounts(reply);
}

const codePad = (label: string, { hidesDigits = false, length = 4 } = {}) =>
  keypad({
    label,
    value: state.typedCode,
    length,
    hidesDigits,
    lastSentCode: state.sentCode,
    onChange: code => {
      state.typedCode = code;
    },
  });

let isWorking = false;
/** Does nothing while the work of an earlier tap still runs. */
async function unlessBusy(work: () => Promise<unknown>) {
  if (isWorking) return;
  isWorking = true;
  await work().finally(() => {
    isWorking = false;
  });
}

/**
 * A screen of the sign-in. It is a form, so that Enter does the same as the button Continue. Without `onContinue` there
 * is no such button. `besideTitle` is a button at the right of the title.
 */
function signInPage(
  title: string,
  onContinue: (() => Promise<unknown>) | undefined,
  content: TemplateResult,
  besideTitle?: TemplateResult,
) {
  const submit = (event: Event) => {
    event.preventDefault();
    state.sentCode = state.typedCode;
    if (onContinue) void unlessBusy(onContinue);
  };
  const hasBack = ['target', 'otp', 'pin'].includes(view.screen);
  return html`
    <form class="screen" id="signin" novalidate @submit=${submit}>
      <header class="heading">
        ${hasBack ? backButton(goBack) : html`<span class="side"></span>`}
        <h1 tabindex="-1">${title}</h1>
        ${besideTitle ?? html`<span class="side"></span>`}
      </header>
      <div class="scroll signin">${content}
        ${onContinue ? html`<button class="main" @pointerdown=${keepCursor}>Continue</button>` : ''}
      </div>
    </form>`;
}

const nameField = (label: string, name: 'firstName' | 'lastName') => html`
  <input class="field" placeholder=${label} aria-label=${label} autocomplete="off" maxlength="50" .value=${state[name]}
    aria-invalid=${state.hasWrongName && !isName(plainName(state[name]))}
    @input=${(event: Event) => {
      state[name] = typed(event);
    }}>`;
const nameFields = () => html`${nameField('First Name', 'firstName')} ${nameField('Last Name', 'lastName')}`;

/** Whether the number has a PIN already. The number with which everybody can try the app never has one. */
const hasPin = () => state.next === 'optionalPin' && state.number !== deployment.trial?.number;

export const signInScreens: Partial<Record<ScreenName, () => TemplateResult>> = {
  number: () =>
    signInPage(
      'Sign in',
      enterNumber,
      html`${wasSignedOut() ? html`<p>You were signed out. Please sign in again.</p>` : ''}
        <p>${state.typedNumber === state.unknownNumber ? 'Ask your institute which number it has.' : 'Enter Your Mobile Number'}</p>
        ${keypad({
          label: 'Mobile Number',
          value: state.typedNumber,
          length: 10,
          prefix: '+91',
          onChange: number => {
            state.typedNumber = number;
          },
        })}`,
    ),
  target: () =>
    signInPage(
      'Sign in',
      undefined,
      html`<p>Get OTP on</p>
        <ul class="list">${state.targets.map(
          target => html`<li><button type="button" class="row" aria-current=${target === state.target}
            @click=${() => unlessBusy(() => sendOtp(target))}>
            ${icon(target.text.includes('@') ? 'mail' : 'phone')}<span class="text">${target.text}</span>${icon('next')}</button></li>`,
        )}</ul>`,
    ),
  otp: () =>
    signInPage(
      'Enter OTP',
      enterOtp,
      html`<p>Sent to ${state.target?.text}${state.earlierMessage ? ` at ${timeText(state.earlierMessage)}` : ''}</p>
        ${state.earlierMessage ? html`<p>Please enter the ${state.otpLength} digits of that message. They are still good.</p>` : ''}
        ${
          state.outbox
            ? html`<p>In this demo it arrives at <a href=${state.outbox} target="_blank" rel="noopener">${state.outbox}</a></p>`
            : ''
        }
        ${codePad('OTP', { length: state.otpLength })}
        <button type="button" class="quiet" ?disabled=${state.secondsToResend > 0} @click=${() => unlessBusy(() => sendOtp(state.target!))}>
          Resend OTP${state.secondsToResend > 0 ? ` in ${state.secondsToResend} seconds` : ''}</button>`,
    ),
  pin: () =>
    signInPage(
      'Enter PIN',
      enterPin,
      html`<p>+91 ${state.number}</p>
        ${codePad('PIN', { hidesDigits: true })}
        <button type="button" class="quiet" @click=${() => unlessBusy(chooseTarget)}>Forgot ?</button>`,
    ),
  newPin: () =>
    signInPage(
      'Create New Pin',
      setPin,
      html`${state.next === 'namesAndPin' ? nameFields() : ''}
        ${hasPin() ? html`<p>This number has a PIN, and Skip keeps it. A new PIN signs out all other phones.</p>` : ''}
        <p>PIN</p>${codePad('PIN')}`,
      state.next === 'optionalPin'
        ? html`<button type="button" class="word" @click=${() => unlessBusy(() => signInWith(null))}>Skip</button>`
        : undefined,
    ),
};
