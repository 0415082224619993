/** The screen on which people choose a place: a section, a class without sections, or a coaching institute's batch. */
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
import type { Call } from '../../../remote/client.ts';
import type { CallOptions } from '../../../remote/remote.ts';
import { noClasses } from '../classes/choosing.ts';
import { may } from '../institute.ts';

const school = serviceOf(placeService);
const coaching = serviceOf(enrolmentService);

/**
 * A place of a school, or a batch. Only the places of a school have `promoted`, `waiting` and `earlier`, and only
 * batches have `ended` and the fees that a student pays for joining.
 */
export type Place = Pick<SchoolPlace, 'id' | 'name' | 'students' | 'classId' | 'className'> &
  Partial<SchoolPlace & BatchPlace>;
/**
 * In a coaching institute, the list "used" leaves out batches that are over and never had students. A school has the
 * same places in both lists, but in "used" it counts only students who were not promoted yet.
 */
type PlaceList = 'used' | 'all';
function readPlaces(list: PlaceList, options?: CallOptions): Call<{ places: Place[] }> {
  if (!isSchool) return coaching.places({ list }, options);
  return school.places({ counts: list === 'all' ? 'everybody' : 'waiting' }, options);
}

export const placeName = ({ className, name }: Place) => (name ? `${className} - ${name}` : className);

/** Last season's batches often have the same names as today's. */
const listedName = (place: Place) => (place.ended ? `${placeName(place)} (ended)` : placeName(place));

/** The places that the screen lists. `current` is the id of the place that was opened last. */
export const places = store({ all: [] as Place[], current: '' });
/** Loads the places again, since students may have come, left or moved. */
async function refreshPlaces(list: PlaceList) {
  const reply = await quietly(readPlaces, list);
  if (reply) places.all = reply.places;
}

const placeRow = (place: Place, open: (place: Place) => unknown) => html`
  <li class="record" aria-current=${place.id === places.current ? 'true' : nothing}>
    <button class="row" @click=${() => open(place)}>
    <span class="text"><b>${listedName(place)}</b><small>${studentCount(place.students)}</small></span>
    ${icon('next')}</button></li>`;

const columns = {
  [isSchool ? 'Class' : 'Batch']: listedName,
  Students: ({ students }: Place) => figure(students),
};

const noBatches = (): EmptyNote => ({
  text: 'No batches yet',
  hint: 'Students are listed by batch.',
  ...(may('addBatch') && {
    action: { label: 'Add Batch', run: async () => (await import('../batches/batches.ts')).chooseCourseForNewBatch() },
  }),
});

/** Merges the sections of each class into one entry that counts all its students. */
function classesOf(sections: readonly Place[]) {
  const classes = new Map<string, Place>();
  for (const section of sections) {
    const { classId } = section;
    const students = (classes.get(classId)?.students ?? 0) + section.students;
    classes.set(classId, { ...section, id: classId, name: '', students });
  }
  return [...classes.values()];
}

interface Choice {
  /** Offers whole classes instead of their sections. */
  wholeClasses?: boolean;
  /** Also offers last year's classes in which students still wait to be promoted. */
  withLastYear?: boolean;
  list?: PlaceList;
  title?: string;
  /** What the place is for: "to receive a fee" shows "Choose a class to receive a fee" below the title. */
  purpose?: string;
}
/** Lists the places, and calls `open` with the chosen one and with the screen of the list. */
export async function choosePlace(
  open: (place: Place, listScreen: Screen) => unknown,
  {
    wholeClasses = false,
    withLastYear = false,
    list = 'used',
    title = isSchool ? 'Classes' : 'Courses',
    purpose,
  }: Choice = {},
) {
  const reply = await ask(readPlaces(list), { coversPage: true });
  if (!reply) return;
  Object.assign(places, { all: reply.places, current: '' });
  const choose = (place: Place) => {
    places.current = place.id;
    return open(place, screen);
  };
  const screen: Screen = {
    title,
    cssClass: 'choosing',
    subtitle: purpose && `Choose a ${isSchool ? 'class' : 'batch'} ${purpose}`,
    refresh: () => refreshPlaces(list),
    view() {
      const offered = places.all.filter(({ earlier }) => withLastYear || !earlier);
      return listOf(wholeClasses ? classesOf(offered) : offered, place => placeRow(place, choose), {
        label: isSchool ? 'Classes' : 'Batches',
        icon: 'people',
        table: WEB && { columns, open: choose },
        whenEmpty: isSchool ? noClasses() : noBatches(),
      });
    },
    ...(WEB && { reopen: rowOpener(() => places.all, choose) }),
  };
  go(screen);
}
