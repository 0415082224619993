/**
 * Something that the server tells. Of two readings the newer one counts; what is on view stays until the next one is
 * there, also when that fails.
 *
 *   const questions = createReading<readonly Question[]>();
 *   void questions.open(async () => (await ask(server.openQuestions()))?.questions);
 *   questions.view(list => html`...`)
 */
import type { TemplateResult } from 'lit-html';
import { blankRows } from './blank.ts';
import { store } from './draw.ts';
import { notLoaded } from './no-rows.ts';

/** Answers nothing when it could not be had; the person has been told why. */
type Source<Value> = () => Promise<Value | undefined>;

export function createReading<Value>() {
  const state = store({ value: undefined as Value | undefined, failed: false });
  let source: Source<Value> = async () => undefined;
  let turn = 0;

  /** Answers whether it came. */
  async function read(next = source) {
    source = next;
    const own = ++turn;
    state.failed = false;
    const value = await next();
    if (own !== turn) return false;
    if (value === undefined) state.failed = true;
    else state.value = value;
    return value !== undefined;
  }
  const refresh = () => read();
  return {
    get value() {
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
    view(draw: (value: Value) => TemplateResult) {
      if (state.value) return draw(state.value);
      return state.failed ? notLoaded(refresh) : blankRows('Loading ...');
    },
  };
}
