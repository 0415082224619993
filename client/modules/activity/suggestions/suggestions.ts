/** What students of the session on view have suggested. */
import { suggestionService } from '../../../../contract/services/suggestions.ts';
import { serviceOf } from '../../../frame/server.ts';
import { foldedRow } from '../../../kit/fold.ts';
import { createPages } from '../../../kit/pages.ts';
import { go } from '../../../kit/screens.ts';

const server = serviceOf(suggestionService);
const received = createPages({ count: () => server.count(), page: where => server.suggestions(where) });

export async function showSuggestions() {
  if (!(await received.open())) return;
  go({
    title: 'Suggestion',
    view: () =>
      received.view(
        ({ id, date, title, text, sender, class: of }) =>
          foldedRow({ key: `suggestion ${id}`, date, text: `${title} - ${text}`, note: `- ${sender} (${of})` }),
        { label: 'Suggestions' },
      ),
  });
}
