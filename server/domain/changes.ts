/**
 * Returns the record to save after a person has edited it in a form. `changed` names the fields that the person has
 * changed, such as "name,ends". Their values are taken from the form, and all others from the stored record, so that
 * two people who edit the same record at once don't undo each other's changes. If `changed` is empty, all fields are
 * taken from the form.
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
 * Does what `withChanges` does, for texts that several people write on. `seen` has the values that the changed fields
 * had when the form was opened, in the order of `changed`. Returns undefined when somebody else has changed one of
 * these fields since: the person should read the new text before replacing it. A page that sends no `seen` is never
 * refused.
 */
export function withSeenChanges<T extends object>(
  stored: NoInfer<T>,
  entered: T,
  changed: string,
  seen: readonly string[],
): T | undefined {
  const isOutdated = changed.split(',').some((changedName, index) => {
    if (!(changedName in entered)) return false;
    const name = changedName as keyof T;
    // Texts are trimmed when they are saved, but a form that stays open after a save still has them as typed.
    const hasChangedSince = index in seen && String(stored[name]).trim() !== seen[index]!.trim();
    // Two people can make the same change.
    const isSameChange = String(stored[name]) === String(entered[name]);
    return hasChangedSince && !isSameChange;
  });
  return isOutdated ? undefined : withChanges(stored, entered, changed);
}
