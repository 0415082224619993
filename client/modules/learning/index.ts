/** The learning page, which is the same for staff and students, in schools and in coaching institutes. */
import './learning.css';
import { connection } from '../../frame/server.ts';
import { isStudent } from '../../frame/session.ts';
import { redraw } from '../../kit/draw.ts';
import { startMenu } from '../../kit/menu.ts';
import { startPage, tellFilled } from '../../kit/page.ts';
import { markAllOutdated } from '../../remote/client.ts';
import { putAccountInAddress } from './address.ts';
import { home, menu, startHome } from './home/home.ts';
import { loadStats } from './home/stats.ts';
import { textsByCode } from './texts.ts';

putAccountInAddress();
startPage({
  frame: 'elearn',
  menuItem: 'LMS',
  home,
  textsByCode,
  // The shell calls `rfshPlaces` when somebody has changed to another class, section or batch.
  callbacks: { rfshPlaces: startHome },
  whenShown() {
    // Students read in the feed that they have a new assignment. The counters on the home have to include it.
    void loadStats();
    // They also read there that results are published, and hear in class of a new subject. A list that stayed open is read
    // again, or it would deny that. Without a network it stays. The shell calls this function also when the network is lost.
    if (!connection.online) return;
    markAllOutdated();
    redraw();
  },
  // In this module, the address of a file such as "example.org/plan.pdf" stays plain text.
  linksFiles: false,
  monthFormat: 'Mmm-yyyy',
});
if (WEB) startMenu('LMS', home, menu);
void startHome().then(tellFilled);
/** Sends the answers that an earlier run of the page could not send. */
async function resumeSending() {
  const { sendLeftAnswers } = await import('./answering/answers.ts');
  // The code for photos is loaded only if there are photos to send.
  const sendPhotos = async () => (await import('./sittings/photos.ts')).sendLeftPhotos();
  await sendLeftAnswers(sendPhotos);
}
if (isStudent) void resumeSending();
