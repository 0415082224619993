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
    27: 'Maximum allowed length is 500',
    28: 'Maximum allowed length is 5000',
    29: 'Please select subject',
    30: 'Active group does not exists',
    31: 'User not registered',
    12345: 'Valid session does not exists',
  },
});

void prepareTables().then(() => {
  void loadOutbox();
  void watchNews();
});
