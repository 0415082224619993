/** Which classes study a subject, and who of the staff writes it. */
import type { Candidate } from '../../../../contract/services/courses.ts';
import { ask } from '../../../kit/ask.ts';
import { createLinker, type Linked } from '../../../kit/linker.ts';
import { unwritten } from '../../../remote/client.ts';
import { courses } from './server.ts';
import { loadSubjects, type Subject } from './subjects.ts';

let subject = '';
const rows = (list: readonly Candidate[]) =>
  list.map(({ name, id, key, link }): Linked => ({ name, id: String(id), key, link }));

const classes = createLinker({
  linked: 'Added Course',
  others: 'All Courses',
  searches: true,
  add: ({ key }) => courses.linkClass({ class: key, subject }, unwritten),
  remove: ({ link }) => courses.unlinkClass({ link }),
  changed: loadSubjects,
});
const authors = createLinker({
  linked: 'Added Author',
  others: 'Employee List',
  add: ({ key }) => courses.linkAuthor({ subject, author: key }, unwritten),
  remove: ({ link }) => courses.unlinkAuthor({ link }),
  changed: loadSubjects,
});

export async function showClasses({ key, name }: Subject) {
  const reply = await ask(courses.classesOfSubject({ subject: key }), { cover: true });
  if (!reply) return;
  subject = key;
  classes.open(name, rows(reply.classes));
}
export async function showAuthors({ key, name }: Subject) {
  const reply = await ask(courses.authorsOfSubject({ subject: key }), { cover: true });
  if (!reply) return;
  subject = key;
  authors.open(name, rows(reply.authors));
}
