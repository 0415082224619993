/**
 * The line under a list that adds a name to it. What was begun there waits there.
 *
 *   const line = createAddLine({ what: 'Topic', add: (name, writtenIn) => ask(server.addTopic({ name }, writtenIn)) });
 *   line.begin(chapter.id);   // then line.view() under the list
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
  what: string;
  rule?: Rule;
  /** Asked for with the name: the class that it stands for, say. */
  extra?: readonly Field[];
  /**
   * Saves the name; `writtenIn` is the form of this line, which the call has to be told. Answers nothing when the name
   * was refused: then it stays in the line.
   */
  add(name: string, writtenIn: Written, extra: Record<string, string>): Promise<unknown>;
}

export function createAddLine({ what, rule = nameRule, extra = [], add }: AddLine) {
  const label = `Add ${what}`;
  const form = createForm([{ name: 'name', label, placeholder: label, rule }, ...extra]);
  async function save(event: Event) {
    event.preventDefault();
    if (!form.isValid()) return;
    const sent = { ...form.values };
    const { name = '', ...others }: Record<string, string> = form.read();
    // The next name may have been begun meanwhile.
    if (await add(name, form, others)) form.reset(sent);
  }
  return {
    /** `place` is whose list it is. */
    begin: (place: string) => form.begin(`${what} of ${place}`),
    view: () => html`<form class="add-line" @submit=${save}>${form.fields()}
      <button class="tool" aria-label="Add">${icon('plus')}</button></form>`,
  };
}
