/** The suggestions that the office has received from students in the chosen academic session. */
import { html } from 'lit-html';
import type { RowOf } from '../../../../contract/service.ts';
import { suggestionService } from '../../../../contract/services/suggestions.ts';
import { serviceOf } from '../../../frame/server.ts';
import { dayCell } from '../../../kit/dateblock.ts';
import { foldedRow } from '../../../kit/fold.ts';
import { createPages } from '../../../kit/pages.ts';
import { oneLine, wideText } from '../../../kit/record-table.ts';
import { go } from '../../../kit/screens.ts';

const server = serviceOf(suggestionService);
const received = createPages({ count: () => server.count(), page: request => server.suggestions(request) });
type Suggestion = RowOf<typeof suggestionService, 'suggestions', 'rows'>;
const columns = {
  Date: ({ date }: Suggestion) => dayCell(date),
  Title: ({ title }: Suggestion) => title,
  Suggestion: ({ text }: Suggestion) => wideText(text),
  From: ({ sender, class: className }: Suggestion) => html`${sender} ${oneLine(`(${className})`)}`,
};

export async function showSuggestions() {
  if (!(await received.open())) return;
  go({
    title: 'Suggestion',
    view: () =>
      received.view(
        ({ id, date, title, text, sender, class: className }) =>
          foldedRow({ key: `suggestion ${id}`, date, text: `${title} - ${text}`, note: `- ${sender} (${className})` }),
        { label: 'Suggestions', table: WEB && { columns } },
      ),
  });
}
