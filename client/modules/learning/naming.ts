/**
 * The names of subjects, chapters and topics, whose rows have options of their own: for lists that a reading holds.
 *
 *   const names = createNaming<Topic>({ what: 'Topic', add, rename, remove });
 *   names.options(topic)   // the button of a row
 *   names.adding()         // the line under the list
 */
import { createAddLine, nameRule } from '../../kit/add-line.ts';
import { createForm } from '../../kit/form.ts';
import { formScreen } from '../../kit/form-screen.ts';
import { go, type MenuItem, optionsButton, showMenu } from '../../kit/screens.ts';
import type { Written } from '../../remote/client.ts';

interface Naming<Row> {
  what: string;
  /** This and the next two answer nothing when the server refused: then the text stays where it was typed. */
  add(name: string, writtenIn: Written): Promise<unknown>;
  rename(row: Row, name: string): Promise<unknown>;
  remove(row: Row): Promise<unknown>;
  /** Ends a search in the list, so that a name that was added can be seen. */
  widen(): void;
  /** What else can be done with a row. */
  more?(row: Row): readonly MenuItem[];
}

export function createNaming<Row extends { name: string }>({ what, add, rename, remove, widen, more }: Naming<Row>) {
  const line = createAddLine({
    what,
    async add(name, writtenIn) {
      const added = await add(name, writtenIn);
      if (added) widen();
      return added;
    },
  });
  const form = createForm([{ name: 'name', label: `${what} Name`, rule: nameRule }]);
  const edit = (row: Row) => {
    form.reset();
    form.fill({ name: row.name });
    go(formScreen({ title: `Edit ${what}`, form, closesAfterSave: true, save: ({ name }) => rename(row, name) }));
    void form.focus();
  };
  return {
    begin: line.begin,
    adding: line.view,
    options: (row: Row) =>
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
