/** Turns the names in a list into inputs, in which people change them. */
import { html } from 'lit-html';
import type { Rule } from '../../contract/rules.ts';
import { drawn, store } from './draw.ts';
import { icon } from './icons.ts';
import { checkRule } from './rules.ts';
import { typed } from './typed.ts';

export interface Named {
  id: string | number;
  name: string;
}
interface Renaming<Row> {
  /** What the list is made of, in the singular: "Branch" gives "Branch Name". */
  rowKind: string;
  rule: Rule;
  /** Saves the new name of a row. Returns false when the server has refused it: the name then stays in the input. */
  save(row: Row, name: string): Promise<boolean>;
}
export function createRenaming<Row extends Named>({ rowKind, rule, save }: Renaming<Row>) {
  /** The text in each row that is being renamed, by the row's id. */
  const typedNames = store({} as Record<string, string | undefined>);
  /** What is wrong with a typed name, by the row's id. */
  const problems = store({} as Record<string, string | undefined>);
  const inputId = ({ id }: Row) => `name-${id}`;

  async function submit(row: Row) {
    const name = typedNames[row.id]!.trim();
    problems[row.id] = checkRule(name, rule);
    if (problems[row.id]) return;
    const isSaved = name === row.name || (await save(row, name));
    if (isSaved) typedNames[row.id] = undefined;
  }

  return {
    isOpen: ({ id }: Row) => typedNames[id] !== undefined,
    async start(row: Row) {
      typedNames[row.id] = row.name;
      problems[row.id] = undefined;
      await drawn();
      document.getElementById(inputId(row))?.focus();
    },
    /** Drops all names that were typed but never saved. */
    cancelAll() {
      for (const id of Object.keys(typedNames)) typedNames[id] = undefined;
    },
    view(row: Row) {
      const problem = problems[row.id];
      const handleSubmit = (event: Event) => {
        event.preventDefault();
        void submit(row);
      };
      const readInput = (event: Event) => {
        typedNames[row.id] = typed(event);
        // A name is checked when it is saved. After that, its problem disappears as soon as the name is right.
        if (problems[row.id]) problems[row.id] = checkRule(typed(event).trim(), rule);
      };
      return html`<form class="row" @submit=${handleSubmit}>
      <span class="field"><input class="input" id=${inputId(row)} aria-label="${rowKind} Name" placeholder="${rowKind} Name"
        .value=${typedNames[row.id]!} aria-invalid=${!!problem} @input=${readInput}>${
          problem ? html`<p class="problem" role="alert">${problem}</p>` : ''
        }</span>
      <button class="tool" aria-label="Save">${icon('check')}</button></form>`;
    },
  };
}
