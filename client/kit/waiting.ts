/**
 * What the person waits for: calls that open something, and saves. The page is covered meanwhile. People who leave the
 * screen before a save has ended are told later how it ended.
 */
import { html } from 'lit-html';
import { emptyForm, onlyReads, Refused } from '../remote/client.ts';
import { isBack } from './back-button.ts';
import { drawn, mount, redraw, store, wait } from './draw.ts';
import { say } from './messages.ts';
import { noteViewChange } from './taps.ts';

const busy = store({
  /** How many running calls cover the page. */
  calls: 0,
  /** The person is being asked whether to wait. Meanwhile the page is not covered, so that the question takes taps. */
  isAsking: false,
});
/** Whether the page is covered and waits for an answer. */
export const isBusy = () => busy.calls > 0;
export function coverPage() {
  busy.calls++;
}
export function uncoverPage() {
  busy.calls--;
  // The reply may have changed the page. A tap that comes at once was meant for what was there before.
  if (!busy.calls) noteViewChange();
}
/** What goes on in a form without covering the page: recordings, and saves that wait until their files are uploaded. */
export const formWork = { running: 0 };
/** Draws a transparent cover that catches taps and keys while the page waits. Only the back button works through it. */
export function mountCover(container: HTMLElement, goBack: () => unknown) {
  const tapThrough = ({ clientX, clientY }: MouseEvent) => {
    const elementsBelow = document.elementsFromPoint(clientX, clientY);
    if (elementsBelow.some(isBack)) return goBack();
  };
  mount(container, () =>
    busy.calls && !busy.isAsking
      ? html`<div class="busy" role="status" aria-label="Please wait" @click=${tapThrough}></div>`
      : undefined,
  );
  const stopKey = (event: KeyboardEvent) => {
    const pressesControl =
      ['Enter', ' '].includes(event.key) && (event.target as Element).closest('button, summary, a');
    if (busy.calls && !busy.isAsking && pressesControl) event.preventDefault();
  };
  window.addEventListener('keydown', stopKey, { capture: true });
}

/** What a wait resolves to when the person has left before the work has ended. */
export const personLeft = Symbol('person left');
/** Running calls that the person waits for. Each has the function that ends the waiting, though not the call. */
type Waits = Map<Promise<unknown>, () => void>;
/** Returns the result of the work, or `personLeft` when `stopAll` ended the waiting first. */
async function waitIn<T>(waits: Waits, work: Promise<T>): Promise<T | typeof personLeft> {
  let stop = () => {};
  const stopped = new Promise<typeof personLeft>(resolve => {
    stop = () => resolve(personLeft);
  });
  waits.set(work, stop);
  try {
    return await Promise.race([work, stopped]);
  } finally {
    waits.delete(work);
  }
}
/** Stops waiting for all of this work. Returns whether there was any. */
function stopAll(waits: Waits) {
  const stops = [...waits.values()];
  for (const stop of stops) stop();
  return stops.length > 0;
}

/** Calls that load what the person is opening. */
const opening: Waits = new Map();
/** Saves that the person waits for: the whole save of a form, which may read lists at its end, and its single calls. */
const saving: Waits = new Map();
/** The calls of a save that store something. `ask` counts the running ones, and notes how the others have ended. */
export const saveCalls = { running: 0, oneWentWell: false, oneHadNoReply: false };
export function beginSaveCall() {
  // A call that begins while others are running belongs to the same save.
  if (!saveCalls.running) saveCalls.oneHadNoReply = false;
  saveCalls.running++;
}
export function endSaveCall() {
  saveCalls.running--;
}
/** Whether everything is saved. If the save is still running, it only reads lists. */
const isStored = () => saveCalls.oneWentWell && !saveCalls.running;
/** Whether a save of the screen on view is still running. */
export const isSaving = () => saving.size > 0 && !isStored();
/** Whether a call of the last save got no reply, so that nobody knows whether the server has stored it. */
export const lastSaveHadNoReply = () => saveCalls.oneHadNoReply;

/** Called when the person goes back: stops opening what was tapped. Returns whether something was being opened. */
export function cancelOpening() {
  // After a save, the screen reads its lists again. People who go back at that moment want to leave the screen, and not
  // only to stop the reading.
  if (saving.size && isStored()) return false;
  return stopAll(opening);
}

/** Waits for a save, which can be several calls. Returns `personLeft` when the person leaves before it has ended. */
export function trackSave<T>(work: Promise<T>) {
  // A new save begins. How the calls of earlier saves ended doesn't count for it.
  if (!saving.size) saveCalls.oneWentWell = false;
  return waitIn(saving, work);
}

/** Waits for the reply of a call. Returns `personLeft` when the person leaves the screen before it has come. */
export async function waitForReply<T>(call: Promise<T>) {
  // A promise that is not itself a call may save something, so the person waits for it as for a save.
  const maySave = !onlyReads(call);
  const reply = await waitIn(maySave ? saving : opening, call);
  if (reply === personLeft && maySave) void tellHowAbandonedSaveEnds(call);
  return reply;
}

/** Most saves end within this time: nobody is asked whether to wait for them. */
const questionDelayMs = 500;
/**
 * Called when somebody wants to leave the screen: waits until everything is saved. When that takes long, `askToLeave`
 * asks whether to leave at once, and gets a promise that resolves when the saves have ended. Returns "left" when the
 * person does not wait for them, and "stays" when the person remains on the screen.
 */
export async function waitForSaves(
  askToLeave: (savesEnd: Promise<unknown>) => Promise<boolean>,
): Promise<'nothing to wait for' | 'left' | 'stays'> {
  // A save that is not stored yet and doesn't cover the page waits for the person, for example for the answer to a
  // question.
  const isWaitingForPerson = !busy.calls && !isStored();
  if (!saving.size || isWaitingForPerson) return 'nothing to wait for';

  let isOver = false;
  const savesEnd = Promise.allSettled(saving.keys())
    .then(drawn)
    .then(() => {
      isOver = true;
    });
  await Promise.race([savesEnd, wait(questionDelayMs)]);
  if (isOver) return 'nothing to wait for';

  // When only lists are still being read, nothing can be lost, and nobody is asked.
  if (!isStored()) {
    busy.isAsking = true;
    const leaves = await askToLeave(savesEnd);
    busy.isAsking = false;
    if (isOver) return 'nothing to wait for';
    if (!leaves) return 'stays';
  }
  stopAll(saving);
  stopAll(opening);
  await drawn();
  return 'left';
}

/** Running calls whose screen the person has left. `waitForReply` adds them a moment after `stopAll`. */
const abandonedSaves = new Set<Promise<unknown>>();
/** Waits for the saves whose screens the person has left. Returns whether there were any, and all went well. */
export async function waitForAbandonedSaves() {
  // By then the calls of a screen that was left just now are among them.
  await drawn();
  const outcomes = await Promise.allSettled(abandonedSaves);
  return outcomes.length > 0 && outcomes.every(({ status }) => status === 'fulfilled');
}
/** Tells somebody who left the screen during a save how the save ended. The form is emptied once it went well. */
async function tellHowAbandonedSaveEnds(call: Promise<unknown>) {
  abandonedSaves.add(call);
  try {
    await call;
    emptyForm(call);
    say('What you left has been saved.', 'good');
  } catch (error) {
    say(error instanceof Refused ? 'What you left was not saved.' : 'What you left may not have been saved.');
  }
  abandonedSaves.delete(call);
  redraw();
}
