/** The chat page of schools and coaching institutes. */
import '../../kit/page.css';
import './chat.css';
import { shell } from '../../frame/shell.ts';
import { redraw, wait } from '../../kit/draw.ts';
import { isOnView } from '../../kit/focus.ts';
import { startPage } from '../../kit/page.ts';
import { goBackTo, isOnTop } from '../../kit/screens.ts';
import { groupScreen } from './groups.ts';
import { askForNews, renewGroups, watchNews } from './news.ts';
import { loadOutbox } from './outbox.ts';
import { groupOf, state, thread } from './state.ts';
import { prepareChat } from './tables.ts';
import { textsByCode } from './texts.ts';
import { openThread, reopenThread, threadScreen } from './thread.ts';

/**
 * Called when somebody taps the notification of a message: opens the thread of its group. Otherwise the person could
 * answer in the thread of another group, which was on view before.
 */
async function showNews(groupId: number) {
  const isThreadOpen = isOnTop(threadScreen) && thread.group?.id === groupId;
  // While messages are selected, the first step back would only end the selection.
  if (!isThreadOpen) thread.selected = undefined;
  // Without true, the person stays with something that isn't saved.
  if (!isThreadOpen && (await goBackTo(groupScreen))) {
    // If the tap has started the app, the groups are still on their way.
    while (!state.loaded && !state.failed) await wait(100);
    const group = groupOf(groupId);
    if (group && isOnTop(groupScreen) && isOnView()) await openThread(group);
  }
  // The messages come last, so that they find the thread open.
  return askForNews();
}

startPage({
  frame: 'Chat',
  menuItem: 'Chat',
  home: groupScreen,
  // The shell calls the first three for push messages, which can come before the chat's tables are ready.
  callbacks: {
    rfshChtClick: () => ready.then(askForNews),
    showNews: ([groupId]) => ready.then(() => showNews(Number(groupId))),
    // Somebody has changed to another class, section or batch, and so to other groups.
    rfshPlaces: () => ready.then(renewGroups),
    // The worksheet player calls this after a worksheet, whose card in the chat then shows the new stars.
    updHwDtaWs: redraw,
  },
  whenShown() {
    // The list of groups shows the news of all groups, but an open thread only those of its own.
    if (thread.group && isOnTop(threadScreen)) shell.alerts?.removeSeen('chat', String(thread.group.id));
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
