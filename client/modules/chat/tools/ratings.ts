/**
 * The sheet on which a teacher rates a class for the next meeting with the parents: from 1 to 5 in each of four areas.
 */
import { ratingService, readCycleText } from '../../../../contract/services/ratings.ts';
import { serviceOf } from '../../../frame/server.ts';
import { ask } from '../../../kit/ask.ts';
import { say, texts } from '../../../kit/messages.ts';
import type { Group } from '../state.ts';
import { noSubjects } from '../texts.ts';
import { openScoreSheet } from './score-sheet.ts';

const server = serviceOf(ratingService);

export async function enterRatings({ key: group, name, type }: Group) {
  const reply = await ask(server.ratedSubjects({ group, type }), { coversPage: true });
  if (!reply) return;
  const { subjects, students, areas } = reply;
  const cycle = readCycleText(reply.cycle);
  if (!cycle) return say('No Active Cycle exists', 'empty');
  if (!subjects.length) return say(noSubjects(name));
  // Ratings belong to the class or section, so their calls send its id and not the key of its chat group.
  const placeId = students[0]?.place;
  const placeAndCycle = { group: placeId, cycle: cycle.id };
  const joinedAreas = areas[0]?.names;
  const areaNames = joinedAreas?.split(',');

  openScoreSheet<(typeof subjects)[number]>({
    // If the office chooses other areas, ratings that were typed before must not appear under the new names.
    draftName: `ratings ${cycle.id} ${placeId} ${joinedAreas}`,
    title: cycle.name,
    unsavedName: `Ratings of ${name}`,
    subtitle: subject => (subject ? name : `Choose a subject to rate ${name}`),
    subjects,
    students,
    // Until the school has chosen the four areas, their columns have no names.
    columns: areaNames ?? ['', '', '', ''],
    successText: texts.updated,
    async load({ id: subject, kind }) {
      const saved = await ask(server.ratings({ ...placeAndCycle, subject, kind }), { coversPage: true });
      // The server has 0 for an area without a rating.
      return saved?.ratings.map(({ id, record, first, second, third, fourth }) => ({
        id,
        record,
        cells: [first, second, third, fourth].map(value => (Number(value) ? value : '')),
      }));
    },
    // Returns the areas that can be rated, or a text that says why nothing can be typed yet.
    pad(subject) {
      if (!areaNames) return 'No active heads available';
      return subject ? { ratedAreas: areaNames } : 'Please select subject';
    },
    save({ id: subject }, rows) {
      // "0" deletes a rating, and an empty text leaves it as it is.
      const ratingsIn = (area: number) =>
        rows.map(({ cells, changedColumns }) => (changedColumns.includes(area) ? cells[area] || '0' : ''));
      const values = {
        first: ratingsIn(0),
        second: ratingsIn(1),
        third: ratingsIn(2),
        fourth: ratingsIn(3),
        type,
        areas: joinedAreas,
      };
      // Only students who were rated in this subject before have a `record`.
      const records = rows.flatMap(({ record }) => record ?? []);
      const wereAllRatedBefore = records.length === rows.length;
      if (wereAllRatedBefore) return server.changeRatings({ records, ...values });
      // This call goes by the students' `ids`. The server ignores the `records`.
      return server.addRatings({ ...placeAndCycle, subject, records, ids: rows.map(({ id }) => id), ...values });
    },
  });
}
