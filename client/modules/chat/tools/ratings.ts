/** Ratings of a class for the next meeting with the parents: from 1 to 5 under each of the school's four heads. */
import { ratingService } from '../../../../contract/services/ratings.ts';
import { serviceOf } from '../../../frame/server.ts';
import { ask } from '../../../kit/ask.ts';
import { say, texts } from '../../../kit/messages.ts';
import type { Group } from '../state.ts';
import { noSubjects } from '../texts.ts';
import { openScoreSheet } from './score-sheet.ts';

const server = serviceOf(ratingService);

export async function enterRatings({ key: group, name, type }: Group) {
  const reply = await ask(server.ratedSubjects({ group, type }), { cover: true });
  if (!reply) return;
  const { cycle: ownCycle, subjects, students, areas } = reply;
  if (!ownCycle || ownCycle === 'null') return say('No Active Cycle exists', 'note');
  if (!subjects.length) return say(noSubjects(name));
  const [cycle, title = ''] = ownCycle.split('@');
  const section = students[0]?.section;
  const heads = areas[0]?.heads?.split(',');

  openScoreSheet<(typeof subjects)[number]>({
    name: `ratings ${cycle} ${section}`,
    title,
    loses: `Ratings of ${name}`,
    purpose: subject => (subject ? name : `Choose a subject to rate ${name}`),
    subjects,
    students,
    columns: heads ?? ['', '', '', ''],
    done: texts.updated,
    async load({ id: subject, kind }) {
      const saved = await ask(server.ratings({ section, cycle, subject, kind }), { cover: true });
      return saved?.ratings.map(({ id, record, first, second, third, fourth }) => ({
        id,
        record,
        cells: [first, second, third, fourth].map(value => (Number(value) ? value : '')),
      }));
    },
    pad: subject => (!heads ? 'No active heads available' : subject ? { heads } : 'Please select subject'),
    save({ id: subject }, rows) {
      const [first, second, third, fourth] = [0, 1, 2, 3].map(at => rows.map(({ cells }) => cells[at] || '0')) as [
        string[],
        string[],
        string[],
        string[],
      ];
      const values = { first, second, third, fourth, type };
      const records = rows.flatMap(({ record }) => record ?? []);
      if (records.length === rows.length) return server.changeRatings({ records, ...values });
      return server.addRatings({ section, cycle, subject, records, ids: rows.map(({ id }) => id), ...values });
    },
  });
}
