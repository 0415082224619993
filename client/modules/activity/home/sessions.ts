/** The choice of the academic session that a school's administration works in. */
import { html } from 'lit-html';
import { dateText } from '../../../kit/dates.ts';
import { icon } from '../../../kit/icons.ts';
import { go, goBack, type Screen } from '../../../kit/screens.ts';
import { chooseSession, institute } from '../institute.ts';

function sessionRow(session: (typeof institute.sessions)[number]) {
  const { id, name, starts, ends } = session;
  const isChosen = id === institute.session?.id;
  const choose = () => {
    chooseSession(session);
    // The home loads its figures again when it is back on view.
    return goBack();
  };
  return html`<li><button class="row" aria-current=${isChosen} @click=${choose}>
      <span class="text"><b>${name}</b>
        <small>${dateText(starts)} to ${dateText(ends)}</small></span>
      ${isChosen ? icon('check') : ''}</button></li>`;
}
const sessionsScreen: Screen = {
  title: 'Change Session',
  view: () => html`<ul class="list">${institute.sessions.map(sessionRow)}</ul>`,
};
export const showSessions = () => go(sessionsScreen);
