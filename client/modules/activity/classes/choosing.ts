/**
 * The classes of the session on view, or a coaching institute's courses: the way to whatever is done for one of them.
 */
import { courseService } from '../../../../contract/services/batches.ts';
import { allClasses, classService } from '../../../../contract/services/classes.ts';
import { serviceOf } from '../../../frame/server.ts';
import { isSchool } from '../../../frame/session.ts';
import { ask } from '../../../kit/ask.ts';
import type { EmptyNote } from '../../../kit/no-rows.ts';
import { figure } from '../../../kit/record-table.ts';
import { createRecords, recordRow } from '../../../kit/records.ts';
import { rowOpener } from '../../../kit/reopen.ts';
import { go } from '../../../kit/screens.ts';
import { institute } from '../institute.ts';
import { wayTo } from '../ways.ts';

const school = serviceOf(classService);
const coaching = serviceOf(courseService);

export interface Class {
  id: string;
  name: string;
  /** How many enquiries are open. */
  enquiries?: number | null;
  /** How many batches run. */
  batches?: number | null;
}
/** What the list counts for each class. */
type List = 'withBatches' | 'names' | 'withEnquiries';
export const words = isSchool ? { one: 'Class', all: 'Classes' } : { one: 'Course', all: 'Courses' };

export async function readClasses(list: List = 'names'): Promise<Class[] | undefined> {
  const call = isSchool ? school.classes({ list }) : coaching.courses({ list });
  return (await ask<{ classes: Class[] }>(call, { cover: true }))?.classes;
}

const notes: Record<List, (one: Class) => string | undefined> = {
  withBatches: ({ batches }) => `${batches} active`,
  names: () => undefined,
  withEnquiries: ({ enquiries }) => `${enquiries} open`,
};
/** Figures are read down; names alone stand side by side. */
const counts: Record<List, Record<string, (one: Class) => unknown> | undefined> = {
  withBatches: { 'Active Batches Count': ({ batches }) => figure(batches) },
  names: undefined,
  withEnquiries: { 'Open Enquiry Count': ({ enquiries }) => figure(enquiries) },
};
/** Enquiries can be looked through for all classes at once: a row above the others stands for that. */
async function readRows(list: List) {
  const found = await readClasses(list);
  if (!found || list !== 'withEnquiries') return found;
  const total = found.reduce((sum, { enquiries }) => sum + (enquiries ?? 0), 0);
  return [{ id: allClasses, name: `All ${words.one}s`, enquiries: total }, ...found];
}

/** What an empty list offers to whoever may set the institute up. */
function nextStep() {
  if (!isSchool) return { label: 'Add courses', run: wayTo('courses') };
  const addSession = institute.sessions.length ? undefined : wayTo('sessions');
  return addSession ? { label: 'Add a session', run: addSession } : { label: 'Set up', run: wayTo('setUp') };
}
export function noClasses(): EmptyNote {
  const { label, run } = nextStep();
  return {
    ...(isSchool
      ? { text: 'No classes yet', hint: 'First comes a session, then its classes and their sections.' }
      : { text: 'No courses yet', hint: 'First comes a course, then its batches.' }),
    ...(run && { action: { label, run } }),
  };
}

interface Choice {
  title: string;
  list?: List;
  /** What it is chosen for, where several ways lead to this list. */
  purpose?: string;
}
export async function chooseClass({ title, list = 'names', purpose }: Choice, open: (chosen: Class) => unknown) {
  const classes = createRecords<Class>();
  if (!(await classes.load(() => readRows(list)))) return;
  const choose = (one: Class) => {
    classes.markOpened(one);
    return open(one);
  };
  const columns = WEB && counts[list] && { [words.one]: ({ name }: Class) => name, ...counts[list] };
  go({
    title,
    look: 'choosing',
    purpose,
    // Some may have been added, and what is counted may have changed.
    refresh: () => (list === 'names' && classes.rows.length) || classes.refresh(),
    view: () =>
      classes.view(
        one =>
          recordRow({
            title: one.name,
            note: notes[list](one),
            current: classes.isOpenedLast(one),
            open: () => choose(one),
          }),
        { label: words.all, none: noClasses(), table: columns && { columns, open: choose } },
      ),
    ...(WEB && { reopen: rowOpener(() => classes.rows, choose) }),
  });
}
