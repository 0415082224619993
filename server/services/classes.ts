/** Handlers for classes, their sections and subjects. The courses of a coaching institute are stored as classes too. */
import { coachingCourseService } from '../../contract/services/batches.ts';
import { classService, sectionService } from '../../contract/services/classes.ts';
import type { Caller } from '../domain/accounts.ts';
import { keepNameInFile } from '../domain/activities.ts';
import { coursesOf } from '../domain/batches.ts';
import { groupsOfClass, teachersOf } from '../domain/chat-members.ts';
import {
  addClass,
  addCourse,
  addSubject,
  type Class,
  type ClassPart,
  changeClassName,
  listClasses,
  sectionsIn,
  subjectsOf,
} from '../domain/classes.ts';
import { linkFoldersToClass } from '../domain/drive.ts';
import { linkEnquiriesToClass } from '../domain/enquiries.ts';
import { reapplyFile } from '../domain/institutes.ts';
import { announceClassChange } from '../domain/moves.ts';
import { duplicate, isNameTaken, removeUnused, rename } from '../domain/names.ts';
import { addSection } from '../domain/places.ts';
import { invalid, isRefusal, noSession } from '../domain/refusals.ts';
import { signedKey } from '../domain/secrets.ts';
import { serve } from '../remoting.ts';

/* The functions from here to `subjectHandlers` serve both classes and courses. */

function renameClass(caller: Caller, schoolClass: Class, name: string) {
  const { id, academic_session } = schoolClass;
  if (isNameTaken('class', name, { branch: caller.head, academic_session }, id)) return duplicate;
  // Drive folders and enquiries find their class by its name, so those of last year's class 7 are also for this year's.
  // Before the name changes, they are linked to this class itself.
  linkFoldersToClass({ id });
  linkEnquiriesToClass({ id });
  // The institute's file may offer activities to the class by its old name, which the class has to remember for that.
  keepNameInFile(caller.organisation, schoolClass);
  changeClassName(schoolClass, name);
  // The institute's file names classes and subjects. What it says about the new name takes effect now.
  reapplyFile(caller.organisation);
  announceClassChange(caller, id);
  return {};
}
/**
 * Deletes a class or section, unless it is in use. The database then deletes its chat groups too. `classId` is the class
 * itself, or the class of the section.
 */
function remove(caller: Caller, table: 'class' | 'section', id: number, classId: number) {
  const reply = removeUnused(table, id);
  if (!isRefusal(reply)) announceClassChange(caller, classId);
  return reply;
}
function createSubject(caller: Caller, schoolClass: Class, name: string) {
  if (isNameTaken('subject', name, { class: schoolClass.id })) return duplicate;
  const id = addSubject(caller, schoolClass, name);
  reapplyFile(caller.organisation);
  return { id };
}
const subjectHandlers = {
  renameSubject({ organisation }: Caller, { name, subject }: { name: string; subject: ClassPart }) {
    if (isNameTaken('subject', name, { class: subject.class }, subject.id)) return duplicate;
    rename('subject', subject.id, name);
    reapplyFile(organisation);
    return {};
  },
  deleteSubject: (_: Caller, { subject }: { subject: ClassPart }) => removeUnused('subject', subject.id),
};

serve(classService, {
  classes: (caller, { list, session }) => ({ classes: listClasses(caller, session, list === 'withEnquiries') }),

  overview: (caller, { schoolClass }) => ({
    groups: groupsOfClass(caller, schoolClass).map(({ id, name }) => ({
      key: signedKey('chat group', id),
      name,
      teachers: teachersOf(id).join(', '),
    })),
    sections: sectionsIn(caller, schoolClass),
    subjects: subjectsOf(schoolClass),
  }),
  addClass(caller, { name, level, session }) {
    const { head, organisation } = caller;
    if (!session) return noSession;
    if (isNameTaken('class', name, { branch: head, academic_session: session.id })) return duplicate;
    const id = addClass(caller, session, { name, level });
    if (!id) return invalid;
    reapplyFile(organisation);
    announceClassChange(caller, id);
    return { id };
  },
  renameClass: (caller, { name, schoolClass }) => renameClass(caller, schoolClass, name),
  deleteClass: (caller, { schoolClass: { id } }) => remove(caller, 'class', id, id),

  addSection(caller, { name, schoolClass }) {
    if (isNameTaken('section', name, { branch: caller.branch, class: schoolClass.id })) return duplicate;
    const id = addSection(caller, schoolClass.id, name);
    announceClassChange(caller, schoolClass.id);
    return { id };
  },
  renameSection(caller, { name, section }) {
    if (isNameTaken('section', name, { branch: caller.branch, class: section.class }, section.id)) return duplicate;
    rename('section', section.id, name);
    announceClassChange(caller, section.class);
    return {};
  },
  deleteSection: (caller, { section }) => remove(caller, 'section', section.id, section.class),

  subjects: (_, { schoolClass }) => ({ subjects: subjectsOf(schoolClass) }),
  addSubject: (caller, { name, schoolClass }) => createSubject(caller, schoolClass, name),
  ...subjectHandlers,
});

serve(coachingCourseService, {
  courses: caller => ({ headBranch: String(caller.head), classes: coursesOf(caller) }),
  addCourse(caller, { name }) {
    const { head, organisation } = caller;
    if (isNameTaken('class', name, { branch: head, academic_session: null })) return duplicate;
    const id = addCourse(caller, name);
    reapplyFile(organisation);
    announceClassChange(caller, id);
    return { id };
  },
  renameCourse: (caller, { name, course }) => renameClass(caller, course, name),
  deleteCourse: (caller, { course: { id } }) => remove(caller, 'class', id, id),
  subjects: (_, { course }) => ({ subjects: subjectsOf(course) }),
  addSubject: (caller, { name, course }) => createSubject(caller, course, name),
  ...subjectHandlers,
});

serve(sectionService, {
  sections: (caller, { schoolClass }) => ({ sections: sectionsIn(caller, schoolClass) }),
});
