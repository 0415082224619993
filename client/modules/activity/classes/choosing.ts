/** A list in which the person chooses a class, or a coaching institute's course, before a screen opens for it. */
import { coachingCourseService } from '../../../../contract/services/batches.ts';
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
const coaching = serviceOf(coachingCourseService);

export interface Class {
  id: string;
  name: string;
  /** The number of open enquiries. */
  enquiries?: number | null;
  /** The number of running batches. */
  batches?: number | null;
}
/** Which list to show: the names of the classes alone, or each with its number of running batches or open enquiries. */
type ListKind = 'names' | 'withBatches' | 'withEnquiries';
export const classWord = isSchool
  ? { singular: 'Class', plural: 'Classes' }
  : { singular: 'Course', plural: 'Courses' };

/** Schools know the lists of their classes as "Classs", so the title is written like that. */
export const classesTitle = isSchool ? 'Classs' : 'Courses';

export async function readClasses(list: ListKind = 'names'): Promise<Class[] | undefined> {
  const call = isSchool ? school.classes({ list }) : coaching.courses({ list });
  return (await ask<{ classes: Class[] }>(call, { coversPage: true }))?.classes;
}

const rowNotes: Record<ListKind, (row: Class) => string | undefined> = {
  withBatches: ({ batches }) => `${batches} active`,
  names: () => undefined,
  withEnquiries: ({ enquiries }) => `${enquiries} open`,
};
/** The column with a figure in a wide window. The list of names alone is shown without a table. */
const countColumns: Record<ListKind, Record<string, (row: Class) => unknown> | undefined> = {
  withBatches: { 'Active Batches Count': ({ batches }) => figure(batches) },
  names: undefined,
  withEnquiries: { 'Open Enquiry Count': ({ enquiries }) => figure(enquiries) },
};
/** The rows to choose from. The list with enquiries starts with a row for the enquiries of all classes. */
async function readRowsToChoose(list: ListKind) {
  const classes = await readClasses(list);
  if (!classes || list !== 'withEnquiries') return classes;
  const total = classes.reduce((sum, { enquiries }) => sum + (enquiries ?? 0), 0);
  // People know this row as "All Classs", so it is written like that.
  return [{ id: allClasses, name: `All ${classWord.singular}s`, enquiries: total }, ...classes];
}

/** The button under an empty list. It has no `run` for colleagues who can't set up the institute. */
function nextStep() {
  if (!isSchool) return { label: 'Add courses', run: wayTo('courses') };
  const openSessions = wayTo('sessions');
  if (!institute.sessions.length && openSessions) return { label: 'Add a session', run: openSessions };
  return { label: 'Set up', run: wayTo('setUp') };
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
  list?: ListKind;
  /** What the class is chosen for, as "Choose a class for its sections". */
  purpose?: string;
}
export async function chooseClass({ title, list = 'names', purpose }: Choice, open: (chosen: Class) => unknown) {
  const classes = createRecords<Class>();
  if (!(await classes.load(() => readRowsToChoose(list)))) return;
  const choose = (chosen: Class) => {
    classes.markOpened(chosen);
    return open(chosen);
  };
  const countColumn = countColumns[list];
  const columns = countColumn && { [classWord.singular]: ({ name }: Class) => name, ...countColumn };
  const table = WEB && columns && { columns, open: choose };
  go({
    title,
    cssClass: 'choosing',
    subtitle: purpose,
    async refresh() {
      // Only figures change often. A list of names is loaded again while it is empty: the person may add a class.
      if (list !== 'names' || !classes.rows.length) await classes.refresh();
    },
    view: () =>
      classes.view(
        row =>
          recordRow({
            title: row.name,
            note: rowNotes[list](row),
            isMarked: classes.isOpenedLast(row),
            open: () => choose(row),
          }),
        { label: classWord.plural, whenEmpty: noClasses(), table },
      ),
    ...(WEB && { reopen: rowOpener(() => classes.rows, choose) }),
  });
}
