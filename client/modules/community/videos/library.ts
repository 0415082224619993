/** The library of videos, by categories. */
import './videos.css';
import { html } from 'lit-html';
import { text } from '../../../../contract/rules.ts';
import type { VideoAudience, VideoCategory } from '../../../../contract/services/videos.ts';
import { ask } from '../../../kit/ask.ts';
import { createForm } from '../../../kit/form.ts';
import { formScreen } from '../../../kit/form-screen.ts';
import { texts } from '../../../kit/messages.ts';
import { mayTakeFromOthers, sureFor } from '../../../kit/reach.ts';
import { createRecords, recordRow } from '../../../kit/records.ts';
import { go, optionsButton, type Screen, showMenu } from '../../../kit/screens.ts';
import { optionsFromLabels } from '../../../kit/select.ts';
import { reachField } from '../reach.ts';
import { rights } from '../rights.ts';
import { openCategory } from './category.ts';
import { server } from './server.ts';

const categories = createRecords<VideoCategory>();
const audienceLabels: Record<VideoAudience, string> = {
  everybody: 'All',
  students: 'Student',
  staff: 'Staff',
  managers: 'Admin',
};

const createCategoryForm = () =>
  createForm([
    { name: 'name', label: 'Category Name', rule: text(1, 100) },
    { name: 'language', label: 'Language', rule: text(0, 50) },
    {
      name: 'audience',
      label: 'Applicable',
      kind: 'choice',
      initialValue: 'everybody',
      options: optionsFromLabels(audienceLabels),
      oldDraftValues: { A: 'everybody', S: 'students', E: 'staff', X: 'managers' },
    },
    { ...reachField(), keptAfterSave: true },
  ]);
const fieldsOf = ({ name, language, audience, reach }: VideoCategory) => ({ name, language, audience, reach });
/** Opens the form that changes a category. Without a category, the form adds new ones and stays open. */
function openForm(category?: VideoCategory) {
  const form = createCategoryForm();
  if (category) form.openDraft(`videos ${category.id}`, fieldsOf(category));
  else form.openDraft('videos');
  go(
    formScreen({
      title: category ? 'Edit Category' : 'Add Category',
      form,
      closesAfterSave: !!category,
      async save(entered) {
        if (!category) return ask(server.addCategory(entered, form), { successText: texts.added });
        const { id, name, reach } = category;
        if (!(await mayTakeFromOthers(name, reach, entered.reach))) return false;
        const call = server.changeCategory({ ...entered, category: id, changed: form.changed(), seen: form.seen() });
        return ask(call, {
          successText: texts.updated,
          // A colleague may have changed the category meanwhile: the form then shows the newer texts.
          async onFailure() {
            await categories.refresh();
            const newer = categories.rows.find(one => one.id === id);
            if (newer) form.takeNewer(fieldsOf(newer));
          },
        });
      },
    }),
  );
}
async function remove(category: VideoCategory) {
  const call = server.deleteCategory({ category: category.id });
  if (await ask(call, { successText: texts.updated, onFailure: categories.refresh })) categories.remove(category);
}
const showOptions = (category: VideoCategory) =>
  showMenu(
    [
      { label: 'Edit', run: () => openForm(category) },
      { label: 'Delete', danger: true, confirm: sureFor(category.reach), run: () => remove(category) },
    ],
    category.name,
  );

const row = (category: VideoCategory) => {
  const { name, language, videos, audience, watched } = category;
  const count = `${videos} ${videos === 1 ? 'video' : 'videos'}`;
  return recordRow({
    title: name,
    note: language ? `${language} · ${count}` : count,
    // Every category in which the person has watched a video is marked.
    isMarked: !!watched,
    async open() {
      const isOpened = await openCategory(category);
      // A colleague may have deleted the category.
      if (!isOpened) await categories.refresh();
    },
    afterTitle: rights.manages
      ? html`<span class="tag">${audienceLabels[audience]}</span>${optionsButton(name, () => showOptions(category))}`
      : '',
  });
};
const screen: Screen = {
  title: 'Videos',
  actions: () => (rights.manages ? [{ label: 'Add', run: () => openForm() }] : []),
  view: () => categories.view(row, { label: 'Categories', icon: 'film', whenEmpty: { text: 'No videos yet' } }),
  // Videos were added or watched while a category was open, which changes its count and its mark in this list.
  refresh: () => {
    void categories.refresh();
  },
};

async function readCategories() {
  const reply = await ask(server.categories(), { coversPage: true });
  return reply?.categories;
}
export async function openLibrary() {
  if (await categories.load(readCategories)) go(screen);
}
