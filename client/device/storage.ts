/** What the device remembers between starts, by key: a word or a small record each. Rows are for the database. */
export const storage = {
  get: (key: string) => localStorage.getItem(key) ?? undefined,
  set: (key: string, value: string) => localStorage.setItem(key, value),
  keys: () => Object.keys(localStorage),
  remove: (key: string) => localStorage.removeItem(key),
  /** A stored record; a text that is none counts as nothing stored. */
  read<T>(key: string): T | undefined {
    try {
      return JSON.parse(localStorage.getItem(key) ?? 'null') ?? undefined;
    } catch {
      return undefined;
    }
  },
  write: (key: string, value: unknown) => localStorage.setItem(key, JSON.stringify(value)),
};
