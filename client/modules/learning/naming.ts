/**
 * Adds, renames and deletes the rows of a list of subjects, chapters or topics.
 *
 *   const names = createNaming<Topic>({ rowKind: 'Topic', add, rename, remove, showAll });
 *   names.restoreTypedName(chapter.id)  // shows a name that was typed for this list before, but not added
 *   names.menuButton(topic)             // the button in a row that opens its menu
 *   names.addLine()                     // the field below the list that adds a name
 *   names.focusAddLine()                // puts the cursor into that field
 */
import { createAddLine, nameRule } from '../../kit/add-line.ts';
import { createForm } from '../../kit/form.ts';
import { formScreen } from '../../kit/form-screen.ts';
import { go, type MenuItem, optionsButton, showMenu } from '../../kit/screens.ts';
import type { Written } from '../../remote/client.ts';

interface Naming<Row> {
  /** What a row is called in titles and labels, "Topic". */
  rowKind: string;
  /** `add`, `rename` and `remove` return undefined when the server refused. The typed name then stays in its field. */
  add(name: string, writtenIn: Written): Promise<unknown>;
  rename(row: Row, name: string): Promise<unknown>;
  remove(row: Row): Promise<unknown>;
  /** Clears the search in the list, so that a name which was just added is visible. */
  showAll(): void;
  /** Further items for a row's menu. */
  more?(row: Row): readonly MenuItem[];
}

export function createNaming<Row extends { name: string }>({
  rowKind,
  add,
  rename,
  remove,
  showAll,
  more,
}: Naming<Row>) {
  const line = createAddLine({
    rowKind,
    async add(name, writtenIn) {
      const added = await add(name, writtenIn);
      if (added) showAll();
      return added;
    },
  });
  const form = createForm([{ name: 'name', label: `${rowKind} Name`, rule: nameRule }]);
  const edit = (row: Row) => {
    form.reset();
    form.fill({ name: row.name });
    go(formScreen({ title: `Edit ${rowKind}`, form, closesAfterSave: true, save: ({ name }) => rename(row, name) }));
    void form.focus();
  };
  return {
    restoreTypedName: line.openDraft,
    addLine: line.view,
    focusAddLine: line.focus,
    menuButton: (row: Row) =>
      optionsButton(row.name, () =>
        showMenu(
          [
            { label: 'Edit', run: () => edit(row) },
            ...(more?.(row) ?? []),
            { label: 'Delete', confirm: 'Are you sure ?', danger: true, run: () => remove(row) },
          ],
          row.name,
        ),
      ),
  };
}
