/** The page at the end of a round: it shows the stars, and the child plays again or goes back. */
import '../../kit/page.css';
import './worksheets.css';
import { html } from 'lit-html';
import { tell } from '../../frame/shell.ts';
import { icon } from '../../kit/icons.ts';
import { openPage, queryValue } from './page.ts';

const back = () => tell('showSubject');
openPage({
  frame: 'WsCompletion',
  title: 'Well done!',
  back,
  view: () => html`<div class="won-all"><p class="stars">${[1, 2, 3].map(() => html`<i class="won">${icon('star')}</i>`)}</p>
    <h2>${Number.parseInt(queryValue('stars'), 10) || 0} stars</h2>
    <button class="main" @click=${() => tell('reloadWorkSheet')}>Play again</button>
    <button class="main soft" @click=${back}>Done</button></div>`,
});
tell('showCompletion');
