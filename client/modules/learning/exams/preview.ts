/** An exam as those who sit it will see it. Nobody sits it here: what is tapped or typed goes nowhere. */
import { type ExamRow, examCodes } from '../../../../contract/services/exams.ts';
import { name } from '../../../frame/session.ts';
import { ask } from '../../../kit/ask.ts';
import { say } from '../../../kit/messages.ts';
import { go } from '../../../kit/screens.ts';
import { fillPaper } from './paper.ts';
import { classLine, lengthText } from './reckoning.ts';
import { sheet } from './sheet.ts';
import { sittings } from './staff.ts';

export async function openPreview(exam: ExamRow) {
  const call = sittings.openPaper({ exam: exam.key, classes: exam.classIds, mode: 'V' });
  const reply = await ask(call, {
    cover: true,
    codes: { [examCodes.queue]: () => say('Please wait and Try Again') },
  });
  if (!reply) return;
  const place = classLine(exam.places);
  fillPaper(
    {
      mode: 'preview',
      heading: [exam.title, place].filter(Boolean).join(' - '),
      facts: [
        ['Student', name],
        ['Class', place],
        ['Admission ID', ''],
      ],
      instructions: exam.instructions,
      marksHidden: false,
      time: { label: 'Duration', text: () => lengthText(exam) },
    },
    reply,
  );
  go(sheet);
}
