/** The screen of one class, with its sections, subjects and teachers. */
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
const loadOverview = (id: string) => ask(server.overview({ schoolClass: id }), { coversPage: true });
/** `groups` are the chat groups of the class or of its sections. The staff in a group are its teachers. */
type Overview = NonNullable<Awaited<ReturnType<typeof loadOverview>>>;

async function chooseTeachersOf({ key, name }: Overview['groups'][number]) {
  const { chooseTeachers } = await import('../../../kit/teachers.ts');
  await chooseTeachers({ key, name, branch: account.branch, type: account.type });
}
/**
 * The functions that open the sections and the subjects. They are in `classes.ts`, which passes them on: this file can't
 * import them, because `classes.ts` itself imports this file.
 */
type Openers = Record<'openSections' | 'openSubjects', (schoolClass: Named) => unknown>;

function view(schoolClass: Named, { groups, sections, subjects }: Overview, { openSections, openSubjects }: Openers) {
  const namesText = (rows: readonly Named[], emptyText: string) => rows.map(({ name }) => name).join(', ') || emptyText;
  return html`<ul class="list" aria-label="Set up">
      ${recordRow({
        title: 'Sections',
        note: namesText(sections, 'None: the class is taught as one'),
        open: () => openSections(schoolClass),
      })}
      ${recordRow({
        title: 'Subjects',
        note: namesText(subjects, 'None yet: homework and marks need them'),
        open: () => openSubjects(schoolClass),
      })}</ul>
    <h2 class="section">Teachers</h2>
    <ul class="list" aria-label="Teachers">${groups.map(group =>
      recordRow({
        title: group.name,
        note: group.teachers || 'Nobody yet: attendance, homework and marks need somebody',
        ...(isAdmin && { open: () => chooseTeachersOf(group) }),
      }),
    )}</ul>`;
}

export async function openClass(schoolClass: Named, openers: Openers) {
  const overview = await loadOverview(schoolClass.id);
  if (!overview) return;
  const state = store({ overview });
  async function refresh() {
    const reloaded = await loadOverview(schoolClass.id);
    if (reloaded) state.overview = reloaded;
  }
  go({ title: schoolClass.name, refresh, view: () => view(schoolClass, state.overview, openers) });
}
