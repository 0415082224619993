/** Sections with their students, or a coaching institute's batches: the way to whatever is done for one of them. */
import { html, nothing } from 'lit-html';
import { type BatchPlace, enrolmentService } from '../../../../contract/services/enrolments.ts';
import { placeService, type SchoolPlace } from '../../../../contract/services/people.ts';
import { serviceOf } from '../../../frame/server.ts';
import { isSchool } from '../../../frame/session.ts';
import { ask, quietly } from '../../../kit/ask.ts';
import { store } from '../../../kit/draw.ts';
import { icon } from '../../../kit/icons.ts';
import { listOf } from '../../../kit/list.ts';
import type { EmptyNote } from '../../../kit/no-rows.ts';
import { studentCount } from '../../../kit/people.ts';
import { figure } from '../../../kit/record-table.ts';
import { rowOpener } from '../../../kit/reopen.ts';
import { go, type Screen } from '../../../kit/screens.ts';
import type { CallOptions } from '../../../remote/remote.ts';
import { noClasses } from '../classes/choosing.ts';
import { may } from '../institute.ts';

const school = serviceOf(placeService);
const coaching = serviceOf(enrolmentService);

/** A batch also knows what joining it costs. */
export type Place = Omit<SchoolPlace, 'promoted' | 'waiting' | 'earlier'> & Partial<SchoolPlace & BatchPlace>;
type List = 'used' | 'all';
const read = (list: List, options?: CallOptions): Promise<{ places: Place[] }> =>
  isSchool ? school.places({ list }, options) : coaching.places({ list }, options);

export const placeName = ({ className, name }: Place) => (name ? `${className} - ${name}` : className);

/** The places of the academic session on view, and the one that was opened last. */
export const places = store({ all: [] as Place[], current: '' });
/** Reads the numbers of students anew: somebody may have come, gone or moved. */
async function refreshPlaces(list: List) {
  const reply = await quietly(read, list);
  if (reply) places.all = reply.places;
}

const placeRow = (place: Place, open: (place: Place) => unknown) => html`
  <li class="record" aria-current=${place.id === places.current ? 'true' : nothing}><button class="row" @click=${() => open(place)}>
    <span class="text"><b>${placeName(place)}</b><small>${studentCount(place.students)}</small></span>${icon('next')}</button></li>`;

const columns = {
  [isSchool ? 'Class' : 'Batch']: placeName,
  Students: ({ students }: Place) => figure(students),
};

const noBatches = (): EmptyNote => ({
  text: 'No batches yet',
  hint: 'Students are listed by batch.',
  ...(may('addBatch') && {
    action: { label: 'Add Batch', run: async () => (await import('../batches/batches.ts')).chooseCourse() },
  }),
});

/** Classes with the students of all their sections. */
function classesOf(all: readonly Place[]) {
  const classes = new Map<string, Place>();
  for (const place of all) {
    const others = classes.get(place.classId)?.students ?? 0;
    classes.set(place.classId, { ...place, id: place.classId, name: '', students: others + place.students });
  }
  return [...classes.values()];
}

interface Choice {
  /** Whole classes in place of their sections. */
  whole?: boolean;
  /** Also those of last year, where some still wait to be promoted. */
  withEarlier?: boolean;
  /** Fees are received in all batches, also where nobody was so far. */
  list?: List;
  title?: string;
  /** "for the new student" */
  purpose?: string;
}
/** Lets the person choose a place. */
export async function choosePlace(
  open: (place: Place, choice: Screen) => unknown,
  { whole = false, withEarlier = false, list = 'used', title = isSchool ? 'Classes' : 'Courses', purpose }: Choice = {},
) {
  const reply = await ask(read(list), { cover: true });
  if (!reply) return;
  Object.assign(places, { all: reply.places, current: '' });
  const choose = (place: Place) => {
    places.current = place.id;
    return open(place, screen);
  };
  const screen: Screen = {
    title,
    look: 'choosing',
    purpose: purpose && `Choose a ${isSchool ? 'class' : 'batch'} ${purpose}`,
    refresh: () => refreshPlaces(list),
    view() {
      const offered = places.all.filter(({ earlier }) => withEarlier || !earlier);
      return listOf(whole ? classesOf(offered) : offered, place => placeRow(place, choose), {
        label: isSchool ? 'Classes' : 'Batches',
        icon: 'people',
        table: WEB && { columns, open: choose },
        none: isSchool ? noClasses() : noBatches(),
      });
    },
    ...(WEB && { reopen: rowOpener(() => places.all, choose) }),
  };
  go(screen);
}
