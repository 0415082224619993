/** The preview of an exam: staff see it as its students will. Answers that they try out are not saved. */
import { html } from 'lit-html';
import { learningCodes } from '../../../../contract/codes.ts';
import type { ExamRow, SittingQuestion } from '../../../../contract/services/exams.ts';
import { takePhoto } from '../../../device/capture.ts';
import { ownName } from '../../../frame/session.ts';
import { ask } from '../../../kit/ask.ts';
import { store } from '../../../kit/draw.ts';
import { icon } from '../../../kit/icons.ts';
import { say } from '../../../kit/messages.ts';
import { go } from '../../../kit/screens.ts';
import { fillPaper } from '../sittings/paper.ts';
import { sheet } from '../sittings/sheet.ts';
import { classLine, lengthText } from './reckoning.ts';
import { sittings } from './staff.ts';

/** The object URLs of the photos that were taken here, by the question's id. The photos are never uploaded. */
const taken = store({ photos: {} as Readonly<Record<string, readonly string[]>> });
const photosOf = ({ id }: SittingQuestion) => taken.photos[id] ?? [];
const setPhotos = ({ id }: SittingQuestion, photos: readonly string[]) => {
  taken.photos = { ...taken.photos, [id]: photos };
};
async function addPhoto(question: SittingQuestion) {
  const photo = await takePhoto();
  if (photo) setPhotos(question, [...photosOf(question), URL.createObjectURL(photo)]);
}
function removePhoto(question: SittingQuestion, photo: string) {
  URL.revokeObjectURL(photo);
  setPhotos(
    question,
    photosOf(question).filter(other => other !== photo),
  );
}
function removeAllPhotos() {
  for (const photo of Object.values(taken.photos).flat()) URL.revokeObjectURL(photo);
  taken.photos = {};
}
function photosView(question: SittingQuestion) {
  const photoItem = (photo: string) => {
    const removeButton = html`<button class="file-button" aria-label="Remove photo"
      @click=${() => removePhoto(question, photo)}>${icon('close')}</button>`;
    return html`<li class="shot"><img src=${photo} alt=""><span class="over">${removeButton}</span></li>`;
  };
  const photos = photosOf(question);
  const photoList = photos.length ? html`<ul class="shots">${photos.map(photoItem)}</ul>` : '';
  const cameraButton = html`<button aria-label="Camera"
    @click=${() => addPhoto(question)}>${icon('camera')}<small>Camera</small></button>`;
  return html`<div class="composer">${photoList}<div class="sources">${cameraButton}</div></div>`;
}

export async function openPreview(exam: ExamRow) {
  // The server looks at the mode only when a student opens the exam.
  const call = sittings.openPaper({ exam: exam.key, classes: exam.classIds, mode: 'read' });
  const reply = await ask(call, {
    coversPage: true,
    onErrorCode: { [learningCodes.crowded]: () => say('Please wait and Try Again') },
  });
  if (!reply) return;
  const place = classLine(exam);
  fillPaper(
    {
      mode: 'preview',
      heading: [exam.title, place].filter(Boolean).join(' - '),
      facts: [
        ['Student', ownName],
        ['Class', place],
        // Only students have an admission number.
        ['Admission ID', ''],
      ],
      instructions: exam.instructions,
      marksHidden: false,
      time: { label: 'Duration', text: () => lengthText(exam) },
      // The preview takes photos only with the camera, which the web edition doesn't use for answers.
      photosView: WEB ? undefined : photosView,
      afterLeaving: removeAllPhotos,
    },
    reply,
  );
  go(sheet);
}
