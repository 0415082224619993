/** The screen of a student or colleague: the photo, and below it tabs for the details, the documents and more. */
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

interface PersonWithPhoto {
  id: string;
  name: string;
  photo: string | null;
}
/**
 * The photo and name, with buttons that change the photo. `module` is one of `uploadModules`, and `onChange` is called
 * with the id of the new file.
 */
export const portrait = (
  { id, name, photo }: PersonWithPhoto,
  module: string,
  onChange: (photo: string) => unknown,
) => html`
  <div class="portrait">${avatar(name, photo && previewAddress(photo))}<b>${name}</b>
    ${uploadButtons('photo', {
      module,
      async save(file) {
        const saved = await ask(server.changePhoto({ file: file.id, person: id }), { successText: texts.updated });
        if (saved) onChange(file.id);
        // The shell shows the person's own photo in the account list, and now loads the new one.
        if (saved && id === account.member) tell('updProfilePic');
        return saved;
      },
    })}</div>`;

/** The content of one tab. Its actions stand at the foot of the screen while the tab is open. */
export type MemberTab = Pick<Screen, 'view' | 'actions' | 'mayLeave' | 'hasUnsaved'>;
interface MemberScreen {
  title: string;
  /** Drawn above the tabs. */
  top(): TemplateResult;
  /** The tabs by their labels. */
  tabs: Record<string, MemberTab>;
}
/**
 * The tab that was chosen last on the screens with a title. The next person opens with the same tab, so that nobody has
 * to choose it again for each of several colleagues.
 */
const lastTabs = new Map<string, string>();
export function memberScreen({ title, top, tabs }: MemberScreen): Screen {
  const labels = Object.keys(tabs);
  const state = store({ tab: lastTabs.get(title) ?? labels[0]! });
  const currentTab = () => tabs[state.tab]!;
  return {
    title,
    cssClass: 'people',
    hidesMenu: true,
    actions: () => currentTab().actions?.() ?? [],
    view: () =>
      html`${top()}${tabBar(labels, state.tab, tab => {
        state.tab = tab;
        lastTabs.set(title, tab);
      })}<div class="tab" role="tabpanel" aria-label=${state.tab}>${currentTab().view()}</div>`,
    hasUnsaved: () => Object.values(tabs).some(tab => tab.hasUnsaved?.()),
    async mayLeave() {
      for (const tab of Object.values(tabs)) {
        const mayLeave = (await tab.mayLeave?.()) ?? true;
        if (!mayLeave) return false;
      }
      return true;
    },
  };
}
