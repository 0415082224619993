/** The Share page: the first screen after an account is opened. */
import './community.css';
import { redraw } from '../../kit/draw.ts';
import { startMenu } from '../../kit/menu.ts';
import { startPage } from '../../kit/page.ts';
import { goBackTo } from '../../kit/screens.ts';
import { createTables, savedLoves } from './cache.ts';
import { homeScreen, menu, refreshFeed, showCached } from './home.ts';
import { refreshNews } from './news.ts';
import { state } from './records.ts';
import { loadRightsAndDetails } from './rights.ts';
import { textsByCode } from './texts.ts';

const refresh = () => {
  void refreshNews();
  void refreshFeed();
};

startPage({
  frame: 'wall',
  menuItem: 'Community',
  textsByCode,
  // A form reports a wrong field both at the field and in a toast.
  errorsAt: 'both',
  home: homeScreen,
  callbacks: {
    /** Called when a push message says that there is news. */
    rfshPollNot: refresh,
    /** Called when somebody taps a notification. The home has new posts on top, and a mark at the bell for comments. */
    showNews() {
      refresh();
      return goBackTo(homeScreen);
    },
  },
});
if (WEB) startMenu('Share', homeScreen, menu);
// Texts such as "5 minutes ago" are brought up to date each minute.
setInterval(redraw, 60_000);

// Posts are requested before anything else, because people open the page to read them.
void refreshFeed();
// The database runs its jobs in order, so the queries below find the tables without waiting here.
void createTables().catch(console.error);
void savedLoves().then(loves => {
  state.lovedIds = new Set([...state.lovedIds, ...loves]);
});
void loadRightsAndDetails().then(async unconfirmedDetails => {
  if (unconfirmedDetails) (await import('./confirm-mail.ts')).askToConfirmMail(unconfirmedDetails);
});
void showCached();
void refreshNews();
