/** The student whose profile is open. */
import { type KnownStudent, profileService } from '../../../../contract/services/people.ts';
import { serviceOf } from '../../../frame/server.ts';
import { ask } from '../../../kit/ask.ts';
import { store } from '../../../kit/draw.ts';
import { institute } from '../institute.ts';

const server = serviceOf(profileService);

/** As lists and searches know the student. */
export interface Student {
  name: string;
  /** The opaque id. */
  key: string;
  place: string | null;
  classId: string | null;
  /** The class, as people read it. */
  where?: string;
}
export type Known = KnownStudent;
export const opened = store({ student: undefined as Student | undefined, known: undefined as Known | undefined });

export async function loadStudent(student: Student) {
  const { key, place } = student;
  const call = server.student({ key, place, role: 'S', session: institute.session?.id });
  const known = await ask(call, { cover: true });
  if (known) Object.assign(opened, { student, known });
  return !!known;
}
