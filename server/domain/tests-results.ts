/** The results of tests: what the students of a batch have chosen, and how many marks that gives. */
import { type Choices, noChoice } from '../../contract/services/tests.ts';
import { store } from '../store/store.ts';
import type { Caller } from './accounts.ts';
import { studentsIn } from './assignments.ts';
import { wireTime } from './clock.ts';
import { placeOf } from './places.ts';
import { attendedSectionsSql, questionsOf, type ScheduledTest } from './tests.ts';
import { choicesOf, isDone, type Sheet } from './tests-taken.ts';

/** When the last late choice of a student arrived. Null if there was none: choices in time have no `arrived`. */
function latestArrival({ id }: Sheet) {
  const row = store.one<{ latest: number | null }>('select max(arrived) latest from test_choice where sheet = ?', id);
  return row?.latest ? wireTime(row.latest) : null;
}

/** A student's sheet for this copy of a test, or else for another batch's copy that the student has taken. */
const sheetInAnyCopy = ({ id, origin }: ScheduledTest, account: number) =>
  store.one<Sheet & Pick<ScheduledTest, 'ends'>>(
    `select s.*, t.ends from test_sheet s join test t on t.id = s.test
     where s.account = :account and (t.id = :id or t.origin = :origin) order by t.id = :id desc, s.started limit 1`,
    { id, origin, account },
  );
/**
 * The choices on a sheet, by the question ids of `test`. Each copy of a test has questions with ids of its own, so
 * those of a sheet that belongs to another copy are replaced.
 */
function choicesIn(test: ScheduledTest, sheet: Sheet): Choices {
  if (sheet.test === test.id) return choicesOf(sheet);
  const choices = store.all<{ question: number; option: number }>(
    `select same.id question, c.option from test_choice c join test_question answered on answered.id = c.question
       join test_question same on same.origin = answered.origin and same.test = ? where c.sheet = ? and c.option <> ?`,
    test.id,
    sheet.id,
    noChoice,
  );
  return Object.fromEntries(choices.map(({ question, option }) => [question, option]));
}

/**
 * The copy of a test that belongs to the batch which the student attends now. Students who have changed batches are
 * ranked in the new one, even if they took the test in the old one.
 */
const copyOfOwnBatch = (caller: Caller, { id, origin }: ScheduledTest) =>
  store.one<ScheduledTest>(
    `select t.* from test t where (t.id = :id or t.origin = :origin) and t.section in ${attendedSectionsSql}
     order by t.id = :id desc, t.id limit 1`,
    { id, origin, account: caller.account },
  )!;
/**
 * The choices of all students in a test's batch, and the right answers. Students get the results of their own batch.
 */
export function resultsOf(caller: Caller, shownTest: ScheduledTest) {
  const test = caller.student ? copyOfOwnBatch(caller, shownTest) : shownTest;
  const place = placeOf(caller, String(test.section))!;
  return {
    takers: studentsIn(caller, place).map(({ id, name }) => {
      const sheet = sheetInAnyCopy(test, id);
      // Students who took the copy of another batch have until that copy ends.
      const { ends } = sheet ?? test;
      return {
        name,
        account: id,
        choices: sheet ? choicesIn(test, sheet) : null,
        late: sheet ? latestArrival(sheet) : null,
        isDone: isDone({ ends }, sheet),
      };
    }),
    answerKey: questionsOf(test).map(({ id, correct }) => ({ id, answer: correct })),
  };
}
/**
 * The results as students get them, who see everybody's marks but not what others have chosen. The choices are replaced
 * by made-up ones that lead to the same marks: option 1 is right in every question, and a student with 3 marks chose it
 * in the first 3. Students who are still writing get no marks yet, because these would tell them whether a choice was
 * right.
 */
export function withoutChoices({ takers, answerKey }: ReturnType<typeof resultsOf>) {
  const counted = answerKey.filter(({ answer }) => answer !== null);
  const choicesFor = (marks: number) => Object.fromEntries(counted.slice(0, marks).map((_, index) => [index + 1, 1]));
  return {
    takers: takers.map(taker => {
      const { name, account, choices } = taker;
      const marks = counted.filter(({ id, answer }) => choices?.[id] === answer).length;
      // Only staff see whose choices arrived late.
      return { name, account, late: null, choices: choices && taker.isDone ? choicesFor(marks) : null };
    }),
    answerKey: counted.map((_, index) => ({ id: index + 1, answer: 1 })),
  };
}
