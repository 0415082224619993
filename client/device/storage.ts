/** Stores texts and small records on the device, by the keys of `keys.ts`. Tables belong in the local database. */
export const storage = {
  readText: (key: string) => localStorage.getItem(key) ?? undefined,
  writeText: (key: string, value: string) => localStorage.setItem(key, value),
  keys: () => Object.keys(localStorage),
  remove: (key: string) => localStorage.removeItem(key),
  /** Reads what `write` has stored. Undefined when there is nothing, or a text that is no JSON. */
  read<T>(key: string): T | undefined {
    try {
      return JSON.parse(localStorage.getItem(key) ?? 'null') ?? undefined;
    } catch {
      return undefined;
    }
  },
  /** Stores a value as JSON. */
  write: (key: string, value: unknown) => localStorage.setItem(key, JSON.stringify(value)),
};
