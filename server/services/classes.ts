/** Classes, sections and subjects: three lists of names. Those of a coaching institute's courses are the same. */
import type { Handlers } from '../../contract/service.ts';
import { courseService } from '../../contract/services/batches.ts';
import { classService, masterClasses, sectionService } from '../../contract/services/classes.ts';
import type { Caller } from '../domain/accounts.ts';
import { coursesOf } from '../domain/batches.ts';
import { groupsOfClass, teachersOf } from '../domain/chat-members.ts';
import { addClass, addCourse, addSubject, classesIn, sectionsIn, subjectsOf } from '../domain/classes.ts';
import { keepFolders } from '../domain/drive.ts';
import { followFile } from '../domain/institutes.ts';
import { classChanged } from '../domain/moves.ts';
import { duplicate, isTaken, removeUnused, rename } from '../domain/names.ts';
import { addSection } from '../domain/places.ts';
import type { Kinds } from '../domain/records.ts';
import { invalid, noSession } from '../domain/refusals.ts';
import { opaque } from '../domain/secrets.ts';
import { serve } from '../remoting.ts';

/** The groups of what is deleted go with it. */
function remove(caller: Caller, table: 'class' | 'section', id: number, of: number) {
  const refusal = removeUnused(table, id);
  if (!('errorCode' in refusal)) classChanged(caller, of);
  return refusal;
}

const classes: Handlers<typeof classService, Caller, Kinds> = {
  classes: (caller, { list, session }) => ({ classes: classesIn(caller, session, list === 'withEnquiries') }),

  overview: (caller, { id: of }) => ({
    groups: groupsOfClass(caller, of).map(({ id, name }) => ({
      key: opaque('chat group', id),
      name,
      teachers: teachersOf(id).join(', '),
    })),
    sections: sectionsIn(caller, of),
    subjects: subjectsOf(of),
  }),
  addClass(caller, { name, level, session }) {
    const { head, organisation } = caller;
    const position = masterClasses.findIndex(([value]) => value === level);
    if (position < 0) return invalid;
    if (!session) return noSession;
    if (isTaken('class', name, { branch: head, academic_session: session.id })) return duplicate;
    const id = addClass(caller, session, { name, level, position });
    followFile(organisation);
    classChanged(caller, id);
    return { id };
  },
  renameClass(caller, { name, id: { id, academic_session } }) {
    if (isTaken('class', name, { branch: caller.head, academic_session }, id)) return duplicate;
    keepFolders({ id });
    rename('class', id, name);
    followFile(caller.organisation);
    classChanged(caller, id);
    return {};
  },
  deleteClass: (caller, { id: { id } }) => remove(caller, 'class', id, id),

  addSection(caller, { name, id: of }) {
    if (isTaken('section', name, { branch: caller.branch, class: of.id })) return duplicate;
    const id = addSection(caller, of, name);
    classChanged(caller, of.id);
    return { id };
  },
  renameSection(caller, { name, id: section }) {
    if (isTaken('section', name, { branch: caller.branch, class: section.class }, section.id)) return duplicate;
    rename('section', section.id, name);
    classChanged(caller, section.class);
    return {};
  },
  deleteSection: (caller, { id: section }) => remove(caller, 'section', section.id, section.class),

  subjects: (_, { id: of }) => ({ subjects: subjectsOf(of) }),
  addSubject(caller, { name, id: of }) {
    if (isTaken('subject', name, { class: of.id })) return duplicate;
    const id = addSubject(caller, of, name);
    followFile(caller.organisation);
    return { id };
  },
  renameSubject({ organisation }, { name, id: subject }) {
    if (isTaken('subject', name, { class: subject.class }, subject.id)) return duplicate;
    rename('subject', subject.id, name);
    followFile(organisation);
    return {};
  },
  deleteSubject: (_, { id: { id } }) => removeUnused('subject', id),
};
serve(classService, classes);

serve(courseService, {
  courses: caller => ({ key: String(caller.head), classes: coursesOf(caller) }),
  addCourse(caller, { name }) {
    const { head, organisation } = caller;
    if (isTaken('class', name, { branch: head, academic_session: null })) return duplicate;
    const id = addCourse(caller, name);
    followFile(organisation);
    classChanged(caller, id);
    return { id };
  },
  renameCourse: classes.renameClass,
  deleteCourse: classes.deleteClass,
  subjects: (_, { id: of }) => ({ subjects: subjectsOf(of) }),
  addSubject: classes.addSubject,
  renameSubject: classes.renameSubject,
  deleteSubject: classes.deleteSubject,
});

serve(sectionService, {
  sections: (caller, { id: of }) => ({ sections: sectionsIn(caller, of) }),
});
