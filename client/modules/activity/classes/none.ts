/** Said where classes are chosen and there are none yet, with the way to the first one for whoever may add it. */
import type { Nothing } from '../../../kit/no-rows.ts';
import { institute, may } from '../institute.ts';

function next() {
  if (!institute.sessions.length && may('mnMnu_29'))
    return { label: 'Add a session', run: async () => (await import('../sessions/sessions.ts')).showSessions() };
  return may('mnMnu_20_1') && { label: 'Set up', run: async () => (await import('./classes.ts')).chooseSetUp() };
}
export function noClasses(): Nothing {
  const action = next();
  return {
    text: 'No classes yet',
    hint: 'First comes a session, then its classes and their sections.',
    ...(action && { action }),
  };
}
