/** The screen on which people answer a question or change their answer. */
import { html } from 'lit-html';
import { readStoredList } from '../../../../contract/attachments.ts';
import {
  type AnswerRow,
  filesModule,
  limits,
  newAnswer,
  type QuestionRow,
} from '../../../../contract/services/questions.ts';
import { connection } from '../../../frame/server.ts';
import { ask } from '../../../kit/ask.ts';
import { type ComposerSettings, composerFor } from '../../../kit/composer.ts';
import { closeScreen, go, type Screen } from '../../../kit/screens.ts';
import { lastSaveHadNoReply } from '../../../kit/waiting.ts';
import { service } from './rows.ts';

const settings: ComposerSettings = {
  module: filesModule,
  placeholder: 'Type Your Answer Here',
  needsText: true,
  nothingToSend: 'Answer Cannot be Blank',
  warningLength: limits.warningLength,
  maxText: limits.maxText,
  maxFiles: limits.files,
  tooMany: 'Maximum 5 files allowed',
};

/**
 * Opens the screen, with the draft that was begun there before. `findOwn` returns this person's answer from the loaded
 * thread, and `reload` loads the thread again.
 */
export function writeAnswer(question: QuestionRow, reload: () => unknown, findOwn: () => AnswerRow | undefined) {
  let answer = findOwn();
  /** Whether the reply to a save was lost: the server may have stored the answer or not. */
  let isUnsure = false;
  const composer = composerFor(`answer ${question.id} ${answer?.id ?? ''}`, settings);
  // If there is a draft, it is shown in place of the stored answer.
  composer.edit(answer?.text ?? '', readStoredList(answer?.files));
  async function save() {
    if (!(await composer.isReady())) return;
    if (isUnsure) {
      // If the answer was stored after all, this save has to change it: the server refuses a second one.
      await reload();
      answer ??= findOwn();
    }
    const call = service.saveAnswer(
      {
        text: composer.text.trim(),
        files: composer.filesText(),
        question: question.key,
        answer: answer?.key ?? newAnswer,
      },
      composer,
    );
    if (!(await ask(call))) {
      isUnsure ||= lastSaveHadNoReply();
      // The question may have been closed, or answered from another phone of this person.
      if (connection.online) void reload();
      return;
    }
    composer.reset();
    await closeScreen(screen);
    await reload();
  }
  const screen: Screen = {
    title: 'Add Answer',
    cssClass: 'write-answer',
    hidesMenu: true,
    actions: () => [{ label: 'Save', run: save }],
    view: () => html`<div class="form"><p class="about">${question.text}</p>${composer.view()}</div>`,
  };
  go(screen);
}
