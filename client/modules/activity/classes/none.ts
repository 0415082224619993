/** Said where classes are chosen and there are none yet, with the way to the first one for whoever may add it. */
import { isSchool } from '../../../frame/session.ts';
import type { Nothing } from '../../../kit/no-rows.ts';
import { institute, may } from '../institute.ts';

function next() {
  if (!isSchool)
    return may('mnMnu_20') && { label: 'Add courses', run: async () => (await import('./classes.ts')).showClasses() };
  if (!institute.sessions.length && may('mnMnu_29'))
    return { label: 'Add a session', run: async () => (await import('../sessions/sessions.ts')).showSessions() };
  return may('mnMnu_20_1') && { label: 'Set up', run: async () => (await import('./classes.ts')).chooseSetUp() };
}
export function noClasses(): Nothing {
  const action = next();
  return {
    ...(isSchool
      ? { text: 'No classes yet', hint: 'First comes a session, then its classes and their sections.' }
      : { text: 'No courses yet', hint: 'First comes a course, then its batches.' }),
    ...(action && { action }),
  };
}
export const noBatches = (): Nothing => ({
  text: 'No batches yet',
  hint: 'Students are listed by batch.',
  ...(may('mnMnu_12') && {
    action: { label: 'Add Batch', run: async () => (await import('../batches/batches.ts')).chooseCourse() },
  }),
});
