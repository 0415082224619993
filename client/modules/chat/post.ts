/** The screens for a text with attachments: a message to the group or to one member, and the homework of a class. */
import { html } from 'lit-html';
import { toNameAndSize } from '../../../contract/attachments.ts';
import { type ChatSubject, longestHomework } from '../../../contract/services/chat.ts';
import { isAdmin, mayUse } from '../../frame/session.ts';
import { ask } from '../../kit/ask.ts';
import { type Composer, composerFor } from '../../kit/composer.ts';
import { createForm } from '../../kit/form.ts';
import { say } from '../../kit/messages.ts';
import { closeScreen, go, type Screen } from '../../kit/screens.ts';
import { optionsOf } from '../../kit/select.ts';
import { send } from './outbox.ts';
import { homeworkText } from './school-or-coaching.ts';
import { scrollToEnd } from './scroll.ts';
import { chat, type Group, showOnCard, thread } from './state.ts';
import { moduleTexts, noSubjects } from './texts.ts';

/** The one member who gets a message. */
export interface Addressee {
  id: string;
  name: string;
  /** The title of the screen, such as "Reply to Ravi Sen". */
  title: string;
}
const { nothingToSend, tooManyFiles: tooMany, tooLong, homeworkTooLong } = moduleTexts;
const sharedOptions = { module: 'CHAT', nothingToSend, tooMany };
/**
 * `memberId` is empty for a message to the whole group. A text of more than 500 letters shows a warning, but can be
 * sent.
 */
const messageComposer = (group: Group, memberId = '') =>
  composerFor(`chat ${group.id} ${memberId}`, {
    ...sharedOptions,
    placeholder: 'Type a message',
    warningLength: 500,
    tooLong,
  });
const homeworkComposer = (group: Group) =>
  composerFor(`chat ${group.id} homework`, {
    ...sharedOptions,
    placeholder: 'Type Homework',
    maxFiles: Number.POSITIVE_INFINITY,
    maxText: longestHomework,
    tooLong: homeworkTooLong,
  });

/** The typed text. A message of files without a text is sent with a blank. */
const textOf = (composer: Composer) => composer.text.trim() || ' ';
/** Sends what was composed as a message, and closes the screen. */
async function sendComposed(screen: Screen, group: Group, composer: Composer, text: string, to?: Addressee) {
  send({
    group: group.id,
    groupName: group.name,
    text,
    files: composer.filesText(),
    toId: to?.id ?? null,
    toName: to?.name ?? null,
  });
  showOnCard(group.id, text);
  composer.reset();
  if (await closeScreen(screen)) scrollToEnd();
}

/**
 * Opens the screen for a message to one member, or to the whole group of the open thread. `afterSending` tells the
 * person that it is sent, where the thread with the message is not on view afterwards.
 */
export function composeMessage(to?: Addressee, afterSending?: () => void) {
  const { group } = thread;
  if (!group) return;
  const composer = messageComposer(group, to?.id);
  const run = async () => {
    if (!(await composer.isReady())) return;
    void sendComposed(screen, group, composer, textOf(composer), to);
    afterSending?.();
  };
  const screen: Screen = {
    title: to?.title ?? 'Attach Files',
    hidesMenu: true,
    actions: () => [{ label: 'Send', run }],
    view: () => html`<div class="form">${composer.view()}</div>`,
  };
  go(screen);
}

type Subject = Pick<ChatSubject, 'key' | 'name'>;
export async function openHomework(group: Group) {
  // `toolRole` is a part of the call, although our server ignores it and returns all subjects of the class.
  const toolRole = isAdmin || mayUse('chat') ? 'administrator' : 'teacher';
  const reply = await ask(chat.subjects({ group: group.key, type: group.type, toolRole }), { coversPage: true });
  if (!reply) return;
  if (!reply.subjects.length) return say(noSubjects(group.name));
  go(homeworkScreen(group, reply.subjects));
}
function homeworkScreen(group: Group, subjects: readonly Subject[]): Screen {
  const form = createForm([
    {
      name: 'subject',
      label: 'Subject',
      kind: 'select',
      options: optionsOf(subjects, 'key'),
      check: subject => (subject ? undefined : moduleTexts.noSubject),
    },
  ]);
  const chosenSubject = () => subjects.find(({ key }) => key === form.values.subject);
  form.openDraft(`chat ${group.id} homework subject`);
  // The subject of a draft may have been deleted since.
  if (!chosenSubject()) form.reset();
  const composer = homeworkComposer(group);
  async function run() {
    if (!(await composer.isReady(form.isValid))) return;
    const subject = chosenSubject()!;
    const text = textOf(composer);
    if (!(await giveHomework(group, composer, subject, text))) return;
    form.reset();
    // The group also gets the homework as a message.
    await sendComposed(screen, group, composer, homeworkText(subject.name, text));
  }
  const screen: Screen = {
    title: `Hw (${group.name})`,
    hidesMenu: true,
    actions: () => [{ label: 'Send', run }],
    view: () => html`<div class="form">${form.fields()}${composer.view()}</div>`,
  };
  return screen;
}
/** Resolves to whether the server has saved the homework. */
function giveHomework(group: Group, composer: Composer, subject: Subject, text: string) {
  const call = chat.giveHomework(
    {
      subject: subject.name,
      subjectKey: subject.key,
      text,
      group: group.key,
      files: composer.files.map(({ id }) => id),
      names: composer.files.map(toNameAndSize),
      type: group.type,
      branch: group.branch,
    },
    composer,
  );
  return ask(call, { successText: 'Sent Successfully' });
}
