/** The two screens that link a subject to the classes that study it, and to the staff who write its content. */
import type { Candidate } from '../../../../contract/services/courses.ts';
import { ask } from '../../../kit/ask.ts';
import { createLinker, type LinkerRow } from '../../../kit/linker.ts';
import { unwritten } from '../../../remote/client.ts';
import { courses } from './server.ts';
import { loadSubjects, type Subject } from './subjects.ts';

const toRow = ({ name, id, key, linkKey }: Candidate): LinkerRow => ({ name, id: String(id), key, linkKey });

export async function showClasses({ key: subject, name }: Subject) {
  const reply = await ask(courses.classesOfSubject({ subject }), { coversPage: true });
  if (!reply) return;
  createLinker({
    // Here the app calls classes "courses", in schools too.
    linkedHeading: 'Added Course',
    othersHeading: 'All Courses',
    hasSearchBox: true,
    add: ({ key }) => courses.linkClass({ schoolClass: key, subject }, unwritten),
    remove: ({ linkKey }) => courses.unlinkClass({ subjectClass: linkKey }),
    onChange: loadSubjects,
  }).open(name, reply.classes.map(toRow));
}
export async function showAuthors({ key: subject, name }: Subject) {
  const reply = await ask(courses.authorsOfSubject({ subject }), { coversPage: true });
  if (!reply) return;
  createLinker({
    linkedHeading: 'Added Author',
    othersHeading: 'Employee List',
    add: ({ key }) => courses.linkAuthor({ subject, author: key }, unwritten),
    remove: ({ linkKey }) => courses.unlinkAuthor({ subjectAuthor: linkKey }),
    onChange: loadSubjects,
  }).open(name, reply.authors.map(toRow));
}
