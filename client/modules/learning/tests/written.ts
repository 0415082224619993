/** The list of a subject's tests for staff, who write them here and then schedule them for batches. */
import { html } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import type { Test } from '../../../../contract/services/tests.ts';
import { ask } from '../../../kit/ask.ts';
import { icon } from '../../../kit/icons.ts';
import { noRows } from '../../../kit/no-rows.ts';
import { optionsButton, showMenu } from '../../../kit/screens.ts';
import type { SubjectTests } from '../courses/chapters.ts';
import { testKind } from './facts.ts';
import { addTest, changeTest } from './form.ts';
import { openQuestions } from './questions.ts';
import { server } from './server.ts';

const openOptions = (test: Test, list: SubjectTests) =>
  showMenu(
    [
      { label: 'Edit', run: () => changeTest(test, list) },
      { label: 'Add Ques', run: () => openQuestions(test) },
      {
        label: 'Delete',
        danger: true,
        confirm: 'Are you sure ?',
        async run() {
          if (await ask(server.deleteTest({ test: test.key }))) await list.reload();
        },
      },
    ],
    test.title,
  );
const testRow = (test: Test, list: SubjectTests) => html`
  <li class="record wide"><button class="row" @click=${() => openQuestions(test)}>
    <span class="text"><b>${test.title}</b><small>${testKind(test)}</small></span>${icon('next')}</button>
    ${optionsButton(test.title, () => openOptions(test, list))}</li>`;
function testList(list: SubjectTests) {
  const { tests } = list;
  if (!tests.length) {
    return noRows('worksheet', {
      text: 'No assessments yet',
      hint: 'Write one here, then schedule it for a batch under "Batch".',
    });
  }
  const rows = repeat(
    tests,
    ({ id }) => id,
    test => testRow(test, list),
  );
  return html`<ul class="list" aria-label="Assessments">${rows}</ul>`;
}
export const writtenTests = (list: SubjectTests) => html`
  ${testList(list)}
  <div class="add-line"><button class="main soft" @click=${() => addTest(list)}>
    ${icon('plus')}Add Assessment</button></div>`;
