/** A student or colleague on a screen of tabs under the photo: their details, their documents and what else there is. */
import { html, type TemplateResult } from 'lit-html';
import { peopleService } from '../../../../contract/services/people.ts';
import { serviceOf } from '../../../frame/server.ts';
import { account } from '../../../frame/session.ts';
import { tell } from '../../../frame/shell.ts';
import { ask } from '../../../kit/ask.ts';
import { avatar } from '../../../kit/avatar.ts';
import { store } from '../../../kit/draw.ts';
import { previewAddress } from '../../../kit/files/addresses.ts';
import { texts } from '../../../kit/messages.ts';
import type { Screen } from '../../../kit/screens.ts';
import { tabBar } from '../../../kit/tabs.ts';
import { uploadButtons } from '../../../kit/upload.ts';

const server = serviceOf(peopleService);

interface Pictured {
  id: string;
  name: string;
  photo: string | null;
}
/** The photo with the ways to another one; `changed` gets the new file's id. */
export const portrait = ({ id, name, photo }: Pictured, module: string, changed: (photo: string) => unknown) => html`
  <div class="portrait">${avatar(name, photo && previewAddress(photo))}<b>${name}</b>
    ${uploadButtons('photo', {
      module,
      async save(file) {
        const saved = await ask(server.changePhoto({ file: file.id, person: id }), { done: texts.updated });
        if (saved) changed(file.id);
        if (saved && id === account.member) tell('updProfilePic');
        return saved;
      },
    })}</div>`;

/** What a tab shows; its actions stand at the foot of the screen. */
export type Part = Pick<Screen, 'view' | 'actions' | 'mayLeave' | 'unsaved'>;
interface MemberScreen {
  title: string;
  top(): TemplateResult;
  parts: Record<string, Part>;
}
export function memberScreen({ title, top, parts }: MemberScreen): Screen {
  const names = Object.keys(parts);
  const state = store({ tab: names[0]! });
  const open = () => parts[state.tab]!;
  return {
    title,
    look: 'people',
    full: true,
    actions: () => open().actions?.() ?? [],
    view: () =>
      html`${top()}${tabBar(names, state.tab, tab => {
        state.tab = tab;
      })}<div class="tab" role="tabpanel" aria-label=${state.tab}>${open().view()}</div>`,
    unsaved: () => Object.values(parts).some(part => part.unsaved?.()),
    async mayLeave() {
      for (const part of Object.values(parts)) {
        if (!((await part.mayLeave?.()) ?? true)) return false;
      }
      return true;
    },
  };
}
