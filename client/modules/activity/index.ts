/** The Activity page: the home of a school and of a coaching institute. */
import './activity.css';
import { connection } from '../../frame/server.ts';
import { isSchool, isStudent } from '../../frame/session.ts';
import { redraw } from '../../kit/draw.ts';
import { startMenu } from '../../kit/menu.ts';
import { startPage, tellFilled } from '../../kit/page.ts';
import { goBackTo, isOnTop } from '../../kit/screens.ts';
import { markAllOutdated } from '../../remote/client.ts';
import { refreshDashboard } from './dashboard/dashboard.ts';
import { refreshFeed } from './feed/feed.ts';
import { home, menuEntries, showActivity } from './home/home.ts';
import { refreshInstitute, startInstitute } from './institute.ts';
import { textsByCode } from './texts.ts';

const refreshHome = () => Promise.all([refreshDashboard(), refreshFeed()]);
/**
 * Students with unpaid dues can open only this page. The news may be that a fee was paid, so for a student the
 * institute is loaded too: its reply says whether the other pages can be opened again.
 */
const refreshAfterNews = () => {
  void refreshHome();
  if (!isStudent) return;
  void refreshInstitute();
  // A screen over the home, such as the receipts, reads its records again. A parent may be waiting there for a payment.
  if (!isOnTop(home)) {
    markAllOutdated();
    redraw();
  }
};
/**
 * Called when somebody taps a notification. Closes all screens over the home and shows the feed, unless the person
 * wants to stay with a form that isn't saved.
 */
async function showNews() {
  refreshAfterNews();
  if (await goBackTo(home)) showActivity();
}
startPage({
  frame: 'notification',
  menuItem: 'Activity',
  home,
  textsByCode,
  callbacks: {
    /** Called when a push message says that the account has news. */
    rfshSumClick: refreshAfterNews,
    showNews,
    /** Called when classes, sessions or the places of students have changed. */
    rfshPlaces() {
      void refreshHome();
      void refreshInstitute();
    },
    /** Separately installed pages open the questionnaire with this function. No button of the app does. */
    ...(!isSchool && {
      cGetFdbckQues: async () => (await import('./questionnaire/questionnaire.ts')).showQuestionnaire(),
    }),
  },
  whenShown() {
    // A colleague may have taken a fee since. The figures of the home, or a list that stayed open, such as the dues, are
    // read again. Without a network they stay. The shell calls this function also when the network is lost.
    if (!connection.online) return;
    markAllOutdated();
    redraw();
  },
});
if (WEB) startMenu('ERP', home, menuEntries);
void Promise.all([refreshHome(), startInstitute()]).then(tellFilled);
