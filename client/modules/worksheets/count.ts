/** The page on which a child counts or adds apples. Each right answer earns a star, and five stars end the round. */
import '../../kit/page.css';
import './worksheets.css';
import { html } from 'lit-html';
import { tell } from '../../frame/shell.ts';
import { store, wait } from '../../kit/draw.ts';
import { icon } from '../../kit/icons.ts';
import { openPage, queryValue, saveProgress, workKey } from './page.ts';
import { readProgress } from './progress.ts';
import { play } from './sounds.ts';

const starsInRound = 5;
/**
 * For four seconds after "Play again", the shell ignores the end of a round, because the page of the round before may
 * still report it. So this page reports none within so many milliseconds after it was loaded.
 */
const shortestRound = 4000;
/** The milliseconds for which the right answer stays on view before the next task. */
const solvedTaskTime = 600;
const level = Number(queryValue('level')) || 10;
const isAdding = queryValue('mode') === 'add';
/** When two groups are added, each has an apple. */
const lowestSum = isAdding ? 2 : 1;
/** The highest number of apples in a task. It is above the lowest, because no two tasks in a row have the same sum. */
const highestSum = Math.max(lowestSum + 1, Math.min(10, level));
/** A random number from `lowest` to `highest`, both included. */
const randomBetween = (lowest: number, highest: number) => lowest + Math.floor(Math.random() * (highest - lowest + 1));

function newTask(previousSum = 0) {
  let sum = previousSum;
  while (sum === previousSum) sum = randomBetween(lowestSum, highestSum);
  const first = isAdding ? randomBetween(1, sum - 1) : sum;
  // The answers are four numbers in a row, such as 3, 4, 5, 6. The right one is among them, at a random position.
  const numbersBeforeSum = randomBetween(0, 3);
  // All four are between 1 and `highestSum`. If that is less than 4, the answers are 1, 2, 3, 4.
  const lowestAnswer = Math.max(1, Math.min(sum - numbersBeforeSum, highestSum - 3));
  const answers = [0, 1, 2, 3].map(difference => lowestAnswer + difference);
  return { groups: isAdding ? [first, sum - first] : [first], sum, answers };
}
const state = store({ task: newTask(), rightAnswers: 0, wrongNumbers: [] as readonly number[], isSolved: false });
let progress = readProgress(workKey);
/** Adds a star. The child may have won others in another window since this page was opened. */
function addStar(isRoundOver: boolean) {
  const stored = readProgress(workKey);
  progress = {
    stars: Math.max(progress.stars, stored.stars) + 1,
    rounds: Math.max(progress.rounds, stored.rounds) + (isRoundOver ? 1 : 0),
  };
  saveProgress(progress);
}

async function answer(number: number) {
  if (state.isSolved || state.wrongNumbers.includes(number)) return;
  if (number !== state.task.sum) {
    state.wrongNumbers = [...state.wrongNumbers, number];
    play('misc/wrong');
    return;
  }
  state.isSolved = true;
  state.rightAnswers++;
  const isRoundOver = state.rightAnswers === starsInRound;
  play(isRoundOver ? 'misc/success' : 'misc/coin');
  addStar(isRoundOver);
  await wait(solvedTaskTime);
  if (!isRoundOver) {
    Object.assign(state, { task: newTask(state.task.sum), wrongNumbers: [], isSolved: false });
    return;
  }
  await wait(shortestRound - performance.now());
  // The menu of worksheets can now mark this one as done.
  tell('updWorksheetCompletion', queryValue('wscode'));
  tell('loadCompletion', `?stars=${progress.stars}`);
}

openPage({
  frame: 'WsWorkbook',
  title: isAdding ? 'How many together?' : 'How many apples?',
  back: () => tell('showSubject'),
  view() {
    const { task, rightAnswers, wrongNumbers, isSolved } = state;
    const { groups, sum, answers } = task;
    return html`
      <p class="stars" role="status" aria-label="${rightAnswers} of ${starsInRound} stars">${Array.from(
        { length: starsInRound },
        (_, index) => html`<i class=${index < rightAnswers ? 'won' : ''}>${icon('star')}</i>`,
      )}</p>
      <div class="apples" role="img" aria-label=${groups.join(' and ')}>${groups.map(
        (apples, index) =>
          html`${index ? html`<b>+</b>` : ''}<span>${Array.from({ length: apples }, () => html`<i></i>`)}</span>`,
      )}</div>
      <div class="answers" role="group" aria-label="Answers">${answers.map(
        number => html`<button class=${isSolved && number === sum ? 'right' : ''} aria-disabled=${wrongNumbers.includes(number)}
          @click=${() => answer(number)}>${number}</button>`,
      )}</div>`;
  },
});
tell('showWorkSheet');
