/** An exam as those who sit it will see it. Nobody sits it here: what is tapped or typed goes nowhere. */
import { html } from 'lit-html';
import { learningCodes } from '../../../../contract/codes.ts';
import type { ExamRow, SatQuestion } from '../../../../contract/services/exams.ts';
import { takePhoto } from '../../../device/capture.ts';
import { name } from '../../../frame/session.ts';
import { ask } from '../../../kit/ask.ts';
import { store } from '../../../kit/draw.ts';
import { icon } from '../../../kit/icons.ts';
import { say } from '../../../kit/messages.ts';
import { go } from '../../../kit/screens.ts';
import { fillPaper } from '../sittings/paper.ts';
import { sheet } from '../sittings/sheet.ts';
import { classLine, lengthText } from './reckoning.ts';
import { sittings } from './staff.ts';

/** The addresses of photos that were taken for each question. They never leave this page. */
const taken = store({ photos: {} as Readonly<Record<string, readonly string[]>> });
const photosOf = ({ id }: SatQuestion) => taken.photos[id] ?? [];
const keep = ({ id }: SatQuestion, photos: readonly string[]) => {
  taken.photos = { ...taken.photos, [id]: photos };
};
async function add(question: SatQuestion) {
  const photo = await takePhoto();
  if (photo) keep(question, [...photosOf(question), URL.createObjectURL(photo)]);
}
function remove(question: SatQuestion, photo: string) {
  URL.revokeObjectURL(photo);
  keep(
    question,
    photosOf(question).filter(one => one !== photo),
  );
}
function removeAll() {
  for (const photo of Object.values(taken.photos).flat()) URL.revokeObjectURL(photo);
  taken.photos = {};
}
function photosView(question: SatQuestion) {
  const photos = photosOf(question);
  const shot = (photo: string) => html`<li class="shot"><img src=${photo} alt=""><span class="over">
    <button class="travel" aria-label="Remove photo" @click=${() => remove(question, photo)}>${icon('close')}</button></span></li>`;
  return html`<div class="composer">${photos.length ? html`<ul class="shots">${photos.map(shot)}</ul>` : ''}
    <div class="sources"><button aria-label="Camera" @click=${() => add(question)}>${icon('camera')}<small>Camera</small></button></div></div>`;
}

export async function openPreview(exam: ExamRow) {
  const call = sittings.openPaper({ exam: exam.key, classes: exam.classIds, mode: 'read' });
  const reply = await ask(call, {
    cover: true,
    codes: { [learningCodes.queue]: () => say('Please wait and Try Again') },
  });
  if (!reply) return;
  const place = classLine(exam.places);
  fillPaper(
    {
      mode: 'preview',
      heading: [exam.title, place].filter(Boolean).join(' - '),
      facts: [
        ['Student', name],
        ['Class', place],
        ['Admission ID', ''],
      ],
      instructions: exam.instructions,
      marksHidden: false,
      time: { label: 'Duration', text: () => lengthText(exam) },
      photos: WEB ? undefined : photosView,
      afterLeaving: removeAll,
    },
    reply,
  );
  go(sheet);
}
