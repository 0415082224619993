/** The website's list of the institute's strengths: up to ten short sentences. */
import { html } from 'lit-html';
import { forms } from '../../../contract/website.ts';
import { ask } from '../../kit/ask.ts';
import { icon } from '../../kit/icons.ts';
import { texts } from '../../kit/messages.ts';
import { createNames } from '../../kit/names.ts';
import { go } from '../../kit/screens.ts';
import { unwritten, type Written } from '../../remote/client.ts';
import { save, server } from './server.ts';

const suggestions = [
  'Small classes, so that every child is heard',
  'Teachers who stay with their class for years',
  'A library with time to read in it every day',
  'Science is done, not only read about',
  'Sport and play for everybody, every day',
  'Music, dance and painting are part of the week',
  'Clean drinking water and freshly cooked lunch',
  'Safe buses with an attendant on every route',
  'Parents see attendance, homework and marks on their phone',
  'A garden that the children look after themselves',
];

/** A feature as `createNames` needs it, with an id and a name. */
interface Feature {
  /** The column that has the text, "f1" to "f10". Calls name it as `slot`. */
  id: string;
  /** The feature's text. */
  name: string;
}
/** The reply has one row with ten columns, "f1" to "f10". An unused column is empty. */
async function read() {
  const reply = await ask(server.features(), { coversPage: true });
  if (!reply) return undefined;
  return Object.entries(reply.features[0]!).flatMap(([id, name]) => (name ? [{ id, name }] : []));
}
/**
 * `saveFeature` adds, changes and deletes features, so each call says in `effect` which of these it does. A call that
 * adds one is then treated like those of other subjects: if its reply was lost, the person can correct the text and send
 * it again, and there is still only one new feature.
 */
async function add(name: string, writtenIn: Written) {
  // With an empty `slot` the server chooses an unused column.
  const added = await save(server.saveFeature({ text: name, slot: '' }, { ...writtenIn, effect: 'adds' }));
  return added && { id: added.slot, name };
}
/** An empty text deletes the feature. */
async function change({ id, name }: Feature, text: string, successText?: string) {
  const effect = text ? 'sets' : 'takesBack';
  const saved = await save(server.saveFeature({ text, slot: id, seen: name }, { effect }), successText);
  // The call fails when a colleague has changed this feature: then the list is loaded again.
  if (!saved) await features.refresh();
  return saved;
}
async function addSuggestion(text: string) {
  if (await add(text, unwritten)) await features.refresh();
}
const suggestionRow = (text: string) => html`
  <li class="record"><span class="row"><span class="text">${text}</span></span>
  <button class="tool" aria-label="Add ${text}" @click=${() => addSuggestion(text)}>${icon('plus')}</button></li>`;

const [textField] = forms.feature;
const features = createNames<Feature>({
  rowKind: 'Feature',
  rule: textField.rule,
  add,
  rename: change,
  remove: feature => change(feature, '', texts.deleted),
  whenEmpty: { text: 'What makes your school special?', hint: 'Choose from the list, or write it below.' },
  heading: 'Added Features',
  viewBelow(added) {
    const unused = suggestions.filter(text => !added.some(({ name }) => name === text));
    return unused.length
      ? html`<h2 class="section">Features List</h2><ul class="list" aria-label="Features List">${unused.map(suggestionRow)}</ul>`
      : '';
  },
});
export async function showFeatures() {
  if (await features.load(read)) go({ title: 'Features', cssClass: 'website', hidesMenu: true, view: features.view });
}
