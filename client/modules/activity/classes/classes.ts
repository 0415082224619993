/** The set-up of a school: the classes of the session on view, the sections and subjects of each. Courses are the same. */
import { html } from 'lit-html';
import { courseService } from '../../../../contract/services/batches.ts';
import { classService, masterClasses, masterClassOf, sectionService } from '../../../../contract/services/classes.ts';
import { serviceOf } from '../../../frame/server.ts';
import { isSchool } from '../../../frame/session.ts';
import { ask } from '../../../kit/ask.ts';
import { texts } from '../../../kit/messages.ts';
import { createNames } from '../../../kit/names.ts';
import { go } from '../../../kit/screens.ts';
import type { Written } from '../../../remote/client.ts';
import { chooseClass, readClasses, words } from './choosing.ts';

const school = serviceOf(classService);
const coaching = serviceOf(courseService);
const sections = serviceOf(sectionService);
/** What can be done with the classes of a school and with the courses of a coaching institute alike. */
const server = isSchool
  ? {
      add: (name: string, line: Written, level: string) => school.addClass({ name, level: Number(level) }, line),
      rename: (id: string, name: string) => school.renameClass({ schoolClass: id, name }),
      remove: (id: string) => school.deleteClass({ schoolClass: id }),
      subjects: async (id: string) => (await school.subjects({ schoolClass: id })).subjects,
      addSubject: (id: string, name: string, line: Written) => school.addSubject({ schoolClass: id, name }, line),
      renameSubject: school.renameSubject,
      removeSubject: school.deleteSubject,
    }
  : {
      add: (name: string, line: Written) => coaching.addCourse({ key: '', name }, line),
      rename: (id: string, name: string) => coaching.renameCourse({ course: id, name }),
      remove: (id: string) => coaching.deleteCourse({ course: id }),
      subjects: async (id: string) => (await coaching.subjects({ course: id })).subjects,
      addSubject: (id: string, name: string, line: Written) => coaching.addSubject({ course: id, name }, line),
      renameSubject: coaching.renameSubject,
      removeSubject: coaching.deleteSubject,
    };

export interface Named {
  id: string;
  name: string;
}
async function added(name: string, call: Promise<{ id: number }>): Promise<Named | undefined> {
  const reply = await ask(call, { cover: true, done: texts.added });
  return reply && { id: String(reply.id), name };
}
const renamed = (call: Promise<unknown>) => ask(call, { cover: true, done: texts.updated });
const removed = (call: Promise<unknown>, done: string = texts.deleted) => ask(call, { cover: true, done });

const openClass = async (schoolClass: Named) =>
  (await import('./open-class.ts')).openClass(schoolClass, { openSections, openSubjects });
const classes = createNames<Named>({
  what: words.one,
  extra: isSchool
    ? [
        {
          name: 'level',
          label: 'Master Class',
          kind: 'select',
          start: () => '',
          computed: ({ name = '', level }) => level || String(masterClassOf(name)),
          options: masterClasses.map(([value, label]) => ({ value: String(value), label })),
        },
      ]
    : [],
  add: (name, line, { level = '' }) => added(name, server.add(name, line, level)),
  rename: ({ id }, name) => renamed(server.rename(id, name)),
  remove: ({ id }) => removed(server.remove(id), isSchool ? texts.deleted : ''),
  open: isSchool ? openClass : openSubjects,
});
export async function showClasses() {
  if (await classes.load(readClasses)) go({ title: words.one, full: true, view: classes.view });
}

const sectionsOf = (schoolClass: Named) =>
  createNames<Named>({
    what: 'Section',
    owner: schoolClass.id,
    add: (name, line) => added(name, school.addSection({ name, schoolClass: schoolClass.id }, line)),
    rename: ({ id }, name) => renamed(school.renameSection({ name, section: id })),
    remove: ({ id }) => removed(school.deleteSection({ section: id })),
  });
const subjectsOf = (schoolClass: Named) =>
  createNames<Named>({
    what: 'Subject',
    owner: schoolClass.id,
    add: (name, line) => added(name, server.addSubject(schoolClass.id, name, line)),
    rename: ({ id }, name) => renamed(server.renameSubject({ name, subject: id })),
    remove: ({ id }) => removed(server.removeSubject({ subject: id }), isSchool ? texts.deleted : texts.updated),
  });
async function open(
  schoolClass: Named,
  what: string,
  names: ReturnType<typeof sectionsOf>,
  read: () => Promise<Named[] | undefined>,
) {
  if (!(await names.load(read))) return;
  if (isSchool) go({ title: schoolClass.name, purpose: what, full: true, view: names.view });
  else
    go({
      title: 'Add Subjects',
      full: true,
      view: () => html`<h2 class="section">${schoolClass.name}</h2>${names.view()}`,
    });
}
export const openSections = (schoolClass: Named) =>
  open(
    schoolClass,
    'Sections',
    sectionsOf(schoolClass),
    async () => (await ask(sections.sections({ schoolClass: schoolClass.id }), { cover: true }))?.sections,
  );
export function openSubjects(schoolClass: Named) {
  return open(schoolClass, 'Subjects', subjectsOf(schoolClass), () =>
    ask(server.subjects(schoolClass.id), { cover: true }),
  );
}

/** First the class, then what it has. */
const choose = (what: string, next: (schoolClass: Named) => unknown) =>
  chooseClass({ title: words.one, purpose: `Choose a ${words.one.toLowerCase()} for its ${what}` }, next);
export const showSections = () => choose('sections', openSections);
export const showSubjects = () => choose('subjects', openSubjects);
export const showTeachers = () => choose('teachers', openClass);
