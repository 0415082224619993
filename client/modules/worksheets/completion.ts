/** The page after a finished worksheet. It says how many stars the child has won, and offers to play again. */
import '../../kit/page.css';
import './worksheets.css';
import { html } from 'lit-html';
import { tell } from '../../frame/shell.ts';
import { icon } from '../../kit/icons.ts';
import { openPage, queryValue } from './page.ts';

const back = () => tell('showSubject');
/** Three stars decorate the page, however many the child has won. */
const decoration = [1, 2, 3].map(() => html`<i class="won">${icon('star')}</i>`);
openPage({
  frame: 'WsCompletion',
  title: 'Well done!',
  back,
  view: () => html`<div class="won-all"><p class="stars">${decoration}</p>
    <h2>${Number.parseInt(queryValue('stars'), 10) || 0} stars</h2>
    <button class="main" @click=${() => tell('reloadWorkSheet')}>Play again</button>
    <button class="main soft" @click=${back}>Done</button></div>`,
});
// The shell keeps this page hidden until it is ready.
tell('showCompletion');
