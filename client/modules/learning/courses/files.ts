/** The files of a lesson, grouped by their tags. */
import { html } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { joinName, splitFileName } from '../../../../contract/files.ts';
import { text } from '../../../../contract/rules.ts';
import { type ChapterFile, fileTags, offeredTags } from '../../../../contract/services/courses.ts';
import { isStudent } from '../../../frame/session.ts';
import { showAttachments } from '../../../kit/attachments.ts';
import { forgetCopy } from '../../../kit/files/register.ts';
import { createForm } from '../../../kit/form.ts';
import { formScreen } from '../../../kit/form-screen.ts';
import { noRows } from '../../../kit/no-rows.ts';
import { go, isOnTop, optionsButton, showMenu } from '../../../kit/screens.ts';
import { addButton } from './add-button.ts';
import { lessonContent } from './open-lesson.ts';
import { courses } from './server.ts';
import { chosenTopicKeys, firstTopicId, topicField, topicLabels } from './topic-field.ts';
import { tagField, unsavedUploadsButton, waysToAdd } from './upload.ts';

const form = createForm([{ name: 'name', label: 'Filename', rule: text(1, 40) }, topicField, tagField]);
/** The values with which the form starts. A file can have a tag that the form doesn't offer: then none is chosen. */
const fieldsOf = ({ name, tag, topics }: ChapterFile) => ({
  name: splitFileName(name).name,
  tag: offeredTags.find(offered => offered === tag) ?? '',
  topic: firstTopicId(topics),
});
function edit(edited: ChapterFile) {
  const screen = formScreen({
    title: 'Edit File',
    form,
    closesAfterSave: true,
    async save({ name, tag, topic }) {
      const fullName = joinName(name, splitFileName(edited.name).extension);
      const call = courses.changeFile({
        chapterFile: edited.key,
        name: fullName,
        tag,
        topics: chosenTopicKeys(topic),
        changed: form.changed(),
        seen: form.seen(),
      });
      return lessonContent.save(call, {
        onFailure() {
          // A colleague may have changed the file meanwhile. The form then takes over the newer values.
          const newer = lessonContent.value?.files.find(({ id }) => id === edited.id);
          if (newer && isOnTop(screen)) form.takeNewer(fieldsOf(newer));
        },
      });
    },
  });
  form.openDraft(`file ${edited.id}`, fieldsOf(edited));
  go(screen);
  void form.focus();
}
/** Deletes a file from the lesson, and then the copy that this device has of it. */
async function remove({ key, file: fileId }: ChapterFile) {
  const isDeleted = await lessonContent.save(courses.deleteFile({ chapterFile: key }));
  if (isDeleted) await forgetCopy(fileId);
}
const openOptions = (file: ChapterFile) =>
  showMenu(
    [
      { label: 'Edit File', run: () => edit(file) },
      { label: 'Delete', confirm: 'Are you sure ?', danger: true, run: () => remove(file) },
    ],
    file.name,
  );

const row = (file: ChapterFile) => {
  const { file: id, name, size, duration, topics } = file;
  return html`<li class="card">
    <div class="titled">${showAttachments([{ id, name, size, duration: duration ?? '' }])}
      ${isStudent ? '' : optionsButton(name, () => openOptions(file))}</div>${topicLabels(topics)}</li>`;
};
/** Tags are compared without their blanks: a file with the tag "NCERTBook" is listed under "NCERT Book". */
const withoutBlanks = (tag: string) => tag.replaceAll(' ', '');
/** Files without a tag are listed under "Notes". */
const isListedUnder = (tag: string, file: ChapterFile) => withoutBlanks(file.tag || 'Notes') === withoutBlanks(tag);
/** The tags that at least one file has, each with its files. */
const groupByTag = (files: readonly ChapterFile[]) =>
  fileTags
    .map(tag => ({ tag, files: files.filter(file => isListedUnder(tag, file)) }))
    .filter(group => group.files.length);

export const filesView = () =>
  lessonContent.view(({ files: allFiles }) => {
    const groups = groupByTag(allFiles);
    const addButtons = Object.entries(waysToAdd).map(([label, run]) => addButton(label, run));
    return html`${unsavedUploadsButton()}<div class="adding">${addButtons}</div>${
      groups.length
        ? groups.map(
            ({ tag, files }) => html`<h2 class="section">${tag}</h2>
              <ul class="cards" aria-label=${tag}>${repeat(files, ({ id }) => id, row)}</ul>`,
          )
        : noRows('file', { text: 'No files yet' })
    }`;
  });
