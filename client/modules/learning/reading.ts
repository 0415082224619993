/**
 * A list or page that is read from the server and kept on the device: what is kept shows at once and stays when the
 * server can't be had. An answer for what was open before is dropped.
 */
import { commonCodes } from '../../../contract/codes.ts';
import { connection } from '../../frame/server.ts';
import { ask, askNewest } from '../../kit/ask.ts';
import { store } from '../../kit/draw.ts';
import { createReading } from '../../kit/reading.ts';
import { showAdded } from '../../kit/sight.ts';
import { Refused } from '../../remote/client.ts';
import type { CallOptions } from '../../remote/remote.ts';

interface Source<Value> {
  fetch(options: CallOptions): Promise<Value>;
  keep(value: Value): unknown;
  /** What the device has kept. */
  kept(): Promise<Value | undefined>;
}

export function createKeptReading<Value>(name: string) {
  const reading = createReading<Value>();
  const state = store({ changed: false });
  let source: Source<Value> | undefined;
  async function showKept(from: Source<Value>) {
    const kept = await from.kept();
    if (source === from) reading.value ??= kept;
  }
  async function read(from: Source<Value>) {
    const showingKept = reading.value ? undefined : showKept(from);
    let isRefused = false;
    const value = await askNewest(name, options =>
      from.fetch(options).catch(error => {
        isRefused = error instanceof Refused && error.code === commonCodes.notAllowed;
        throw error;
      }),
    );
    if (value) void from.keep(value);
    // The screen shows what the device has before it says that there is nothing.
    else await showingKept;
    // The right to read it was taken back: what the device has must not be read either.
    if (isRefused && source === from) {
      reading.value = undefined;
      state.changed = true;
    }
    return value;
  }
  /** Asks again after something was changed. */
  function renew() {
    state.changed = true;
    return reading.refresh();
  }
  return {
    get value() {
      return reading.value;
    },
    /** The server could not be asked, and the device has kept nothing. */
    get missing() {
      return reading.missing;
    },
    /** Whether something was saved since it was opened: lists that count what is in it are old then. */
    get changed() {
      return state.changed;
    },
    /**
     * Sends a change, and shows what came of it. Answers nothing when it was refused. Nobody waits for the reading:
     * a form that is still open then would be sent twice. After a refusal `failed` finds what is there by now.
     */
    async save<Reply>(call: Promise<Reply>, { done, failed }: { done?: string; failed?(): unknown } = {}) {
      const reply = await ask(call, { cover: true, ...(done ? { done } : {}) });
      if (reply) void showAdded(renew);
      // A colleague may have changed or deleted the record, or only the reply was lost.
      else if (connection.online) void reading.refresh().then(() => failed?.());
      return reply;
    },
    /** Opens another one; nothing of the one before stays. */
    open(next: Source<Value>) {
      source = next;
      state.changed = false;
      return reading.open(() => read(next));
    },
    /** Asks again for what is open. */
    refresh: reading.refresh,
    renew,
    view: reading.view,
  };
}
