/** The classes that people ask about, each with the number of its open enquiries. */
import { classService } from '../../../../contract/services/classes.ts';
import { serviceOf } from '../../../frame/server.ts';
import { isSchool } from '../../../frame/session.ts';
import { ask } from '../../../kit/ask.ts';
import { createRecords, recordRow } from '../../../kit/records.ts';
import { go } from '../../../kit/screens.ts';
import { noClasses } from '../classes/none.ts';

const server = serviceOf(classService);

export interface Asked {
  id: string;
  name: string;
  enquiries: string | null;
}
const what = isSchool ? 'Class' : 'Course';
const none = () => (isSchool ? noClasses() : { text: 'No courses yet' });

const classes = createRecords<Asked>();
/** `list`: "2" the classes alone, "3" with their open enquiries and a row for all of them. */
async function read(list: '2' | '3') {
  const reply = await ask(server.getCourseLstS({ list }), { cover: true });
  if (!reply || list === '2') return reply?.schRes;
  const total = reply.schRes.reduce((sum, { enquiries }) => sum + Number(enquiries), 0);
  return [{ id: '0', name: `All ${what}s`, enquiries: String(total) }, ...reply.schRes];
}
export async function chooseClass(title: string, list: '2' | '3', open: (chosen: Asked) => unknown) {
  if (!(await classes.load(() => read(list)))) return;
  const choose = (one: Asked) => {
    classes.open(one);
    return open(one);
  };
  go({
    title,
    // Some may have been added.
    again: () => classes.state.rows?.length || classes.load(() => read(list)),
    view: () =>
      classes.view(
        one =>
          recordRow({
            title: one.name,
            note: list === '3' ? `${one.enquiries} open` : undefined,
            current: one.id === classes.current()?.id,
            open: () => choose(one),
          }),
        { label: 'Classes', none: none() },
      ),
  });
}
