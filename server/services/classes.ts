/** Classes, sections and subjects: three lists of names. Those of a coaching institute's courses are the same. */
import type { Handlers, Row } from '../../contract/service.ts';
import { courseService } from '../../contract/services/batches.ts';
import { classService, masterClasses, sectionService } from '../../contract/services/classes.ts';
import type { Caller } from '../domain/accounts.ts';
import { coursesOf } from '../domain/batches.ts';
import { subjectsOf } from '../domain/classes.ts';
import { followFile } from '../domain/institutes.ts';
import { classChanged } from '../domain/moves.ts';
import { duplicate, isTaken, removeUnused } from '../domain/names.ts';
import { addSection } from '../domain/places.ts';
import type { Kinds } from '../domain/records.ts';
import { invalid, noSession, serve } from '../remoting.ts';
import { store } from '../store/store.ts';

/** The groups of what is deleted go with it. */
function remove(caller: Caller, table: 'class' | 'section', id: number, of: number) {
  const refusal = removeUnused(table, id);
  if (!('errorCode' in refusal)) classChanged(caller, of);
  return refusal;
}

const classes: Handlers<typeof classService, Caller, Kinds> = {
  classes: ({ branch, head }, { list, session }) => ({
    classes: store.all<Row<'id name session? enquiries?'>>(
      `select id, name, academic_session session, case when ? then (
         select count(*) from enquiry e join class k on k.id = e.class
           where k.name = c.name and k.branch = c.branch and e.branch = ? and e.open = 1) end enquiries
       from class c where branch = ? and academic_session is ? order by position, id`,
      ...[Number(list === '3'), branch, head, session?.id ?? null],
    ),
  }),

  addClass(caller, { name, level, session }) {
    const { head, organisation } = caller;
    const position = masterClasses.findIndex(([value]) => value === level);
    if (position < 0) return invalid;
    if (!session) return noSession;
    if (isTaken('class', name, { branch: head, academic_session: session.id })) return duplicate;
    const id = store.insert(
      'insert into class(branch, academic_session, name, level, position) values (?, ?, ?, ?, ?)',
      ...[head, session.id, name, level, position],
    );
    followFile(organisation);
    classChanged(caller, id);
    return { id };
  },
  renameClass(caller, { name, id: { id, academic_session } }) {
    if (isTaken('class', name, { branch: caller.head, academic_session }, id)) return duplicate;
    store.run('update class set name = ? where id = ?', name, id);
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
    store.run('update section set name = ? where id = ?', name, section.id);
    classChanged(caller, section.class);
    return {};
  },
  deleteSection: (caller, { id: section }) => remove(caller, 'section', section.id, section.class),

  subjects: (_, { id: of }) => ({ subjects: subjectsOf(of) }),
  addSubject({ head, organisation }, { name, id: { id } }) {
    if (isTaken('subject', name, { class: id })) return duplicate;
    const ownId = store.insert('insert into subject(branch, class, name) values (?, ?, ?)', head, id, name);
    followFile(organisation);
    return { id: ownId };
  },
  renameSubject(_, { name, id: subject }) {
    if (isTaken('subject', name, { class: subject.class }, subject.id)) return duplicate;
    store.run('update subject set name = ? where id = ?', name, subject.id);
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
    const id = store.insert(
      `insert into class(branch, name, position)
       select ?, ?, coalesce(max(position), 0) + 1 from class where branch = ?`,
      ...[head, name, head],
    );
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
  sections: ({ branch }, { id: { id } }) => ({
    sections: store.all<Row<'id name'>>(
      'select id, name from section where class = ? and branch = ? order by name, id',
      id,
      branch,
    ),
  }),
});
