/** The choice of the academic session that a school's administration works in. */
import { html } from 'lit-html';
import { dateText } from '../../../kit/dates.ts';
import { icon } from '../../../kit/icons.ts';
import { go, goBack, type Screen } from '../../../kit/screens.ts';
import { institute, loadInstitute } from '../institute.ts';

/**
 * Going back makes the home load the figures of the previous session again. The chosen session is loaded after that, so
 * that its reply comes last.
 */
async function choose(sessionId: string) {
  await goBack();
  await loadInstitute(sessionId);
}
function sessionRow({ id, name, starts, ends }: (typeof institute.sessions)[number]) {
  const isChosen = id === institute.session?.id;
  return html`<li><button class="row" aria-current=${isChosen} @click=${() => choose(id)}>
      <span class="text"><b>${name}</b>
        <small>${dateText(starts)} to ${dateText(ends)}</small></span>
      ${isChosen ? icon('check') : ''}</button></li>`;
}
const sessionsScreen: Screen = {
  title: 'Change Session',
  view: () => html`<ul class="list">${institute.sessions.map(sessionRow)}</ul>`,
};
export const chooseSession = () => go(sessionsScreen);
