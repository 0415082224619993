/** The editor of a colleague's rights, drawn from the one table of rights. */
import { html } from 'lit-html';
import { type AccessButton, accessGroups, accessText, isPersonal, tokensOf } from '../../../../contract/rights.ts';
import { peopleService } from '../../../../contract/services/people.ts';
import { serviceOf } from '../../../frame/server.ts';
import { account } from '../../../frame/session.ts';
import { ask, isInDoubt } from '../../../kit/ask.ts';
import { store } from '../../../kit/draw.ts';
import { texts } from '../../../kit/messages.ts';
import { leaveUnsaved } from '../../../kit/screens.ts';
import type { Part } from './member.ts';

const server = serviceOf(peopleService);

const groups: readonly { title: string; buttons: readonly AccessButton[] }[] = accessGroups;
const shown = groups.map(({ title, buttons }) => ({
  title,
  buttons: buttons.filter(({ only = account.type }) => only === account.type),
}));
/** The modules stand first; they are the last group of the text. */
const inOrder = [shown.at(-1)!, ...shown.slice(0, -1)];

/** The tab of somebody's rights. */
export function accessOf(owner: string, access: string | null): Part {
  const state = store({ marked: new Set<string>(tokensOf(access)), saved: '' });
  /** A button answers to the first of its tokens. */
  const isMarked = ({ tokens }: AccessButton) => state.marked.has(tokens[0]!);
  function flip({ tokens: [token] }: AccessButton) {
    const marked = new Set(state.marked);
    if (!marked.delete(token!)) marked.add(token!);
    state.marked = marked;
  }
  const written = () =>
    accessText([
      ...shown.flatMap(({ buttons }) => buttons.filter(isMarked).flatMap(({ tokens }) => tokens)),
      ...[...state.marked].filter(isPersonal),
    ]);
  state.saved = written();
  /** Rights that went out as changed: until an answer comes they are, however they stand by then. */
  const sent = new Set<string>();
  const isChanged = () => written() !== state.saved || sent.size > 0;
  async function save() {
    const access = written();
    const marked = tokensOf(access);
    const saved = tokensOf(state.saved);
    for (const token of [...marked, ...saved]) {
      if (marked.includes(token) !== saved.includes(token)) sent.add(token);
    }
    const kept = marked.filter(token => !sent.has(token));
    const taken = [...sent].filter(token => !marked.includes(token));
    const call = server.changeRights({ member: owner, access, before: accessText([...kept, ...taken]) });
    if (await ask(call, { done: texts.updated })) state.saved = access;
    if (!isInDoubt()) sent.clear();
  }

  return {
    view: () =>
      html`<div class="access">${inOrder.map(
        ({ title, buttons }) => html`<fieldset>
        ${title ? html`<legend>${title}</legend>` : ''}
        <div class="choices" role="group" aria-label=${title || 'Modules'}>${buttons.map(
          button =>
            html`<button role="checkbox" aria-checked=${isMarked(button)} @click=${() => flip(button)}>${button.label}</button>`,
        )}</div></fieldset>`,
      )}</div>`,
    actions: () => [{ label: 'Save', run: save }],
    unsaved: isChanged,
    mayLeave: () => leaveUnsaved(isChanged),
  };
}
