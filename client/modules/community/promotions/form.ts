/** The form of a promotion, under the banner that it makes. */
import './form.css';
import { html } from 'lit-html';
import type { PromotionRow } from '../../../../contract/services/community.ts';
import { account } from '../../../frame/session.ts';
import { ask } from '../../../kit/ask.ts';
import { createForm } from '../../../kit/form.ts';
import { formScreen } from '../../../kit/form-screen.ts';
import { texts } from '../../../kit/messages.ts';
import { go } from '../../../kit/screens.ts';
import { reachField, reachId, reachOf } from '../reach.ts';
import { banner } from './banners.ts';
import { change, keep, server } from './records.ts';

const colours = ['Night', 'Lagoon', 'Sun', 'Sky', 'Blossom', 'Rose', 'Forest', 'Violet', 'Flame', 'Dusk'];
const form = createForm([
  { name: 'heading', label: 'Heading', rule: 'O_X_X_1_100' },
  { name: 'subheading', label: 'Sub Heading', rule: 'O_X_X_0_500' },
  { name: 'summary', label: 'Summary Text', kind: 'area', rule: 'O_X_X_0_1000' },
  {
    name: 'colour',
    label: 'Colour',
    kind: 'choice',
    start: '1',
    stays: true,
    options: colours.map((label, at) => ({ value: String(at + 1), label })),
  },
  reachField,
]);
let edited: PromotionRow | undefined;

const fields = formScreen({
  title: () => (edited ? 'Edit Promotion' : 'Add Promotion'),
  look: 'promoting',
  form,
  closes: () => !!edited,
  async save({ reach, ...entered }) {
    const fields = { ...entered, reach: reachId(reach) };
    if (edited) {
      const call = server.changePromotion({ ...fields, id: edited.id, changed: form.changed() });
      const saved = await ask(call, { cover: true, done: texts.updated });
      if (saved) change(edited.id, fields);
      return saved;
    }
    const reply = await ask(server.addPromotion(fields), { cover: true, done: texts.added });
    if (reply) keep({ ...fields, id: String(reply.id), branch: account.bid, published: 'N' });
    return reply;
  },
});
const screen = {
  ...fields,
  view() {
    const { colour, heading, subheading } = form.values;
    const shown = { colour, heading: heading.trim() || 'Heading', subheading: subheading.trim() || 'Sub Heading' };
    return html`${banner(shown)}${fields.view()}`;
  },
};

export function writePromotion(promotion?: PromotionRow) {
  edited = promotion;
  if (promotion) {
    const { heading, subheading, summary, colour, reach } = promotion;
    form.begin(`promotion ${promotion.id}`, { heading, subheading, summary, colour, reach: reachOf(reach) });
  } else form.begin('promotion');
  go(screen);
}
