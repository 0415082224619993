/**
 * A list or page that is read from the server and kept on the device: what is kept shows at once and stays when the
 * server can't be had. An answer for what was open before is dropped.
 */
import { html, type TemplateResult } from 'lit-html';
import { connection } from '../../frame/server.ts';
import { newest } from '../../kit/ask.ts';
import { blankRows } from '../../kit/blank.ts';
import { store } from '../../kit/draw.ts';
import { icon } from '../../kit/icons.ts';

interface Source<Value> {
  fetch(): Promise<Value>;
  keep(value: Value): unknown;
  /** What the device has of it. */
  kept(): Promise<Value | undefined>;
}

export function createReading<Value>(name: string) {
  const state = store({ value: undefined as Value | undefined, failed: false });
  let source: Source<Value> | undefined;
  async function read() {
    const own = source!;
    state.failed = false;
    const looked = own.kept().then(found => {
      if (source === own) state.value ??= found;
    });
    const value = await newest(name, own.fetch);
    if (source !== own) return;
    if (value) {
      state.value = value;
      await own.keep(value);
      return;
    }
    await looked;
    if (source === own) state.failed = true;
  }
  return {
    get value() {
      return state.value;
    },
    /** After something of it was saved. */
    change(value: Value) {
      state.value = value;
      void source?.keep(value);
    },
    /** Opens another one; nothing of the one before stays. */
    open(next: Source<Value>) {
      source = next;
      state.value = undefined;
      return read();
    },
    /** Asks again for what is open. */
    refresh: read,
    view(draw: (value: Value) => TemplateResult) {
      if (state.value) return draw(state.value);
      if (!state.failed) return blankRows('Loading ...');
      return html`<div class="nothing" role="status">${icon('refresh')}
        <b>${connection.online ? 'This could not be loaded.' : 'No internet connection.'}</b>
        <button class="main soft" @click=${read}>Try again</button></div>`;
    },
  };
}
