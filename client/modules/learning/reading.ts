/**
 * A list or page that is read from the server and cached on the device. The cached value shows at once, and stays when
 * the server can't be reached. A reply that comes after something else was opened is dropped.
 */
import { commonCodes } from '../../../contract/codes.ts';
import { connection } from '../../frame/server.ts';
import { ask, askNewest } from '../../kit/ask.ts';
import { store } from '../../kit/draw.ts';
import { createReading } from '../../kit/reading.ts';
import { scrollToRowAddedBy } from '../../kit/sight.ts';
import { asReading, type Call, Refused } from '../../remote/client.ts';
import type { CallOptions } from '../../remote/remote.ts';

interface Source<Value> {
  fetch(options: CallOptions): Promise<Value>;
  writeCache(value: Value): unknown;
  readCache(): Promise<Value | undefined>;
}
interface SaveOptions {
  successText?: string;
  /** Called after a failure, once the newest value has been read. */
  onFailure?(): unknown;
}

/** `name` is the same for readings that replace each other: a newer call of that name cancels the one before. */
export function createCachedReading<Value>(name: string) {
  const reading = createReading<Value>();
  const state = store({ changed: false });
  /** The source that was opened last. */
  let openSource: Source<Value> | undefined;
  async function showCached(source: Source<Value>) {
    const cached = await source.readCache();
    if (openSource === source) reading.value ??= cached;
  }
  async function read(source: Source<Value>) {
    const showingCached = reading.value ? undefined : showCached(source);
    let isRefused = false;
    const noteRefusal = (error: unknown) => {
      isRefused = error instanceof Refused && error.code === commonCodes.notAllowed;
      throw error;
    };
    const value = await askNewest(name, options => asReading(source.fetch(options).catch(noteRefusal)));
    if (value) {
      void source.writeCache(value);
      return value;
    }
    // Otherwise the screen would say that nothing could be loaded, until the cached value comes.
    await showingCached;
    // Somebody whose right to read the list was taken back must not see the cached list either. `changed` makes the
    // screen before this one read its own list again.
    if (isRefused && openSource === source) {
      reading.value = undefined;
      state.changed = true;
    }
    return undefined;
  }
  /** Reads from the server again after a change, and notes that there was one. */
  function renew() {
    state.changed = true;
    return reading.refresh();
  }
  return {
    get value() {
      return reading.value;
    },
    /** Whether there is nothing to show: the server could not be reached, and the cache is empty. */
    get missing() {
      return reading.missing;
    },
    /**
     * Whether something was saved since the list or page was opened. Screens that count its rows then have to be read
     * again.
     */
    get changed() {
      return state.changed;
    },
    /**
     * Sends a change, and returns the reply or, when the change failed, undefined. It doesn't wait until the value has
     * been read again, so that a form closes at once and nobody sends it twice.
     */
    async save<Reply>(call: Call<Reply>, { successText, onFailure }: SaveOptions = {}) {
      const reply = await ask(call, { coversPage: true, successText });
      if (reply) void scrollToRowAddedBy(renew);
      // A colleague may have changed or deleted the record, or only the reply was lost.
      else if (connection.online) void reading.refresh().then(() => onFailure?.());
      return reply;
    },
    /** Opens another list or page. The value of the one before is dropped. */
    open(source: Source<Value>) {
      openSource = source;
      state.changed = false;
      return reading.open(() => read(source));
    },
    /** Reads the open list or page from the server again. */
    refresh: reading.refresh,
    renew,
    view: reading.view,
  };
}
