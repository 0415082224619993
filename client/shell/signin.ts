/** Sign-in: number, one-time password or PIN, new PIN, and names for who registers. */
import { html, type TemplateResult } from 'lit-html';
import { isName } from '../../contract/names.ts';
import { loginCode, type NextStep } from '../../contract/services/login.ts';
import { keepNumbers, readNumbers } from '../device/accounts.ts';
import { device } from '../device/device.ts';
import * as keys from '../device/keys.ts';
import { storage } from '../device/storage.ts';
import { backButton } from '../kit/back-button.ts';
import { drawn, store } from '../kit/draw.ts';
import { icon } from '../kit/icons.ts';
import { typed } from '../kit/typed.ts';
import type { CallOptions } from '../remote/remote.ts';
import { showError } from './chrome.ts';
import { keepCursor, keypad } from './keypad.ts';
import { isSignedOut } from './open-account.ts';
import { acceptPerson } from './people.ts';
import { back, goBack, type ScreenName, show, staying, view } from './screens.ts';
import { accountsService as accounts, ask as askServer, clearLeaving, sessionEnd, signInArguments } from './server.ts';

const mobilePattern = /^[1-9]\d{9}$/;
const resendAfterSeconds = 90;
const timeText = (moment: Date) => new Intl.DateTimeFormat(undefined, { timeStyle: 'short' }).format(moment);
/** Stored once a one-time password was right. A device without it has signed in with an older app, and does so anew. */
export const signedInMark = '19062019';

interface Target {
  text: string;
  id: string;
}
const state = store({
  /** The number as it is typed, and as it was when Continue was tapped. */
  typed: '',
  number: '',
  /** A number that no institute has. */
  unknown: undefined as string | undefined,
  /** The digits of a PIN or one-time password, and those that were sent last. */
  code: '',
  sent: '',
  firstName: '',
  lastName: '',
  /** A name was refused: the wrong ones are marked. */
  misnamed: false,
  targets: [] as Target[],
  target: undefined as Target | undefined,
  /** How many digits the one-time password has. */
  digits: 4,
  /** When an earlier password was sent that is still good: no new one comes. */
  before: undefined as Date | undefined,
  /** Seconds until the password can be sent again. */
  seconds: 0,
  /** The id of the number, from this device's memory or from the last right password. */
  person: '',
  next: 'pin' as NextStep,
  /** The address of the page that shows the demo's messages, where the server has one. */
  outbox: '',
});

function rememberNumber(number: string, person: string) {
  const others = readNumbers().filter(({ phone }) => phone !== number);
  keepNumbers([...others, { phone: number, person }]);
}

export function openSignInScreen(screen: ScreenName) {
  Object.assign(state, { code: '', sent: '' });
  show(screen);
}
async function ask<Args, T>(method: (args: Args, options: CallOptions) => Promise<T>, args: Args) {
  await sessionEnd;
  return askServer(method(args, { signal: staying() }));
}

async function enterNumber() {
  const number = state.typed;
  if (!mobilePattern.test(number)) return showError('Incorrect Mobile Number');
  state.number = number;
  const known = readNumbers().find(({ phone }) => phone === number);
  if (!known) return chooseTarget();
  state.person = known.person;
  openSignInScreen('pin');
}

/** Sends the password to the number itself, or lets the person choose where else. */
async function chooseTarget() {
  const { number } = state;
  const reply = await ask(accounts.otpTargets, { phone: number });
  if (!reply) return;
  if (reply.code === loginCode.unknownNumber) {
    state.unknown = number;
    return showError('This number is not registered');
  }
  const { own, phone, phoneId, mail, mailId } = reply;
  const targets: [string | null, string | null][] = [
    [number, own],
    [phone, phoneId],
    [mail, mailId],
  ];
  state.targets = targets.flatMap(([text, id]) => (text && id ? [{ text, id }] : []));
  const [only, another] = state.targets;
  back.otp = another ? 'target' : 'number';
  if (only && !another) return sendOtp(only);
  openSignInScreen('target');
}

/** In the demo no SMS reaches a phone: the screen leads to the page that shows them. */
async function findOutbox() {
  const address = `${window.OVConfig.account}/outbox`;
  const answer = await fetch(address, { method: 'HEAD' }).catch(() => undefined);
  state.outbox = answer?.ok ? address : '';
}

let countdown: ReturnType<typeof setInterval> | undefined;
async function sendOtp(target: Target) {
  state.target = target;
  const reply = await ask(accounts.sendOtp, { phone: state.number, kind: 'p', target: target.id });
  if (!reply) return;
  if (reply.code !== loginCode.ok) return showError('The password could not be sent. Please try again later.');
  Object.assign(state, { digits: reply.digits ?? 4, before: reply.before });
  openSignInScreen('otp');
  void findOutbox();
  clearInterval(countdown);
  state.seconds = resendAfterSeconds;
  countdown = setInterval(() => {
    state.seconds--;
    if (state.seconds <= 0) clearInterval(countdown);
  }, 1000);
}

async function enterOtp() {
  // Not compared with `digits`: a password of four may still be good when a longer one is on its way.
  if (state.code.length < 4) return;
  const reply = await ask(accounts.checkOtp, { phone: state.number, otp: state.code });
  if (!reply) return;
  if (reply.code === loginCode.tooManyTries)
    return showError('Too many tries. Please use "Resend OTP" or try again later.');
  if (reply.code !== loginCode.ok || !reply.person || !reply.next) return showError('Incorrect OTP');
  rememberNumber(state.number, reply.person);
  storage.set(keys.signInMark, signedInMark);
  state.person = reply.person;
  state.next = reply.next;
  openSignInScreen('newPin');
}

async function enterPin() {
  if (state.code.length < 4) return;
  const reply = await ask(accounts.checkPin, { person: state.person, pin: state.code });
  if (!reply) return;
  if (reply.code === loginCode.tooManyTries)
    return showError('Too many tries. Please use "Forgot ?" or try again later.');
  if (reply.code === loginCode.noPin) {
    showError('Please create your PIN first.');
    return chooseTarget();
  }
  if (reply.code !== loginCode.ok) return showError('Incorrect PIN');
  await finish(null);
}

/** Fetches the person's accounts, setting a new PIN on the way, and starts the shell anew with them. */
async function finish(pin: string | null) {
  const reply = await ask(accounts.signIn, signInArguments(state.person, pin));
  if (reply) enter(reply);
}
function enter(reply: Parameters<typeof acceptPerson>[0]) {
  if (reply.code === loginCode.ok && acceptPerson(reply)) {
    clearLeaving();
    return location.reload();
  }
  showError('Your accounts could not be opened. Please sign in again.');
  openSignInScreen('number');
}

async function setPin() {
  if (state.code.length < 4) return;
  if (state.next !== 'namesAndPin') return finish(state.code);
  const firstName = state.firstName.trim();
  const lastName = state.lastName.trim();
  if (!isName(firstName) || !isName(lastName)) {
    showError('Invalid Name');
    state.misnamed = true;
    await drawn();
    return document.querySelector<HTMLElement>('#signin [aria-invalid="true"]')?.focus();
  }
  const { uuid, model } = device.info;
  const { person, code: pin } = state;
  const reply = await ask(accounts.register, { person, firstName, lastName, uuid, model, token: null, pin });
  if (reply) enter(reply);
}

const codePad = (label: string, hidden = false, length = 4) =>
  keypad({
    label,
    value: state.code,
    length,
    hidden,
    sent: state.sent,
    change: code => {
      state.code = code;
    },
  });

let isWorking = false;
/** While a call is on its way, a second tap does nothing. */
async function once(work: () => Promise<unknown>) {
  if (isWorking) return;
  isWorking = true;
  await work().finally(() => {
    isWorking = false;
  });
}

/** A screen is a form, so that Enter goes on. */
function page(
  title: string,
  go: (() => Promise<unknown>) | undefined,
  content: TemplateResult,
  beside?: TemplateResult,
) {
  const submit = (event: Event) => {
    event.preventDefault();
    state.sent = state.code;
    if (go) void once(go);
  };
  const hasBack = ['target', 'otp', 'pin'].includes(view.screen);
  return html`
    <form class="screen" id="signin" novalidate @submit=${submit}>
      <header class="heading">
        ${hasBack ? backButton(goBack) : html`<span class="side"></span>`}
        <h1 tabindex="-1">${title}</h1>
        ${beside ?? html`<span class="side"></span>`}
      </header>
      <div class="scroll signin">${content}
        ${go ? html`<button class="main" @pointerdown=${keepCursor}>Continue</button>` : ''}
      </div>
    </form>`;
}

const nameField = (label: string, value: string, change: (value: string) => void) => html`
  <input class="field" placeholder=${label} aria-label=${label} autocomplete="off" maxlength="50" .value=${value}
    aria-invalid=${state.misnamed && !isName(value.trim())} @input=${(event: Event) => change(typed(event))}>`;

export const signInScreens: Partial<Record<ScreenName, () => TemplateResult>> = {
  number: () =>
    page(
      'Sign in',
      enterNumber,
      html`${isSignedOut() ? html`<p>You were signed out. Please sign in again.</p>` : ''}
        <p>${state.typed === state.unknown ? 'Ask your institute which number it has.' : 'Enter Your Mobile Number'}</p>
        ${keypad({
          label: 'Mobile Number',
          value: state.typed,
          length: 10,
          prefix: '+91',
          change: number => {
            state.typed = number;
          },
        })}`,
    ),
  target: () =>
    page(
      'Sign in',
      undefined,
      html`<p>Get OTP on</p>
        <ul class="list">${state.targets.map(
          target => html`<li><button type="button" class="row" aria-current=${target === state.target}
            @click=${() => once(() => sendOtp(target))}>
            ${icon(target.text.includes('@') ? 'mail' : 'phone')}<span class="text">${target.text}</span>${icon('next')}</button></li>`,
        )}</ul>`,
    ),
  otp: () =>
    page(
      'Enter OTP',
      enterOtp,
      html`<p>Sent to ${state.target?.text}${state.before ? ` at ${timeText(state.before)}` : ''}</p>
        ${state.before ? html`<p>Please enter the ${state.digits} digits of that message. They are still good.</p>` : ''}
        ${
          state.outbox
            ? html`<p>In this demo it arrives at <a href=${state.outbox} target="_blank" rel="noopener">${state.outbox}</a></p>`
            : ''
        }
        ${codePad('OTP', false, state.digits)}
        <button type="button" class="quiet" ?disabled=${state.seconds > 0} @click=${() => once(() => sendOtp(state.target!))}>
          Resend OTP${state.seconds > 0 ? ` in ${state.seconds} seconds` : ''}</button>`,
    ),
  pin: () =>
    page(
      'Enter PIN',
      enterPin,
      html`<p>+91 ${state.number}</p>
        ${codePad('PIN', true)}
        <button type="button" class="quiet" @click=${() => once(chooseTarget)}>Forgot ?</button>`,
    ),
  newPin: () =>
    page(
      'Create New Pin',
      setPin,
      html`
        ${
          state.next === 'namesAndPin'
            ? html`${nameField('First Name', state.firstName, name => {
                state.firstName = name;
              })}
                ${nameField('Last Name', state.lastName, name => {
                  state.lastName = name;
                })}`
            : ''
        }
        <p>PIN</p>${codePad('PIN')}`,
      state.next === 'optionalPin'
        ? html`<button type="button" class="word" @click=${() => once(() => finish(null))}>Skip</button>`
        : undefined,
    ),
};
