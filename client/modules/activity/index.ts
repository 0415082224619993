/** The Activity page: the home of a school and of a coaching institute. */
import './activity.css';
import { startPage } from '../../frame/page.ts';
import { refreshDashboard } from './dashboard.ts';
import { refreshFeed } from './feed.ts';
import { home } from './home.ts';
import { messages } from './messages.ts';
import { startOffice } from './office.ts';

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
void startOffice();
