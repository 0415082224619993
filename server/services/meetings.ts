/** The areas and cycles of the meetings with parents. */

import type { Row } from '../../contract/service.ts';
import { meetingService } from '../../contract/services/meetings.ts';
import { chooseAreas, chosenAreas, isOtherOpen, isPublished } from '../domain/meetings.ts';
import { duplicate, isTaken, removeUnused } from '../domain/names.ts';
import { tellReports } from '../domain/ratings.ts';
import { refuse } from '../domain/refusals.ts';
import { invalid, noSession, serve } from '../remoting.ts';
import { store } from '../store/store.ts';

const wrongNumber = refuse('4 areas must be selected');
const onlyOne = refuse('Only 1 cycle is allowed');

serve(meetingService, {
  areas: (_, { session }) => ({
    areas: store.all<Row<'id name'>>('select id, name from rating_area order by id'),
    chosen: session
      ? [
          {
            chosen: chosenAreas(session.id)
              .map(({ id }) => id)
              .join(','),
          },
        ]
      : [],
  }),
  chooseAreas(_, { session, ids }) {
    if (!session) return noSession;
    return chooseAreas(session.id, ids) ? {} : wrongNumber;
  },

  cycles: ({ branch }, { session }) => ({
    cycles: store.all<Row<'record? id name open status'>>(
      `select case when open is not null then id end record, id, name, case open when 1 then 'Y' else 'N' end open,
         case published when 1 then 'P' else 'W' end status
       from cycle where branch = ? and academic_session = ? order by id`,
      branch,
      session?.id,
    ),
  }),
  addCycle({ branch }, { name, session }) {
    if (!session) return noSession;
    if (isTaken('cycle', name, { branch, academic_session: session.id })) return duplicate;
    return {
      id: store.insert('insert into cycle(branch, academic_session, name) values (?, ?, ?)', branch, session.id, name),
    };
  },
  renameCycle({ branch }, { name, id: { id, academic_session } }) {
    if (isTaken('cycle', name, { branch, academic_session }, id)) return duplicate;
    store.run('update cycle set name = ? where id = ?', name, id);
    return {};
  },
  deleteCycle: (_, { id: { id } }) => removeUnused('cycle', id),

  switchCycle(caller, { value, id: cycle, what }) {
    const opens = what === 'E';
    if (!(opens ? /^[YN]$/ : /^[PW]$/).test(value)) return invalid;
    if (value === 'Y' && isOtherOpen(caller, cycle)) return onlyOne;
    const isNew = value === 'P' && !isPublished(cycle);
    store.run(
      `update cycle set open = ${opens ? '?' : 'coalesce(open, 0)'}, published = ${opens ? 'coalesce(published, 0)' : '?'}
       where id = ?`,
      Number(/[YP]/.test(value)),
      cycle.id,
    );
    if (isNew) tellReports(caller, cycle);
    return { record: cycle.id };
  },
});
