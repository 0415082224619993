/**
 * A value that a screen reads from the server and shows. While it is read again, the old value stays on view, and it
 * stays when that fails. When two readings overlap, the one that began last counts.
 *
 * Every save, even a failed one, and every new day make all values old. An old value is read again as soon as it is on
 * view, so no screen has to know what its saves change on other screens.
 *
 *   const questions = createReading<readonly Question[]>();
 *   void questions.open(async () => (await ask(server.openQuestions()))?.questions);
 *   questions.view(list => html`...`)
 */
import type { TemplateResult } from 'lit-html';
import { connection } from '../frame/server.ts';
import { changesSoFar } from '../remote/client.ts';
import { inBackground } from './ask.ts';
import { blankRows } from './blank.ts';
import { isDrawing, redraw, store } from './draw.ts';
import { notLoaded } from './no-rows.ts';
import { isBusy } from './waiting.ts';

/** Returns undefined when the value could not be read; the person has been told why. */
type Source<Value> = () => Promise<Value | undefined>;

export function createReading<Value>() {
  const state = store({ value: undefined as Value | undefined, failed: false });
  let source: Source<Value> | undefined;
  let newestReading = 0;
  let isReading = false;
  /** How many changes there had been when the last reading began. */
  let changesWhenRead = 0;
  const isOld = () => changesWhenRead !== changesSoFar();

  /** Reads the value from the given source, or else from the same one again. Returns whether the value came. */
  async function read(newSource = source) {
    source = newSource;
    const thisReading = ++newestReading;
    changesWhenRead = changesSoFar();
    state.failed = false;
    isReading = true;
    let value: Value | undefined;
    try {
      value = await newSource?.();
    } finally {
      if (thisReading === newestReading) isReading = false;
    }
    if (thisReading !== newestReading) return false;
    if (value === undefined) {
      state.failed = true;
      return false;
    }
    // A save has ended during this reading, and the page may already show it. The value that was read can be older than
    // the save, so it isn't shown, and the next drawing reads again. As a first value, even an old one is shown.
    const mayUndoSave = isOld() && state.value !== undefined;
    if (mayUndoSave) redraw();
    else state.value = value;
    return true;
  }
  const refresh = () => read();
  function refreshIfOld() {
    // A reading that was begun by the person is not replaced by one in the background, which would tell nobody why it
    // has failed. When it ends, the page is drawn again.
    if (isReading || !isOld() || !source || state.value === undefined) return;
    // Only a value that is used while the page is drawn is on view.
    if (!isDrawing() || isBusy() || !connection.online) return;
    // The screen may begin a reading itself at this moment. Then a second one is not needed.
    queueMicrotask(() => {
      if (isOld() && !isReading) inBackground(refresh);
    });
  }
  return {
    get value() {
      refreshIfOld();
      return state.value;
    },
    /** Shows what this page has saved, without asking the server for it. */
    set value(value) {
      state.value = value;
    },
    /** The last reading failed; a value from before it may still be on view. */
    get failed() {
      return state.failed;
    },
    /** The last reading failed, and there is no value from before it. */
    get missing() {
      return state.failed && state.value === undefined;
    },
    read,
    refresh,
    /** Reads from another source. The old value disappears at once. */
    open(newSource: Source<Value>) {
      state.value = undefined;
      return read(newSource);
    },
    /** Shows a value that came with another reply. After a save it is read again from `newSource`, if that is given. */
    fill(value: Value, newSource?: Source<Value>) {
      source = newSource;
      changesWhenRead = changesSoFar();
      newestReading++;
      isReading = false;
      Object.assign(state, { value, failed: false });
    },
    view(draw: (value: Value) => TemplateResult) {
      refreshIfOld();
      if (state.value !== undefined) return draw(state.value);
      return state.failed ? notLoaded(refresh) : blankRows('Loading ...');
    },
  };
}
