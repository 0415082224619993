/** The screen with all saved versions of an answer, and what changed from one to the next. */
import { html } from 'lit-html';
import { readStoredList } from '../../../../contract/attachments.ts';
import { answerText } from '../../../../contract/paper.ts';
import type { CheckedAnswer } from '../../../../contract/services/exams.ts';
import { ask } from '../../../kit/ask.ts';
import { hourText } from '../../../kit/dates.ts';
import { go } from '../../../kit/screens.ts';
import { filesOf } from '../paper-view.ts';
import { changeText } from './reckoning.ts';
import { sittings } from './staff.ts';

export async function openVersions(answer: CheckedAnswer) {
  const { id: question, sitting } = answer;
  const call = sittings.versions({ sitting, question });
  const reply = await ask(call, { coversPage: true });
  if (!reply) return;
  const photosIn = ({ files }: { files: string }) => readStoredList(files).length;
  go({
    title: 'Answer Revision',
    hidesMenu: true,
    view: () =>
      html`<ol class="list">${reply.versions.map((version, index) => {
        const previous = reply.versions[index - 1];
        const change =
          previous && changeText(version.answer !== previous.answer, photosIn(version) - photosIn(previous));
        return html`<li class="row"><span class="text"><small>${hourText(version.time)}</small>
        <span class="words">${answerText(answer, version.answer)}</span>${filesOf(version.files)}
        ${change ? html`<small>${change}</small>` : ''}</span></li>`;
      })}</ol>`,
  });
}
