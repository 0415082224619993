/** The choice of the academic session that a school's administration works in. */
import { html } from 'lit-html';
import { dateText } from '../../../kit/dates.ts';
import { icon } from '../../../kit/icons.ts';
import { go, goBack, type Screen } from '../../../kit/screens.ts';
import { institute, loadInstitute } from '../institute.ts';

/**
 * Going back makes the home load the figures of the previous session again. The chosen session is loaded after that,
 * because a later call cancels the earlier one.
 */
async function choose(session: string) {
  await goBack();
  await loadInstitute(session);
}
const sessions: Screen = {
  title: 'Change Session',
  view: () =>
    html`<ul class="list">${institute.sessions.map(
      session => html`<li><button class="row" aria-current=${session.id === institute.session?.id} @click=${() => choose(session.id)}>
      <span class="text"><b>${session.name}</b>
        <small>${dateText(session.starts)} to ${dateText(session.ends)}</small></span>
      ${session.id === institute.session?.id ? icon('check') : ''}</button></li>`,
    )}</ul>`,
};
export const chooseSession = () => go(sessions);
