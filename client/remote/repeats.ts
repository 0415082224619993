/** Remembers the last writing call of each service, to refuse the same call after a double tap. */
import type { WireCall } from '../../contract/wire.ts';
import { CallError } from './call-error.ts';

const repeatMs = 2000;
/** A writing call that was made. */
export interface Write {
  service: string;
  /** The called methods with their arguments. */
  json: string;
  time: number;
}
export function createRepeatCheck() {
  const lastWrites = new Map<string, Write>();
  return {
    /** Notes a writing call. Throws when the same call was made less than two seconds ago and has not failed. */
    begin(calls: readonly WireCall[]): Write {
      const { service } = calls[0]!;
      const lastWrite = lastWrites.get(service);
      const write = { service, json: JSON.stringify(calls), time: performance.now() };
      // Screens show no message for this error: the first of the two calls tells how it has ended.
      if (lastWrite?.json === write.json && write.time < lastWrite.time + repeatMs) throw new CallError('', 'repeated');
      lastWrites.set(service, write);
      return write;
    },
    /** After a failure the person may make the same call again at once. */
    forget(write: Write) {
      if (lastWrites.get(write.service) === write) lastWrites.delete(write.service);
    },
  };
}
