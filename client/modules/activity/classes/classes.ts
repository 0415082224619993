/** The set-up of a school: the classes of the session on view, and the sections and subjects of each. */
import { classService, masterClasses, sectionService } from '../../../../contract/services/classes.ts';
import { serviceOf } from '../../../frame/server.ts';
import { ask } from '../../../kit/ask.ts';
import { icon } from '../../../kit/icons.ts';
import { texts } from '../../../kit/messages.ts';
import { createNames } from '../../../kit/names.ts';
import { createRecords, recordRow } from '../../../kit/records.ts';
import { go, showMenu } from '../../../kit/screens.ts';

const server = { ...serviceOf(classService), ...serviceOf(sectionService) };

interface Named {
  id: string;
  name: string;
}
async function added(name: string, call: Promise<{ lastInsertId: number }>): Promise<Named | undefined> {
  const reply = await ask(call, { cover: true, done: 'Added Successfully' });
  return reply && { id: String(reply.lastInsertId), name };
}
const renamed = (call: Promise<unknown>) => ask(call, { cover: true, done: texts.updated });
const removed = (call: Promise<unknown>) => ask(call, { cover: true, done: texts.deleted });

const loadClasses = async () => (await ask(server.getCourseLstS({ list: '2' }), { cover: true }))?.schRes;
const classes = createNames<Named>({
  what: 'Class',
  extra: [
    {
      name: 'level',
      label: 'Master Class',
      kind: 'select',
      start: '1',
      options: masterClasses.map(([value, label]) => ({ value: String(value), label })),
    },
  ],
  add: (name, { level }) => added(name, server.createClass({ name, level: Number(level) })),
  rename: ({ id }, name) => renamed(server.updateClass({ name, id })),
  remove: ({ id }) => removed(server.deleteClass({ id })),
});
export async function showClasses() {
  if (await classes.list.load(loadClasses)) go({ title: 'Class', full: true, view: classes.view });
}

const sectionsOf = (of: Named) =>
  createNames<Named>({
    what: 'Section',
    add: name => added(name, server.createSection({ name, id: of.id })),
    rename: ({ id }, name) => renamed(server.updateSection({ name, id })),
    remove: ({ id }) => removed(server.deleteSection({ id })),
  });
const subjectsOf = (of: Named) =>
  createNames<Named>({
    what: 'Subject',
    add: name => added(name, server.createSubject({ name, id: of.id })),
    rename: ({ id }, name) => renamed(server.updateSubject({ name, id })),
    remove: ({ id }) => removed(server.deleteSubject({ id })),
  });
async function open(of: Named, names: ReturnType<typeof sectionsOf>, read: () => Promise<Named[] | undefined>) {
  if (await names.list.load(read)) go({ title: of.name, full: true, view: names.view });
}
const openSections = (of: Named) =>
  open(of, sectionsOf(of), async () => (await ask(server.getBatchLst({ id: of.id }), { cover: true }))?.schRes);
const openSubjects = (of: Named) =>
  open(of, subjectsOf(of), async () => (await ask(server.getSubLst({ id: of.id }), { cover: true }))?.subLst);

const chosen = createRecords<Named>();
/** First the class, then what it has. */
async function choose(next: (of: Named) => unknown) {
  if (!(await chosen.load(loadClasses))) return;
  go({
    title: 'Class',
    view: () =>
      chosen.view(one => recordRow({ title: one.name, open: () => next(one), end: icon('next') }), {
        label: 'Classes',
        none: { text: 'No class yet', action: { label: 'Add classes', run: showClasses } },
      }),
  });
}
export const showSections = () => choose(openSections);

export const chooseSetUp = () =>
  showMenu(
    [
      { label: 'Class', run: showClasses },
      { label: 'Subject', run: () => choose(openSubjects) },
      { label: 'Section', run: showSections },
    ],
    'Set up',
  );
