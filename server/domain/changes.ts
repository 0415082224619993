/**
 * A record as a form leaves it: the fields that the person changed, and all others as they are stored by now. So two who
 * save the same record lose nothing. A page that names no fields means all of them.
 */
export function withChanges<T extends object>(stored: NoInfer<T>, entered: T, changed: string): T {
  const names = changed.split(',').filter(Boolean);
  const merged = { ...entered };
  if (names.length)
    for (const name of Object.keys(entered) as (keyof T & string)[])
      if (!names.includes(name)) merged[name] = stored[name];
  return merged;
}
