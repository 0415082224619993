/** The data with which lists and searches open a student's profile, and the call that loads the profile. */
import { roles } from '../../../../contract/records.ts';
import { type FoundPerson, profileService } from '../../../../contract/services/people.ts';
import { serviceOf } from '../../../frame/server.ts';
import { ask } from '../../../kit/ask.ts';
import { institute } from '../institute.ts';

const server = serviceOf(profileService);

export interface Student {
  name: string;
  key: string;
  /** The id of the student's section or batch. */
  place: string | null;
  classId: string | null;
  /** The class and section as people read them, such as "7 - B". */
  placeLabel?: string;
}
/** The `placeLabel` of a student whom the search has found, or of a sibling. */
export const placeLabelOf = ({ className, placeName }: Pick<FoundPerson, 'className' | 'placeName'>) =>
  [className, placeName].filter(Boolean).join(' - ');

export async function readStudent(student: Student) {
  const { key, place } = student;
  const call = server.student({ student: key, place, role: roles.student, session: institute.session?.id });
  const reply = await ask(call, { coversPage: true });
  if (!reply) return undefined;
  const siblings = reply.siblings.map(sibling => ({ ...sibling, placeLabel: placeLabelOf(sibling) }));
  return { ...reply, siblings, student };
}
/** Everything that the profile shows. `students` has a single row, with the details of this student. */
export type StudentProfile = NonNullable<Awaited<ReturnType<typeof readStudent>>>;
