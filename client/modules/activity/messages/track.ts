/** The SMS that the branch has sent, and what they left of its balance. */
import { messageService } from '../../../../contract/services/messages.ts';
import { serviceOf } from '../../../frame/server.ts';
import { dayCell } from '../../../kit/dateblock.ts';
import { foldedRow } from '../../../kit/fold.ts';
import { createPages } from '../../../kit/pages.ts';
import { figure } from '../../../kit/record-table.ts';
import { go } from '../../../kit/screens.ts';

const server = serviceOf(messageService);
const track = createPages({ count: () => server.count(), page: where => server.messages(where) });
type Sms = Parameters<Parameters<typeof track.view>[0]>[0];
const columns = {
  Date: ({ date }: Sms) => dayCell(date),
  Message: ({ text }: Sms) => text,
  Used: ({ used }: Sms) => figure(used),
  Balance: ({ balance }: Sms) => balance !== null && figure(balance),
};

export async function showTrack() {
  if (!(await track.open())) return;
  go({
    title: 'SMS Track',
    view: () =>
      track.view(
        ({ id, date, text, used, balance }) =>
          foldedRow({
            key: `sms ${id}`,
            date,
            text,
            note: `${used.startsWith('-') ? `Given back ${used.slice(1)}` : `Used ${used}`}${balance === null ? '' : `, balance ${balance}`}`,
          }),
        { label: 'SMS', table: WEB && { columns } },
      ),
  });
}
