/** The enquiries of the demo, about several classes and with all levels of interest. */
import { letterOf } from '../../contract/kinds.ts';
import { type Level, levelKind, levels, type Source, sourceKind, sources } from '../../contract/services/enquiries.ts';
import { now } from '../domain/clock.ts';
import { store } from '../store/store.ts';
import { dayFrom } from './people.ts';

const allLevels = Object.keys(levels) as Level[];
const allSources = Object.keys(sources) as Source[];

/** Adds an enquiry for each name. The office should have called the first person yesterday. */
export function addEnquiries(branch: number, people: string[]) {
  // The classes of a school's running session, or the courses of a coaching institute.
  const classes = store.all<{ id: number }>(
    `select c.id from class c join running_session r on r.branch = ? and c.academic_session = r.id
     union select id from class where branch = ? and academic_session is null`,
    branch,
    branch,
  );
  for (const [index, name] of people.entries()) {
    const enquiry = store.add('enquiry', {
      branch,
      class: classes[index % classes.length]?.id,
      name,
      phone: `55501001${String(index).padStart(2, '0')}`,
      level: letterOf(levelKind, allLevels[index % allLevels.length]!),
      source: letterOf(sourceKind, allSources[index % allSources.length]!),
      reminder: dayFrom(index - 1),
    });
    store.addWithoutId('enquiry_remark', { enquiry, text: 'Asked for the fees', time: now() });
  }
}
