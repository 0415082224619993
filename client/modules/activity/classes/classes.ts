/**
 * The office of a school sets up the classes of the chosen session here, with their sections and subjects. The office
 * of a coaching institute sets up its courses with their subjects.
 */
import { html } from 'lit-html';
import { coachingCourseService } from '../../../../contract/services/batches.ts';
import {
  classService,
  sectionService,
  standardClasses,
  standardClassOf,
} from '../../../../contract/services/classes.ts';
import { serviceOf } from '../../../frame/server.ts';
import { account, isSchool } from '../../../frame/session.ts';
import { ask } from '../../../kit/ask.ts';
import { texts } from '../../../kit/messages.ts';
import { createNames } from '../../../kit/names.ts';
import { noRows } from '../../../kit/no-rows.ts';
import { go } from '../../../kit/screens.ts';
import type { Call, Written } from '../../../remote/client.ts';
import { institute } from '../institute.ts';
import { chooseClass, classWord, noClasses, readClasses } from './choosing.ts';

const school = serviceOf(classService);
const coaching = serviceOf(coachingCourseService);
const sections = serviceOf(sectionService);
/** The same calls for the classes of a school and for the courses of a coaching institute. */
const server = isSchool
  ? {
      add: (name: string, writtenIn: Written, level: string) =>
        school.addClass({ name, level: Number(level) }, writtenIn),
      rename: (id: string, name: string) => school.renameClass({ schoolClass: id, name }),
      remove: (id: string) => school.deleteClass({ schoolClass: id }),
      subjects: (id: string) => school.subjects({ schoolClass: id }),
      addSubject: (id: string, name: string, writtenIn: Written) =>
        school.addSubject({ schoolClass: id, name }, writtenIn),
      renameSubject: school.renameSubject,
      removeSubject: school.deleteSubject,
      removedText: texts.deleted,
      subjectRemovedText: texts.deleted,
    }
  : {
      // The server ignores `headBranch`.
      add: (name: string, writtenIn: Written) => coaching.addCourse({ headBranch: '', name }, writtenIn),
      rename: (id: string, name: string) => coaching.renameCourse({ course: id, name }),
      remove: (id: string) => coaching.deleteCourse({ course: id }),
      subjects: (id: string) => coaching.subjects({ course: id }),
      addSubject: (id: string, name: string, writtenIn: Written) =>
        coaching.addSubject({ course: id, name }, writtenIn),
      renameSubject: coaching.renameSubject,
      removeSubject: coaching.deleteSubject,
      // Coaching institutes are used to these messages: none after a course is deleted, and that of a change after a
      // subject is.
      removedText: '',
      subjectRemovedText: texts.updated,
    };

export interface Named {
  id: string;
  name: string;
}
/** Waits until a new name is saved, and returns its row. Undefined when the call was refused. */
async function saveNew(name: string, call: Call<{ id: number }>): Promise<Named | undefined> {
  const reply = await ask(call, { coversPage: true, successText: texts.added });
  return reply && { id: String(reply.id), name };
}
const saveName = (call: Call<unknown>) => ask(call, { coversPage: true, successText: texts.updated });
const saveRemoval = (call: Call<unknown>, successText: string = texts.deleted) =>
  ask(call, { coversPage: true, successText });

/** The head branch keeps the classes and subjects, and all other branches have the same ones. */
const isForAllBranches = account.branch !== account.head;

const openClass = async (schoolClass: Named) =>
  (await import('./open-class.ts')).openClass(schoolClass, { openSections, openSubjects });
const classes = createNames<Named>({
  rowKind: classWord.singular,
  extraFields: isSchool
    ? [
        {
          name: 'level',
          label: 'Master Class',
          kind: 'select',
          // A field with an `initialValue` has no empty option, even if the value is empty as here. This field needs no
          // such option, because `computed` always finds a level.
          initialValue: () => '',
          // Proposes the level that the name of the class says, until somebody chooses one.
          computed: ({ name = '', level }) => level || String(standardClassOf(name)),
          options: standardClasses.map(([value, label]) => ({ value: String(value), label })),
        },
      ]
    : [],
  add: (name, writtenIn, { level = '' }) => saveNew(name, server.add(name, writtenIn, level)),
  rename: ({ id }, name) => saveName(server.rename(id, name)),
  remove: ({ id }) => saveRemoval(server.remove(id), server.removedText),
  isForAllBranches,
  open: isSchool ? openClass : openSubjects,
});
function classesView() {
  // Classes belong to a session. The figures show that the sessions have loaded.
  const lacksSession = isSchool && institute.figures && !institute.sessions.length;
  return lacksSession ? noRows('people', noClasses()) : classes.view();
}
export async function showClasses() {
  if (await classes.load(readClasses)) go({ title: classWord.singular, hidesMenu: true, view: classesView });
}

const sectionsOf = (schoolClass: Named) =>
  createNames<Named>({
    rowKind: 'Section',
    ownerId: schoolClass.id,
    add: (name, writtenIn) => saveNew(name, school.addSection({ name, schoolClass: schoolClass.id }, writtenIn)),
    rename: ({ id }, name) => saveName(school.renameSection({ name, section: id })),
    remove: ({ id }) => saveRemoval(school.deleteSection({ section: id })),
  });
const subjectsOf = (schoolClass: Named) =>
  createNames<Named>({
    rowKind: 'Subject',
    ownerId: schoolClass.id,
    add: (name, writtenIn) => saveNew(name, server.addSubject(schoolClass.id, name, writtenIn)),
    rename: ({ id }, name) => saveName(server.renameSubject({ name, subject: id })),
    remove: ({ id }) => saveRemoval(server.removeSubject({ subject: id }), server.subjectRemovedText),
    isForAllBranches,
  });
/** Opens the screen with the sections or the subjects of a class, or with the subjects of a course. */
async function openNames(
  schoolClass: Named,
  purpose: string,
  names: ReturnType<typeof sectionsOf>,
  read: () => Promise<Named[] | undefined>,
) {
  if (!(await names.load(read))) return;
  if (isSchool) {
    go({ title: schoolClass.name, subtitle: purpose, hidesMenu: true, view: names.view });
    return;
  }
  const view = () => html`<h2 class="section">${schoolClass.name}</h2>${names.view()}`;
  go({ title: 'Add Subjects', hidesMenu: true, view });
}
export const openSections = (schoolClass: Named) =>
  openNames(
    schoolClass,
    'Sections',
    sectionsOf(schoolClass),
    async () => (await ask(sections.sections({ schoolClass: schoolClass.id }), { coversPage: true }))?.sections,
  );
export function openSubjects(schoolClass: Named) {
  return openNames(
    schoolClass,
    'Subjects',
    subjectsOf(schoolClass),
    async () => (await ask(server.subjects(schoolClass.id), { coversPage: true }))?.subjects,
  );
}

/** Lets the person choose a class, and opens its sections, subjects or teachers. */
const chooseClassFor = (listName: string, open: (schoolClass: Named) => unknown) =>
  chooseClass(
    { title: classWord.singular, purpose: `Choose a ${classWord.singular.toLowerCase()} for its ${listName}` },
    open,
  );
export const showSections = () => chooseClassFor('sections', openSections);
export const showSubjects = () => chooseClassFor('subjects', openSubjects);
/** The teachers are on the screen of the class. */
export const showTeachers = () => chooseClassFor('teachers', openClass);
