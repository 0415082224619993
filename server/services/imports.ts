/** The service behind the import of courses. */
import { importService } from '../../contract/services/imports.ts';
import { writtenSubjects } from '../domain/courses.ts';
import {
  headClasses,
  headSubjects,
  importContent,
  pendingClasses,
  pendingSubjects,
  syncAuthors,
  syncContent,
  takeSubjects,
  tieSubjects,
} from '../domain/imports.ts';
import { invalid } from '../domain/refusals.ts';
import { serve } from '../remoting.ts';

const named = ({ id, name }: { id: number; name: string }) => ({ id, name, key: id });

serve(importService, {
  headClasses: caller => ({ classes: headClasses(caller).map(named) }),
  headSubjects: (caller, { class: studied }) => ({
    subjects: headSubjects(caller, studied.id, 'subject'),
  }),
  takeSubjects(caller, { subjects }) {
    if (!subjects.length) return invalid;
    takeSubjects(caller, subjects);
    return {};
  },
  syncAuthors(caller) {
    syncAuthors(caller);
    return {};
  },

  unlinkedClasses: caller => ({ classes: pendingClasses(caller).map(named) }),
  unlinkedSubjects: (caller, { class: studied }) => ({
    subjects: pendingSubjects(caller, studied.id).map(named),
    courses: writtenSubjects(caller).map(({ name, key }) => ({ name, key })),
  }),
  linkSubjects(_, { subjects, targets, class: studied }) {
    const belong = subjects.every(subject => subject.class === studied.id);
    if (!subjects.length || subjects.length !== targets.length || !belong) return invalid;
    tieSubjects(subjects, targets, studied.id);
    return {};
  },

  headContentClasses: caller => ({ classes: headClasses(caller).map(row => ({ ...named(row), own: String(row.id) })) }),
  headContents: (caller, { class: studied }) => ({
    subjects: headSubjects(caller, studied.id, 'content'),
  }),
  takeContents(caller, { subjects }) {
    if (!subjects.length) return invalid;
    importContent(caller, subjects);
    return {};
  },
  syncContents(caller) {
    syncContent(caller);
    return {};
  },
});
