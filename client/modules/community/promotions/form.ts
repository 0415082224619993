/** The form that adds or changes a promotion. Above it stands the banner as it will look. */
import './form.css';
import { html } from 'lit-html';
import { text } from '../../../../contract/rules.ts';
import type { PromotionRow } from '../../../../contract/services/community.ts';
import { account } from '../../../frame/session.ts';
import { createForm } from '../../../kit/form.ts';
import { formScreen } from '../../../kit/form-screen.ts';
import { texts } from '../../../kit/messages.ts';
import { richText } from '../../../kit/richtext.ts';
import { go } from '../../../kit/screens.ts';
import { reachField } from '../reach.ts';
import { state } from '../records.ts';
import { banner } from './banner.ts';
import { changeInList, putInList, saveOrReload, server } from './records.ts';

/** The names of the colours. A promotion has the number of its colour, counted from 1. */
const colours = ['Night', 'Lagoon', 'Sun', 'Sky', 'Blossom', 'Rose', 'Forest', 'Violet', 'Flame', 'Dusk'];
const createPromotionForm = () =>
  createForm([
    { name: 'heading', label: 'Heading', rule: text(1, 100) },
    { name: 'subheading', label: 'Sub Heading', rule: text(0, 500) },
    { name: 'summary', label: 'Summary Text', kind: 'area', rule: text(0, 1000) },
    {
      name: 'colour',
      label: 'Colour',
      kind: 'choice',
      initialValue: '1',
      keptAfterSave: true,
      options: colours.map((label, index) => ({
        value: String(index + 1),
        label,
        cssClass: `colour look${index + 1}`,
      })),
    },
    // Its value is the id of the branch that sees the promotion, or the institute's id for all branches.
    reachField(account.branch, account.organisation),
  ]);
type Form = ReturnType<typeof createPromotionForm>;
type Entered = Form['values'];
const fieldsOf = ({ heading, subheading, summary, colour, reach }: PromotionRow): Entered => ({
  heading,
  subheading,
  summary,
  colour,
  reach,
});

interface ScreenOptions {
  title: string;
  /** Returns whether the promotion was saved. */
  save(entered: Entered): Promise<boolean>;
  afterLeaving?(): void;
}
function openForm(form: Form, options: ScreenOptions) {
  const screen = formScreen({ ...options, cssClass: 'promoting', form, closesAfterSave: true });
  go({
    ...screen,
    view() {
      const { colour, heading, subheading, summary } = form.values;
      // An empty field shows its label in the preview.
      const preview = { colour, heading: heading.trim() || 'Heading', subheading: subheading.trim() || 'Sub Heading' };
      return html`${banner(preview)}
        <div class="summary">${richText(summary.trim() || 'Summary Text', { markup: true })}</div>${screen.view()}`;
    },
  });
}

/** Opens the form for a new promotion. Once it has closed after a save, `openAdded` opens the promotion's page. */
export function addPromotion(openAdded: (added: { id: string }) => unknown) {
  const form = createPromotionForm();
  form.openDraft('promotion');
  let addedId = '';
  openForm(form, {
    title: 'Add Promotion',
    async save(entered) {
      const reply = await saveOrReload(server.addPromotion(entered, form), texts.added);
      if (!reply) return false;
      addedId = String(reply.id);
      putInList({ ...entered, id: addedId, branch: account.branch, published: false });
      return true;
    },
    afterLeaving: () => {
      if (addedId) openAdded({ id: addedId });
    },
  });
}
export function changePromotion(promotion: PromotionRow) {
  const { id } = promotion;
  const form = createPromotionForm();
  form.openDraft(`promotion ${id}`, fieldsOf(promotion));
  openForm(form, {
    title: 'Edit Promotion',
    async save(entered) {
      const call = server.changePromotion({ ...entered, promotion: id, changed: form.changed(), seen: form.seen() });
      if (await saveOrReload(call, texts.updated)) {
        changeInList(id, entered);
        return true;
      }
      // After a failure, `saveOrReload` has loaded all promotions again. If a colleague has changed this one
      // in the meantime, the form shows the colleague's texts too.
      const reloaded = state.promotions.find(one => one.id === id);
      if (reloaded) form.takeNewer(fieldsOf(reloaded));
      return false;
    },
  });
}
