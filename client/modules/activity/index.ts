/** The Activity page: the home of a school and of a coaching institute. */
import './activity.css';
import { isSchool, isStudent } from '../../frame/session.ts';
import { startMenu } from '../../kit/menu.ts';
import { startPage } from '../../kit/page.ts';
import { refreshDashboard } from './dashboard/dashboard.ts';
import { refreshFeed } from './feed/feed.ts';
import { home, menu } from './home/home.ts';
import { refreshInstitute, startInstitute } from './institute.ts';
import { messages } from './texts.ts';

const refresh = () => {
  void refreshDashboard();
  void refreshFeed();
};
/** News can be that a fee was paid, which also ends a hold. */
const refreshAll = () => {
  refresh();
  if (isStudent) void refreshInstitute();
};
startPage({
  frame: 'notification',
  item: 'Activity',
  home,
  messages,
  callbacks: {
    rfshSumClick: refreshAll,
    rfshPlaces() {
      refresh();
      void refreshInstitute();
    },
    ...(!isSchool && {
      cGetFdbckQues: async () => (await import('./questionnaire/questionnaire.ts')).showQuestionnaire(),
    }),
  },
});
if (WEB) startMenu('ERP', home, menu);
refresh();
void startInstitute();
