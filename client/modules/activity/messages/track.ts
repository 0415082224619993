/** The list of SMS that the branch has sent, each with the number of SMS that the branch could still send after it. */
import type { RowOf } from '../../../../contract/service.ts';
import { messageService } from '../../../../contract/services/messages.ts';
import { serviceOf } from '../../../frame/server.ts';
import { dayCell } from '../../../kit/dateblock.ts';
import { foldedRow } from '../../../kit/fold.ts';
import { createPages } from '../../../kit/pages.ts';
import { figure } from '../../../kit/record-table.ts';
import { go } from '../../../kit/screens.ts';

const server = serviceOf(messageService);
const sentMessages = createPages({ count: () => server.count(), page: request => server.messages(request) });
type Sms = RowOf<typeof messageService, 'messages', 'rows'>;
const columns = {
  Date: ({ date }: Sms) => dayCell(date),
  Message: ({ text }: Sms) => text,
  Used: ({ used }: Sms) => figure(used),
  Balance: ({ balance }: Sms) => (balance === null ? '' : figure(balance)),
};

/**
 * "Used 12, balance 300", or "Used 12" when the server has stored no balance. SMS that could not be delivered are given
 * back to the branch.
 */
function usageText({ used, balance }: Sms) {
  const usage = used.startsWith('-') ? `Given back ${used.slice(1)}` : `Used ${used}`;
  return balance === null ? usage : `${usage}, balance ${balance}`;
}

export async function showTrack() {
  if (!(await sentMessages.open())) return;
  go({
    title: 'SMS Track',
    view: () =>
      sentMessages.view(
        sms => foldedRow({ key: `sms ${sms.id}`, date: sms.date, text: sms.text, note: usageText(sms) }),
        {
          label: 'SMS',
          table: WEB && { columns },
        },
      ),
  });
}
