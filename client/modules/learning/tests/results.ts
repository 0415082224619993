/** The results of a test: the students of a batch by rank, with their marks. Staff and students can open them. */
import './results.css';
import { html } from 'lit-html';
import { type Ranked, ranked } from '../../../../contract/ranking.ts';
import type { Taker, Test } from '../../../../contract/services/tests.ts';
import { account } from '../../../frame/session.ts';
import { ask } from '../../../kit/ask.ts';
import { noRows } from '../../../kit/no-rows.ts';
import { go } from '../../../kit/screens.ts';
import { lateText } from '../times.ts';
import { server } from './server.ts';

const row = ({ taker, marks, rank }: Ranked<Taker>, index: number) => {
  // Students find their own row at once, because it has a colour.
  const isOwnRow = String(taker.account) === account.member;
  return html`<tr class=${isOwnRow ? 'own' : ''}>
  <td>${index + 1}</td><td>${taker.name} ${lateText(taker.late)}</td><td>${rank}</td><td>${marks ?? '-'}</td></tr>`;
};
/** `section` is the key of the batch that a teacher has opened. Students leave it out. */
export async function openResults({ key, type, title }: Pick<Test, 'key' | 'type' | 'title'>, section = '') {
  const reply = await ask(server.takers({ test: key, section, type }), { coversPage: true });
  if (!reply) return;
  // Each question gives one mark, but none if staff have not entered the right answer.
  const maximum = reply.answerKey.filter(({ answer }) => answer !== null).length;
  const rows = ranked(reply.takers, reply.answerKey);
  go({
    title: 'Results',
    cssClass: 'test-results',
    hidesMenu: true,
    view: () => html`<h2 class="section">${title}</h2>
      ${
        rows.length
          ? html`<table><thead><tr><th>S. no</th><th>Name</th><th>Rank</th><th>Marks<small> / ${maximum}</small></th></tr></thead>
              <tbody>${rows.map(row)}</tbody></table>
              ${maximum ? '' : html`<p class="none">The right answers are not entered yet.</p>`}`
          : noRows('people', { text: 'No students in this batch' })
      }`,
  });
}
