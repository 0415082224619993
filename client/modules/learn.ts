/** The learning page, whose screens are still to come. */
import '../kit/page.css';
import { html } from 'lit-html';
import { startPage } from '../frame/page.ts';
import { icon } from '../kit/icons.ts';

startPage({
  frame: 'elearn',
  item: 'LMS',
  home: {
    title: 'Learn',
    view: () => html`<div class="nothing">${icon('learn')}
      <b>Nothing here yet</b><p>What your institute shares appears on this page.</p></div>`,
  },
});
