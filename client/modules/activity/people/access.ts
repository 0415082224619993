/** The tab in which an administrator edits a colleague's rights. Its buttons come from the table of rights. */
import { html } from 'lit-html';
import {
  type AccessButton,
  accessGroups,
  accessText,
  holdsToken,
  isPersonal,
  tokensOf,
} from '../../../../contract/rights.ts';
import { peopleService } from '../../../../contract/services/people.ts';
import { serviceOf } from '../../../frame/server.ts';
import { account } from '../../../frame/session.ts';
import { ask } from '../../../kit/ask.ts';
import { store } from '../../../kit/draw.ts';
import { texts } from '../../../kit/messages.ts';
import { leaveUnsaved } from '../../../kit/screens.ts';
import { lastSaveHadNoReply } from '../../../kit/waiting.ts';
import { institute } from '../institute.ts';
import type { MemberTab } from './member.ts';

const server = serviceOf(peopleService);

const groups: readonly { title: string; buttons: readonly AccessButton[] }[] = accessGroups;
/** The groups with the buttons for this kind of institute. A button without `only` is for schools and for coaching. */
const groupsOfInstitute = groups.map(({ title, buttons }) => ({
  title,
  buttons: buttons.filter(({ only = account.type }) => only === account.type),
}));
/** The screen begins with the buttons for the modules, which the stored text has at its end. */
const groupsOnScreen = [groupsOfInstitute.at(-1)!, ...groupsOfInstitute.slice(0, -1)];

/** Nobody gives or takes a right that they don't have themselves: the server would refuse the whole save. */
const mayGive = ({ tokens }: AccessButton) => tokens.every(token => holdsToken(institute, token));
const mayGiveAll = () => groupsOnScreen.every(({ buttons }) => buttons.every(mayGive));

/** The tab of an administrator, whose rights can't be chosen. */
export const administratorsAccess: MemberTab = {
  view: () => html`<div class="access"><p class="hint">Administrators have all rights.</p></div>`,
};

/** The tokens that only one of the two lists has. */
const differenceOf = (one: readonly string[], other: readonly string[]) => [
  ...one.filter(token => !other.includes(token)),
  ...other.filter(token => !one.includes(token)),
];

/** `member` is the id of the colleague. `access` is the stored text of the rights, which has a token for each right. */
export function accessTab(member: string, access: string | null): MemberTab {
  const state = store({ marked: new Set<string>(tokensOf(access)), saved: '' });
  /** A button can give several rights at once. It is marked when the person has the first of these rights. */
  const isMarked = ({ tokens }: AccessButton) => state.marked.has(tokens[0]!);
  function flip({ tokens: [token] }: AccessButton) {
    const marked = new Set(state.marked);
    if (!marked.delete(token!)) marked.add(token!);
    state.marked = marked;
  }
  /**
   * The rights that are marked now, as the text that the server stores. Personal rights have no button, so the
   * colleague keeps them.
   */
  const markedAccess = () =>
    accessText([
      ...groupsOfInstitute.flatMap(({ buttons }) => buttons.filter(isMarked).flatMap(({ tokens }) => tokens)),
      ...[...state.marked].filter(isPersonal),
    ]);
  // Not `access` itself, which can have the same rights in another order.
  state.saved = markedAccess();
  /**
   * The rights that a save has changed, until the server answers. If the answer is lost, the server may or may not have
   * changed these rights. So the next save sends them as changed too, even if the person has put them back.
   */
  const unanswered = new Set<string>();
  const isChanged = () => markedAccess() !== state.saved || unanswered.size > 0;
  async function save() {
    const access = markedAccess();
    const marked = tokensOf(access);
    for (const token of differenceOf(marked, tokensOf(state.saved))) unanswered.add(token);
    // The server changes only the rights in which `before` and `access` differ, because colleagues may have changed
    // others. So `before` has the marked rights, but with every `unanswered` one turned round: it is missing if it is
    // marked, and there if it isn't.
    const before = accessText(differenceOf(marked, [...unanswered]));
    const call = server.changeRights({ member, access, before });
    if (await ask(call, { successText: texts.updated })) state.saved = access;
    if (!lastSaveHadNoReply()) unanswered.clear();
  }

  return {
    view: () =>
      html`<div class="access">
        ${mayGiveAll() ? '' : html`<p class="hint">You can only change rights that you have yourself.</p>`}
        ${groupsOnScreen.map(
          ({ title, buttons }) => html`<fieldset>
        ${title ? html`<legend>${title}</legend>` : ''}
        <div class="choices" role="group" aria-label=${title || 'Modules'}>${buttons.map(
          button =>
            html`<button role="checkbox" aria-checked=${isMarked(button)} ?disabled=${!mayGive(button)}
              @click=${() => flip(button)}>${button.label}</button>`,
        )}</div></fieldset>`,
        )}</div>`,
    actions: () => [{ label: 'Save', run: save }],
    hasUnsaved: isChanged,
    mayLeave: () => leaveUnsaved(isChanged),
  };
}
