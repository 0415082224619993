import assert from 'node:assert/strict';
import { afterEach, before, test } from 'node:test';
import { learningCodes } from '../../contract/codes.ts';
import { courseService } from '../../contract/services/courses.ts';
import { sittingService } from '../../contract/services/exams.ts';
import { testBelongsTo, testService } from '../../contract/services/tests.ts';
import { store } from '../store/store.ts';
import { actAs, demoPhones, openDemo, resetClock } from '../testing.ts';
import { hour, minute, setClock } from './clock.ts';
import { signedKey } from './secrets.ts';

before(openDemo);
afterEach(resetClock);

/**
 * Each function lets a student open an exam or test an hour before its end. The `save` that it returns answers the first
 * question. `givenAt` is the time when the student gave the answer, as the phone says, or empty if the phone says none.
 */
const openers = {
  async exam() {
    const { id, ends } = store.one<{ id: number; ends: number }>(
      "select id, ends from exam where title = 'Unit Test 2'",
    )!;
    const opened = ends - hour;
    const person = actAs(demoPhones.nina);
    setClock(opened);
    const sitting = person.service(sittingService);
    const { questions } = await sitting.openPaper({ exam: signedKey('exam', id), mode: 'sit', device: 'phone' });
    const { id: question, key: sheet } = questions[0]!;
    const save = (answer: number, givenAt: number | '') =>
      sitting.saveAnswer({ answer, files: '', review: false, sheet, question, givenAt });
    return { opened, ends, person, save, answerTable: 'exam_answer' };
  },
  async 'online test'() {
    // Only the batch's copy of this test has times. The test that the teacher wrote has none.
    const { id, ends } = store.one<{ id: number; ends: number }>(
      "select id, ends from test where title = 'Laws of motion' and ends > 0",
    )!;
    const opened = ends - hour;
    const person = actAs(demoPhones.lena);
    setClock(opened);
    const tests = person.service(testService);
    const { key: sheet, questions } = await tests.start({
      test: signedKey('test', id),
      first: true,
      belongsTo: testBelongsTo.subject,
    });
    const save = (option: number, givenAt: number | '') =>
      tests.saveChoice({ sheet, question: questions[0]!.key, option, submits: false, givenAt });
    return { opened, ends, person, save, answerTable: 'test_choice' };
  },
};

for (const [name, open] of Object.entries(openers)) {
  test(`late answers to an ${name} count for as long as the phone may have had no network`, async () => {
    const { opened, ends, person, save, answerTable } = await open();
    const lateAnswers = () =>
      store.one<{ count: number }>(`select count(*) count from ${answerTable} where arrived > 0`)!.count;
    const refused = (answer: number, givenAt: number | '', why: string) =>
      assert.rejects(save(answer, givenAt), { code: learningCodes.examOver }, why);
    // The same student signs in on another phone, before the end: a sign-in after it would give time to send answers.
    const otherPhone = actAs(person.account.phone!);
    await save(1, '');
    /** The phone has had no network since the first answer. From this time on it has one, and can send what it kept. */
    function comeOnlineAt(time: number) {
      setClock(time);
      // Makes the server forget the calls that this test has made since the end.
      store.run('update seat set back = 0');
    }

    comeOnlineAt(ends + 2 * hour);
    // An answer still counts one second after the end, because phones send their times in whole seconds.
    const twoSeconds = 2000;
    await refused(2, ends + twoSeconds, 'given after the end');
    await refused(2, '', 'without a time it counts as given now');
    await refused(2, opened - hour, 'a time before the paper was opened is ignored');
    await save(2, ends - 10 * minute);
    assert.equal(lateAnswers(), 1);
    await refused(3, ends + hour, 'given after the end');

    comeOnlineAt(ends + 2 * hour);
    // Any call tells the server that the phone has a network again, and has to send its answers soon.
    await person.service(courseService).studiedSubjects();
    setClock(ends + 3 * hour);
    await refused(3, ends - minute, 'the phone has had a network for an hour');

    comeOnlineAt(ends + 3 * hour);
    await save(3, ends - minute);
    comeOnlineAt(ends + 24 * hour);
    await refused(1, ends - minute, 'a day after the end nothing is accepted any more');

    setClock(ends + hour);
    // From now on `save` sends from the other phone.
    Object.assign(person.sender, otherPhone.sender);
    await refused(1, ends - minute, 'on a phone that never had the paper');
  });
}
