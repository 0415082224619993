/** The list of a course's batches, with tabs for the running, ended and upcoming ones. */
import { batchService, type CourseBatches } from '../../../../contract/services/batches.ts';
import { serviceOf } from '../../../frame/server.ts';
import { ask } from '../../../kit/ask.ts';
import { dayCell } from '../../../kit/dateblock.ts';
import { daysAway, schoolDay } from '../../../kit/dates.ts';
import { studentCount } from '../../../kit/people.ts';
import { figure } from '../../../kit/record-table.ts';
import { createRecords, recordRow } from '../../../kit/records.ts';
import { go } from '../../../kit/screens.ts';
import { type Class, chooseClass } from '../classes/choosing.ts';
import { may } from '../institute.ts';
import { addBatch, openBatch } from './batch.ts';

const server = serviceOf(batchService);

type Batch = CourseBatches['batches'][number];
const batches = createRecords<Batch>();

const isOver = ({ ends }: Batch) => !!ends && ends < schoolDay();
const isComing = (batch: Batch) => !isOver(batch) && batch.starts > schoolDay();
const tabs = { Active: (batch: Batch) => !isOver(batch) && !isComing(batch), Ended: isOver, Upcoming: isComing };
/** "Starting in 3 days", "Ending today" or "Ended 2 months ago". */
function startOrEndText(batch: Batch) {
  const { starts, ends } = batch;
  if (isComing(batch)) return `Starting ${daysAway(starts)}`;
  if (!ends) return '';
  return isOver(batch) ? `Ended ${daysAway(ends)}` : `Ending ${daysAway(ends)}`;
}
/** By tab: the heading of the table's second column, which says when a batch starts or ends. */
const startOrEndHeadings: Record<string, string> = { Active: 'Ending', Ended: 'Ended', Upcoming: 'Starting' };
/** `tab` is empty until somebody taps a tab. Until then "Active" is open. */
const columnsOf = (tab: string) => ({
  Batch: ({ name }: Batch) => name,
  [startOrEndHeadings[tab] ?? 'Ending']: (batch: Batch) => {
    const day = isComing(batch) ? batch.starts : batch.ends;
    return day && daysAway(day);
  },
  From: ({ starts }: Batch) => dayCell(starts),
  To: ({ ends }: Batch) => ends && dayCell(ends),
  Student: ({ students }: Batch) => figure(students),
});

async function openCourse(course: Class) {
  let courseBatches: CourseBatches | undefined;
  const read = async () => {
    const reply = await ask(server.batches({ course: course.id }), { coversPage: true });
    // If the call fails, batches still open with the teachers and subjects of the last reply.
    courseBatches = reply ?? courseBatches;
    return reply?.batches;
  };
  if (!(await batches.load(read))) return;
  const text = 'No batches here';
  const addAction = { label: 'Add Batch', run: () => addBatch(course) };
  const whenEmpty = may('addBatch') ? { text, action: addAction } : { text };
  const open = (batch: Batch) => {
    batches.markOpened(batch);
    return openBatch(batch, courseBatches!);
  };
  go({
    title: course.name,
    view: () =>
      batches.view(
        batch =>
          recordRow({
            title: batch.name,
            note: [startOrEndText(batch), studentCount(batch.students)].filter(Boolean).join(', '),
            isMarked: batches.isOpenedLast(batch),
            open: () => open(batch),
          }),
        {
          label: 'Batches',
          icon: 'people',
          tabs,
          table: WEB && { columns: columnsOf(batches.state.tab), open },
          whenEmpty,
        },
      ),
    // Somebody who comes back from a batch may have changed its name or dates.
    refresh: batches.refresh,
  });
}

export const showBatches = () => chooseClass({ title: 'Courses', list: 'withBatches' }, openCourse);
export const chooseCourseForNewBatch = () =>
  chooseClass({ title: 'Courses', purpose: 'Choose a course for the new batch' }, addBatch);
