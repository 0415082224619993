/** A class with what belongs to it: its sections and subjects, and who teaches it. */
import { html } from 'lit-html';
import { classService } from '../../../../contract/services/classes.ts';
import { serviceOf } from '../../../frame/server.ts';
import { account, isAdmin } from '../../../frame/session.ts';
import { ask } from '../../../kit/ask.ts';
import { store } from '../../../kit/draw.ts';
import { recordRow } from '../../../kit/records.ts';
import { go } from '../../../kit/screens.ts';
import type { Named } from './classes.ts';

const server = serviceOf(classService);
const read = (id: string) => ask(server.overview({ schoolClass: id }), { cover: true });
type Overview = NonNullable<Awaited<ReturnType<typeof read>>>;

async function teachersOf({ key, name }: Overview['groups'][number]) {
  const { chooseTeachers } = await import('../../../kit/teachers.ts');
  await chooseTeachers({ key, name, branch: account.branch, type: account.type });
}
/** What taps on "Sections" and "Subjects" do. `classes.ts` hands it over, for it loads this file only when needed. */
type Openers = Record<'openSections' | 'openSubjects', (schoolClass: Named) => unknown>;

function view(schoolClass: Named, { groups, sections, subjects }: Overview, { openSections, openSubjects }: Openers) {
  const namesOr = (none: string, named: readonly Named[]) => named.map(({ name }) => name).join(', ') || none;
  return html`<ul class="list" aria-label="Set up">
      ${recordRow({
        title: 'Sections',
        note: namesOr('None: the class is taught as one', sections),
        open: () => openSections(schoolClass),
      })}
      ${recordRow({
        title: 'Subjects',
        note: namesOr('None yet: homework and marks need them', subjects),
        open: () => openSubjects(schoolClass),
      })}</ul>
    <h2 class="section">Teachers</h2>
    <ul class="list" aria-label="Teachers">${groups.map(group =>
      recordRow({
        title: group.name,
        note: group.teachers || 'Nobody yet: attendance, homework and marks need somebody',
        ...(isAdmin && { open: () => teachersOf(group) }),
      }),
    )}</ul>`;
}

export async function openClass(schoolClass: Named, openers: Openers) {
  const overview = await read(schoolClass.id);
  if (!overview) return;
  const state = store({ overview });
  async function refresh() {
    const newer = await read(schoolClass.id);
    if (newer) state.overview = newer;
  }
  go({ title: schoolClass.name, refresh, view: () => view(schoolClass, state.overview, openers) });
}
