/**
 * Something that the server tells. Of two readings the newer one counts; what is on view stays until the next one is
 * there, also when that fails. Once a save has ended, well or badly, or another day has begun, what is on view is read
 * anew, and the rest when it comes on view: no screen has to know what its saves change elsewhere.
 *
 *   const questions = createReading<readonly Question[]>();
 *   void questions.open(async () => (await ask(server.openQuestions()))?.questions);
 *   questions.view(list => html`...`)
 */
import type { TemplateResult } from 'lit-html';
import { connection } from '../frame/server.ts';
import { changesSoFar } from '../remote/client.ts';
import { inBackground, isBusy } from './ask.ts';
import { blankRows } from './blank.ts';
import { isDrawing, redraw, store } from './draw.ts';
import { notLoaded } from './no-rows.ts';

/** Answers nothing when it could not be had; the person has been told why. */
type Source<Value> = () => Promise<Value | undefined>;

export function createReading<Value>() {
  const state = store({ value: undefined as Value | undefined, failed: false });
  let source: Source<Value> | undefined;
  let newestReading = 0;
  /** The changes until it was asked for. */
  let changesWhenRead = 0;

  /** Answers whether it came. */
  async function read(next = source) {
    source = next;
    const thisReading = ++newestReading;
    const changesBefore = changesSoFar();
    changesWhenRead = changesBefore;
    state.failed = false;
    const value = await next?.();
    if (thisReading !== newestReading) return false;
    // A save that ended meanwhile is on view already: this may be from before it, and the next reading follows.
    if (value !== undefined && state.value !== undefined && changesBefore !== changesSoFar()) {
      redraw();
      return true;
    }
    if (value === undefined) state.failed = true;
    else state.value = value;
    return value !== undefined;
  }
  const refresh = () => read();
  function refreshIfOld() {
    const isOld = changesWhenRead !== changesSoFar() && source && state.value !== undefined;
    if (!isOld || !isDrawing() || isBusy() || !connection.online) return;
    // The screen may start the same reading in this turn: one is enough.
    queueMicrotask(() => {
      if (changesWhenRead !== changesSoFar()) inBackground(refresh);
    });
  }
  return {
    get value() {
      refreshIfOld();
      return state.value;
    },
    /** What was saved here is known without asking again. */
    set value(value) {
      state.value = value;
    },
    /** The last reading brought nothing. */
    get failed() {
      return state.failed;
    },
    /** There is nothing to show either. */
    get missing() {
      return state.failed && state.value === undefined;
    },
    read,
    refresh,
    /** Reads something else; nothing of what was there before stays. */
    open(next: Source<Value>) {
      state.value = undefined;
      return read(next);
    },
    /** Something that came with another reply. */
    fill(value: Value) {
      source = undefined;
      newestReading++;
      Object.assign(state, { value, failed: false });
    },
    view(draw: (value: Value) => TemplateResult) {
      refreshIfOld();
      if (state.value) return draw(state.value);
      return state.failed ? notLoaded(refresh) : blankRows('Loading ...');
    },
  };
}
