/**
 * The tab "Notify" of a promotion's page: a form that sends a message to everybody whom the promotion is for, and
 * the messages that were sent before.
 */
import { html } from 'lit-html';
import { text } from '../../../../contract/rules.ts';
import { ask } from '../../../kit/ask.ts';
import { serverTime } from '../../../kit/dates.ts';
import { createForm } from '../../../kit/form.ts';
import { texts } from '../../../kit/messages.ts';
import { richText } from '../../../kit/richtext.ts';
import { asPartOf } from '../../../remote/client.ts';
import { forgetEntry } from '../../../remote/unanswered.ts';
import { timeSince } from '../words.ts';
import type { PromotionPage } from './open-promotion.ts';
import { server } from './records.ts';

export function createNotifyTab({ id: promotion, content }: PromotionPage) {
  const form = createForm([
    { name: 'text', label: 'Message', placeholder: 'Type message', kind: 'area', rule: text(1, 500) },
  ]);
  form.openDraft(`promotion message ${promotion}`);
  return {
    async send() {
      if (!form.isValid()) return;
      const sentValues = { ...form.values };
      const { text } = form.read();
      const countBefore = content.value?.messages.length ?? 0;
      /** When a call fails, only its reply may have been lost. If the message is listed now, the call has succeeded. */
      const succeedIfListed = async (error: unknown) => {
        await content.refresh();
        const isListed = content.value?.messages.slice(countBefore).some(message => message.text === text);
        if (!isListed) throw error;
        // The server would take the next message for a corrected version of this one, and refuse it.
        forgetEntry(form.entry);
        return true;
      };
      const call = server.announce({ promotion, text }, form);
      const sent = asPartOf(call, call.catch(succeedIfListed));
      if (!(await ask(sent, { successText: texts.added, coversPage: true }))) return;
      // What was typed while the message was on its way stays in the form.
      form.reset(sentValues);
      await content.refresh();
    },
    view: () => html`
      <div class="form">${form.fields()}</div>
      ${content.view(
        ({ messages }) =>
          html`<ul class="cards">${messages.map(
            ({ text, time }) =>
              html`<li class="card">${richText(text, { markup: true })}<small>${timeSince(serverTime(time))} ago</small></li>`,
          )}</ul>`,
      )}`,
  };
}
