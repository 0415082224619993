/**
 * A list or page that is read from the server and kept on the device: what is kept shows at once and stays when the
 * server can't be had. An answer for what was open before is dropped.
 */
import type { TemplateResult } from 'lit-html';
import { connection } from '../../frame/server.ts';
import { ask, newest } from '../../kit/ask.ts';
import { blankRows } from '../../kit/blank.ts';
import { store } from '../../kit/draw.ts';
import { notLoaded } from '../../kit/no-rows.ts';
import { Refused } from '../../remote/client.ts';

interface Source<Value> {
  fetch(): Promise<Value>;
  keep(value: Value): unknown;
  /** What the device has of it. */
  kept(): Promise<Value | undefined>;
}

/** It was deleted or taken back, or is not for this person any more. */
const gone = 1001;

export function createReading<Value>(name: string) {
  const state = store({ value: undefined as Value | undefined, failed: false, changed: false });
  let source: Source<Value> | undefined;
  let reads = 0;
  async function read() {
    const own = source!;
    const turn = ++reads;
    state.failed = false;
    const looked = state.value
      ? undefined
      : own.kept().then(found => {
          if (source === own) state.value ??= found;
        });
    let refused = false;
    const value = await newest(name, () =>
      own.fetch().catch(error => {
        refused = error instanceof Refused && error.code === gone;
        throw error;
      }),
    );
    if (source !== own) return;
    if (value) {
      state.value = value;
      await own.keep(value);
      return;
    }
    await looked;
    // A newer reading may be on its way: that one tells how it ended.
    if (turn !== reads) return;
    state.failed = true;
    // What was taken back is not for reading any more.
    if (refused) Object.assign(state, { value: undefined, changed: true });
  }
  /** Asks again after something of it was changed. */
  function renew() {
    state.changed = true;
    return read();
  }
  return {
    get value() {
      return state.value;
    },
    /** The server did not tell it, and the device has nothing of it. */
    get missing() {
      return state.failed && !state.value;
    },
    /** Whether something of what is open was saved: lists that count it are old then. */
    get changed() {
      return state.changed;
    },
    /**
     * Sends a change, and shows what came of it. Answers nothing when it was refused. Nobody waits for the reading:
     * a form that is still open then would be sent twice.
     */
    async save<Reply>(call: Promise<Reply>, done?: string) {
      const reply = await ask(call, { cover: true, ...(done ? { done } : {}) });
      if (reply) void renew();
      // A colleague may have deleted it, or only the answer was lost.
      else if (connection.online) void read();
      return reply;
    },
    /** Opens another one; nothing of the one before stays. */
    open(next: Source<Value>) {
      source = next;
      Object.assign(state, { value: undefined, changed: false });
      return read();
    },
    /** Asks again for what is open. */
    refresh: read,
    renew,
    view(draw: (value: Value) => TemplateResult) {
      if (state.value) return draw(state.value);
      return state.failed ? notLoaded(read) : blankRows('Loading ...');
    },
  };
}
