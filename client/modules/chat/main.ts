/** The chat page of schools and coaching institutes. */
import '../../kit/page.css';
import './chat.css';
import { redraw } from '../../kit/draw.ts';
import { startPage } from '../../kit/page.ts';
import { groupScreen } from './groups.ts';
import { askForNews, renewGroups, watchNews } from './news.ts';
import { loadOutbox } from './outbox.ts';
import { prepareChat } from './tables.ts';
import { textsByCode } from './texts.ts';
import { reopenThread } from './thread.ts';

startPage({
  frame: 'Chat',
  menuItem: 'Chat',
  home: groupScreen,
  // The shell calls the first two for push messages, which can come before the chat's tables are ready.
  callbacks: {
    rfshChtClick: () => ready.then(askForNews),
    // Somebody has changed to another class, section or batch, and so to other groups.
    rfshPlaces: () => ready.then(renewGroups),
    // The worksheet player calls this after a worksheet, whose card in the chat then shows the new stars.
    updHwDtaWs: redraw,
  },
  textsByCode,
  // A form reports a wrong field both at the field and in a toast.
  errorsAt: 'both',
});

// `startPage` comes first: it sets the name under which statements that fail are reported.
const ready = prepareChat();
void ready.then(() => {
  void loadOutbox();
  if (WEB) void reopenThread();
  void watchNews();
});
