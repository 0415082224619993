/**
 * The names of subjects, chapters and topics, whose rows have options of their own: for lists that a reading holds.
 *
 *   const names = createNaming<Topic>({ what: 'Topic', add, rename, remove });
 *   names.options(topic)   // the button of a row
 *   names.adding()         // the line under the list
 */
import { html } from 'lit-html';
import { createForm } from '../../kit/form.ts';
import { formScreen } from '../../kit/form-screen.ts';
import { icon } from '../../kit/icons.ts';
import { go, type MenuItem, showMenu } from '../../kit/screens.ts';

interface Naming<Row> {
  what: string;
  /** These answer nothing when the server refused: then the text stays where it was typed. */
  add(name: string): Promise<unknown>;
  rename(row: Row, name: string): Promise<unknown>;
  remove(row: Row): Promise<unknown>;
  /** After one was added: a list that was narrowed has to show it. */
  widen(): void;
  /** What else can be done with a row. */
  more?(row: Row): readonly MenuItem[];
}
const rule = 'O_X_X_1_50';

export const optionsButton = (name: string, open: () => unknown) =>
  html`<button class="tool" aria-label="Options, ${name}" @click=${open}>${icon('more')}</button>`;

export function createNaming<Row extends { name: string }>({ what, add, rename, remove, widen, more }: Naming<Row>) {
  const added = createForm([{ name: 'name', label: `Add ${what}`, placeholder: `Add ${what}`, rule }]);
  const form = createForm([{ name: 'name', label: `${what} Name`, rule }]);
  let edited: Row;
  const editing = formScreen({
    title: `Edit ${what}`,
    form,
    closes: true,
    save: ({ name }) => rename(edited, name),
  });
  async function send(event: Event) {
    event.preventDefault();
    if (!added.isValid()) return;
    const sent = { ...added.values };
    if (!(await add(added.read().name))) return;
    added.reset(sent);
    widen();
  }
  const edit = (row: Row) => {
    edited = row;
    form.reset();
    form.fill({ name: row.name });
    go(editing);
    void form.focus();
  };
  return {
    /** For the list of something else: a name that was begun there waits there. */
    begin: (place: string) => added.begin(`${what} of ${place}`),
    adding: () => html`<form class="add-line" @submit=${send}>${added.fields()}
      <button class="tool" aria-label="Add">${icon('send')}</button></form>`,
    options: (row: Row) =>
      optionsButton(row.name, () =>
        showMenu([
          { label: 'Edit', run: () => edit(row) },
          ...(more?.(row) ?? []),
          { label: 'Delete', confirm: 'Are you sure ?', danger: true, run: () => remove(row) },
        ]),
      ),
  };
}
