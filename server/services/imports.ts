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
import { flag, invalid, serve } from '../remoting.ts';

const named = ({ id, name }: { id: number; name: string }) => ({ id: String(id), name, key: String(id) });

serve(importService, {
  getCls: caller => ({ schRes: headClasses(caller).map(named) }),
  getClsSub: (caller, { class: studied }) => ({
    schRes: headSubjects(caller, studied.id, 'subject').map(row => ({
      ...row,
      id: String(row.id),
      taken: flag(row.taken),
    })),
  }),
  imprtSubAthr(caller, { subjects }) {
    if (!subjects.length) return invalid;
    takeSubjects(caller, subjects);
    return {};
  },
  syncAuthors(caller) {
    syncAuthors(caller);
    return {};
  },

  getPndLinkClass: caller => ({ schRes: pendingClasses(caller).map(named) }),
  getLinkSub: (caller, { class: studied }) => ({
    schRes: pendingSubjects(caller, studied.id).map(named),
    subLst: writtenSubjects(caller).map(({ name, xs }) => ({ name, key: xs })),
  }),
  updLink(_, { subjects, targets, class: studied }) {
    const belong = subjects.every(subject => subject.class === studied.id);
    if (!subjects.length || subjects.length !== targets.length || !belong) return invalid;
    tieSubjects(subjects, targets, studied.id);
    return {};
  },

  getIprtCls: caller => ({ schRes: headClasses(caller).map(row => ({ ...named(row), own: String(row.id) })) }),
  getIprtSub: (caller, { class: studied }) => ({
    schRes: headSubjects(caller, studied.id, 'content').map(row => ({
      ...row,
      id: String(row.id),
      taken: flag(row.taken),
    })),
  }),
  imprtDta(caller, { subjects }) {
    if (!subjects.length) return invalid;
    importContent(caller, subjects);
    return {};
  },
  syncDta(caller) {
    syncContent(caller);
    return {};
  },
});
