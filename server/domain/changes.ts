/**
 * A record as a form leaves it: the fields that the person changed, and all others as they are stored by now. So two who
 * save the same record lose nothing. A page that names no fields means all of them.
 */
export function withChanges<T extends object>(stored: NoInfer<T>, entered: T, changed: string): T {
  const names = changed.split(',').filter(Boolean);
  const merged = { ...entered };
  if (names.length) {
    for (const name of Object.keys(entered) as (keyof T & string)[]) {
      if (!names.includes(name)) merged[name] = stored[name];
    }
  }
  return merged;
}

/**
 * The same where two write on one text: `seen` is what stood in the changed fields. Nothing when somebody else has changed
 * one of them since, which the person should read before it is written over.
 */
export function withSeenChanges<T extends object>(
  stored: NoInfer<T>,
  entered: T,
  changed: string,
  seen: readonly string[],
): T | undefined {
  const names = changed.split(',').filter((name): name is keyof T & string => name in entered);
  // A form that stays open after a save has texts as they were typed, with blanks around them.
  const isOutdated = names.some(
    (name, at) =>
      at in seen && String(stored[name]).trim() !== seen[at]!.trim() && String(stored[name]) !== String(entered[name]),
  );
  return isOutdated ? undefined : withChanges(stored, entered, changed);
}
