/** The files of a lesson, each under its tag. */
import { html } from 'lit-html';
import { type ChapterFile, fileTags } from '../../../../contract/services/courses.ts';
import { showAttachments } from '../../../kit/attachments.ts';
import { icon } from '../../../kit/icons.ts';
import { content } from './lesson.ts';
import { topicLabels } from './tags.ts';

const fileRow = ({ surl, name, size, dur, tpc }: ChapterFile) => html`<li class="card file-card">
  ${showAttachments([{ id: surl, name, size: Number(size), duration: dur ?? '' }])}${topicLabels(tpc)}</li>`;
const plain = (tag: string) => tag.replaceAll(' ', '');
/** What has no tag is a note. */
const groups = (files: readonly ChapterFile[]) =>
  fileTags
    .map(tag => ({ tag, files: files.filter(file => plain(file.tag || 'Notes') === plain(tag)) }))
    .filter(group => group.files.length);

export const filesView = () =>
  content.view(({ noteList }) =>
    noteList.length
      ? html`${groups(noteList).map(
          ({ tag, files }) =>
            html`<h2 class="section">${tag}</h2><ul class="cards" aria-label=${tag}>${files.map(fileRow)}</ul>`,
        )}`
      : html`<div class="nothing">${icon('file')}<b>No files yet</b></div>`,
  );
