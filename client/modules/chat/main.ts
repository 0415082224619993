/** The chat page of schools and coaching institutes. */
import '../../kit/page.css';
import './chat.css';
import { startPage } from '../../frame/page.ts';
import { groupScreen } from './groups.ts';
import { askForNews, watchNews } from './news.ts';
import { loadOutbox } from './outbox.ts';
import { prepareTables } from './tables.ts';

startPage({
  frame: 'Chat',
  item: 'Chat',
  home: groupScreen,
  callbacks: { rfshChtClick: () => askForNews(true) },
  messages: {
    25: 'Maximum of 15 files are allowed',
    26: 'Nothing to send',
    28: 'Maximum allowed length is 5000',
    29: 'Please select subject',
    30: 'This group is no longer there.',
    31: 'This person is no longer in the group.',
  },
});

void prepareTables().then(() => {
  void loadOutbox();
  void watchNews();
});
