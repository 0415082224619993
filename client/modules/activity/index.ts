/** The Activity page: the home of a school and of a coaching institute. */
import './activity.css';
import { startPage } from '../../frame/page.ts';
import { refreshDashboard } from './dashboard/dashboard.ts';
import { refreshFeed } from './feed/feed.ts';
import { home } from './home/home.ts';
import { startInstitute } from './institute.ts';
import { messages } from './messages.ts';

const refresh = () => {
  void refreshDashboard();
  void refreshFeed();
};
startPage({
  frame: 'notification',
  item: 'Activity',
  home,
  messages,
  callbacks: { rfshSumClick: refresh },
});
refresh();
void startInstitute();
