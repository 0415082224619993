/**
 * The line under a list that adds a name to it. The device keeps a name that was not sent yet.
 *
 *   const add = (name, writtenIn) => ask(server.addTopic({ name }, writtenIn));
 *   const line = createAddLine({ rowKind: 'Topic', add });
 *   line.openDraft(chapter.id);   // then line.view() under the list
 */
import './add-line.css';
import { html } from 'lit-html';
import { type Rule, text } from '../../contract/rules.ts';
import type { Written } from '../remote/client.ts';
import { createForm, type Field } from './form.ts';
import { icon } from './icons.ts';

export const nameRule = text(1, 50);
interface AddLine {
  /** "Topic" gives "Add Topic". */
  rowKind: string;
  rule?: Rule;
  /** Further fields beside the name, such as the level of a class. */
  extraFields?: readonly Field[];
  /**
   * Saves the name. The call gets `writtenIn`, so that a second try adds no second record. Returns undefined when the
   * name was refused: the name then stays in the line.
   */
  add(name: string, writtenIn: Written, extraValues: Record<string, string>): Promise<unknown>;
}

export function createAddLine({ rowKind, rule = nameRule, extraFields = [], add }: AddLine) {
  const label = `Add ${rowKind}`;
  const form = createForm([{ name: 'name', label, placeholder: label, rule }, ...extraFields]);
  async function save(event: Event) {
    event.preventDefault();
    if (!form.isValid()) return;
    const typed = { ...form.values };
    const { name = '', ...extraValues }: Record<string, string> = form.read();
    // The person may be writing the next name already, so the form removes only what was typed before the call.
    if (await add(name, form, extraValues)) form.reset(typed);
  }
  return {
    /**
     * Called when the list is opened: shows the name that was not sent yet. `ownerId` is the id of the record to which the
     * list belongs.
     */
    openDraft: (ownerId: string) => form.openDraft(`${rowKind} of ${ownerId}`),
    focus: form.focus,
    view: () => html`<form class="add-line" @submit=${save}>${form.fields()}
      <button class="tool" aria-label="Add">${icon('plus')}</button></form>`,
  };
}
