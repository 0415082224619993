/**
 * A branch copies learning subjects from its head branch, and says which of them teaches which subject of a class's
 * timetable.
 *
 * - `headSubjects` and `takeSubjects` are about learning subjects, `unlinkedSubjects` about those of a timetable.
 * - The "contents" of a learning subject are its chapters, topics and material.
 * - "Take" copies what the branch has chosen: `takeSubjects` copies learning subjects with their classes and authors, and
 *   `takeContents` their contents too. "Sync" updates the copies or their authors.
 */
import { importService } from '../../contract/services/imports.ts';
import { writtenSubjects } from '../domain/courses.ts';
import {
  headClasses,
  headContents,
  headSubjects,
  linkSubjects,
  syncAuthors,
  syncContents,
  takeContents,
  takeSubjects,
  unlinkedClasses,
  unlinkedSubjects,
} from '../domain/imports.ts';
import { invalid } from '../domain/refusals.ts';
import { serve } from '../remoting.ts';

/** Calls send the `key` of a record. For a class and its subjects the key is the plain id. */
const withKey = ({ id, name }: { id: number; name: string }) => ({ id, name, key: id });

serve(importService, {
  headClasses: caller => ({ classes: headClasses(caller).map(withKey) }),
  headSubjects: (caller, { schoolClass }) => ({ subjects: headSubjects(caller, schoolClass.id) }),
  takeSubjects(caller, { subjects, schoolClass }) {
    if (!subjects.length) return invalid;
    takeSubjects(caller, subjects, schoolClass);
    return {};
  },
  syncAuthors(caller) {
    syncAuthors(caller);
    return {};
  },

  unlinkedClasses: caller => ({ classes: unlinkedClasses(caller).map(withKey) }),
  unlinkedSubjects: (caller, { schoolClass }) => ({
    subjects: unlinkedSubjects(caller, schoolClass.id).map(withKey),
    learningSubjects: writtenSubjects(caller).map(({ name, key }) => ({ name, key })),
  }),
  /** Links each of the `subjects` to the learning subject at the same position of the other list. */
  linkSubjects(_, { subjects, learningSubjects, schoolClass }) {
    const areOfClass = subjects.every(subject => subject.class === schoolClass.id);
    if (!subjects.length || subjects.length !== learningSubjects.length || !areOfClass) return invalid;
    linkSubjects(subjects, learningSubjects, schoolClass.id);
    return {};
  },

  // All branches share the classes of the head branch, so this branch's class has the same id.
  headContentClasses: caller => ({ classes: headClasses(caller).map(row => ({ ...withKey(row), ownClass: row.id })) }),
  /** The same subjects as `headSubjects`, but "taken" says whether the branch has copied their contents. */
  headContents: (caller, { schoolClass }) => ({ subjects: headContents(caller, schoolClass.id) }),
  takeContents(caller, { subjects, ownClass }) {
    if (!subjects.length) return invalid;
    takeContents(caller, subjects, ownClass);
    return {};
  },
  syncContents(caller) {
    syncContents(caller);
    return {};
  },
});
