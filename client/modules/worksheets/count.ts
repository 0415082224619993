/** Counts and adds: each right answer is a star, five of them a round. */
import '../../kit/page.css';
import './worksheets.css';
import { html } from 'lit-html';
import { store, wait } from '../../kit/draw.ts';
import { icon } from '../../kit/icons.ts';
import { asked, collect, openPage, tell, workKey } from './page.ts';
import { readProgress } from './progress.ts';
import { play } from './sounds.ts';

const starsInRound = 5;
/** In milliseconds: the shell takes the end of a round that comes sooner for that of the round before. */
const shortestRound = 4000;
/** The highest sum that is asked for. */
const highestSum = Math.max(2, Math.min(10, Number(asked('level')) || 10));
const adds = asked('mode') === 'add';
const upTo = (number: number) => 1 + Math.floor(Math.random() * number);

function newTask(before = 0) {
  let sum = before;
  while (sum === before) sum = adds ? 1 + upTo(highestSum - 1) : upTo(highestSum);
  const first = adds ? upTo(sum - 1) : sum;
  // Four answers beside each other, the right one among them.
  const from = Math.max(1, Math.min(highestSum - 3, sum - upTo(4) + 1));
  return { groups: adds ? [first, sum - first] : [first], sum, answers: [0, 1, 2, 3].map(by => from + by) };
}
const state = store({ task: newTask(), right: 0, wrong: [] as readonly number[], solved: false });
const before = readProgress(workKey);

async function answer(number: number) {
  if (state.solved || state.wrong.includes(number)) return;
  if (number !== state.task.sum) {
    state.wrong = [...state.wrong, number];
    play('misc/wrong');
    return;
  }
  state.solved = true;
  state.right++;
  const isRound = state.right === starsInRound;
  play(isRound ? 'misc/success' : 'misc/coin');
  collect({ stars: before.stars + state.right, rounds: before.rounds + (isRound ? 1 : 0) });
  await wait(600);
  if (isRound) {
    await wait(shortestRound - performance.now());
    tell('updWorksheetCompletion', asked('wscode'));
    tell('loadCompletion', `?stars=${before.stars + state.right}`);
  } else Object.assign(state, { task: newTask(state.task.sum), wrong: [], solved: false });
}

openPage({
  frame: 'WsWorkbook',
  title: adds ? 'How many together?' : 'How many apples?',
  back: () => tell('showSubject'),
  view() {
    const { task, right, wrong, solved } = state;
    const { groups, sum, answers } = task;
    return html`
      <p class="stars" role="status" aria-label="${right} of ${starsInRound} stars">${Array.from(
        { length: starsInRound },
        (_, at) => html`<i class=${at < right ? 'won' : ''}>${icon('star')}</i>`,
      )}</p>
      <div class="apples" role="img" aria-label=${groups.join(' and ')}>${groups.map(
        (group, at) =>
          html`${at ? html`<b>+</b>` : ''}<span>${Array.from({ length: group }, () => html`<i></i>`)}</span>`,
      )}</div>
      <div class="answers" role="group" aria-label="Answers">${answers.map(
        number => html`<button class=${solved && number === sum ? 'right' : ''} aria-disabled=${wrong.includes(number)}
          @click=${() => answer(number)}>${number}</button>`,
      )}</div>`;
  },
});
tell('showWorkSheet');
