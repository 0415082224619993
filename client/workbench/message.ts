/** Writes a message to one student, whom people find by name. The message appears in the chat group of the class. */
import { html } from 'lit-html';
import { type FoundPerson, profileService } from '../../contract/services/people.ts';
import { serviceOf } from '../frame/server.ts';
import { ask } from '../kit/ask.ts';
import { composerFor } from '../kit/composer.ts';
import { closeScreen, go, type Screen } from '../kit/screens.ts';
import { type Addressee, writeTo } from '../kit/write-to.ts';
import { searchPeople } from '../modules/activity/people/search.ts';
import { moduleTexts } from '../modules/chat/texts.ts';

const server = serviceOf(profileService);

function compose(to: Addressee) {
  const { nothingToSend, tooManyFiles: tooMany, tooLong } = moduleTexts;
  const composer = composerFor(`message ${to.id}`, {
    module: 'CHAT',
    placeholder: 'Type a message',
    warningLength: 500,
    nothingToSend,
    tooMany,
    tooLong,
  });
  async function send() {
    if (!(await composer.isReady())) return;
    // A message with files alone has a space as its text, like those that the chat sends.
    const call = writeTo(to, composer.text.trim() || ' ', composer, composer.filesText());
    if (!(await ask(call, { coversPage: true, successText: 'Sent Successfully' }))) return;
    composer.reset();
    await closeScreen(screen);
  }
  const screen: Screen = {
    title: `Msg to ${to.name}`,
    hidesMenu: true,
    actions: () => [{ label: 'Send', run: send }],
    view: () => html`<div class="form">${composer.view()}</div>`,
  };
  go(screen);
}

async function openComposer({ name, key, place, classId }: FoundPerson) {
  // A student without a section is found by the class: "c12".
  const reply = await ask(server.addressee({ student: key, place: place ?? `c${classId}` }), { coversPage: true });
  if (reply) compose({ ...reply, name });
}
export const chooseStudent = () => searchPeople(openComposer);
