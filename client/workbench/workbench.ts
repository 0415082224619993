/**
 * The workbench of the demo: screens that the app itself doesn't have, built from its parts and working with the real
 * server. Each of them works for the account that is open in this browser.
 */
import './workbench.css';
import { html } from 'lit-html';
import { createDatabase } from '../device/database.ts';
import { isAdmin, isSchool, isStudent, mayUse } from '../frame/session.ts';
import { shell } from '../frame/shell.ts';
import { icon } from '../kit/icons.ts';
import { say } from '../kit/messages.ts';
import { startPage } from '../kit/page.ts';
import { textsByCode as activityMessages } from '../modules/activity/texts.ts';
import { textsByCode as learningMessages } from '../modules/learning/texts.ts';
import { connection, showChrome } from '../shell/alone.ts';
import type { Picture } from '../shell/gallery.ts';

interface Piece {
  name: string;
  /** One line about what people can try there. */
  note: string;
  open(): Promise<unknown>;
}
/** The screens by their headings. False stands for a screen that the open account can't use. */
const pieces: Record<string, (Piece | false)[]> = {
  'Texts and files': [
    {
      name: 'Text with pictures',
      note: 'A composer whose keyboard makes room for an emoji panel',
      open: async () => (await import('./text.ts')).showText(),
    },
    {
      name: 'Attachments',
      note: 'Photo, audio, video, gallery and others, in rows of words',
      open: async () => (await import('./attachments.ts')).showAttachments(),
    },
  ],
  'At the institute': [
    {
      name: 'Timelines',
      note: 'What one person posted in the community, with photos and files',
      open: async () => (await import('./timelines.ts')).showTimeline(),
    },
    {
      name: 'Several pages',
      note: 'One post for all of them, and their posts together',
      open: async () => (await import('./several-pages.ts')).showPages(),
    },
    isSchool &&
      !isStudent && {
        name: 'Message to a student',
        note: 'Found by name, and written to alone in the group of the class',
        open: async () => (await import('./message.ts')).chooseStudent(),
      },
    isSchool &&
      mayUse('addSms') && {
        name: 'SMS',
        note: 'To everybody, to students or staff, to a class or a section',
        open: async () => (await import('../modules/activity/messages/compose.ts')).composeSms(),
      },
    !isSchool &&
      isAdmin && {
        name: 'Questionnaire',
        note: 'Up to ten questions that a branch asks about itself',
        open: async () => (await import('../modules/activity/questionnaire/questionnaire.ts')).showQuestionnaire(),
      },
  ],
  'Under the hood': [
    {
      name: 'Local database',
      note: 'Any statement, and the register of files',
      open: async () => (await import('./database.ts')).showDatabase(),
    },
    {
      name: 'Push messages',
      note: 'The last ones, and the topics that they come for',
      open: async () => (await import('./push.ts')).showPush(),
    },
    {
      name: 'Updates',
      note: 'The archive of each module, and whether there is a newer one',
      open: async () => (await import('./updates.ts')).showUpdates(),
    },
    {
      name: 'Sign-in',
      note: 'Into the portal, as the test account of this server',
      open: async () => (await import('./sign-in.ts')).signIn(),
    },
    {
      name: 'Activity',
      note: 'Its page, with little of a shell around it',
      open: async () => (await import('./activity.ts')).showActivity(),
    },
    {
      name: 'Calls',
      note: 'How they differ from page to page',
      open: async () => (await import('./calls.ts')).showCalls(),
    },
  ],
};

const pieceRow = ({ name, note, open }: Piece) => html`<li><button class="row" @click=${open}>
  <span class="text"><b>${name}</b><small>${note}</small></span>${icon('next')}</button></li>`;
const noAccountHint = html`<p class="none">Files need an account: <a href="/login">open one</a> in this browser.</p>`;

showChrome();
connection.onChange(online => say(online ? 'Internet available' : 'No Internet available', 'note'));
// Other windows can't take over a database that is only in memory, so the function for that case is empty.
const database = createDatabase('../app/database.js?memory', () => {});
database.open();
// Functions of the shell that these screens call. Without a shell, a tapped picture opens in a new tab.
Object.assign(shell, {
  runSql: database.run,
  launchGal: (pictures: readonly Picture[], index: number) => {
    window.open(pictures[index]?.src);
  },
});
startPage({
  frame: 'workbench',
  menuItem: '',
  textsByCode: { ...activityMessages, ...learningMessages },
  // In the app, the back key leads from the first screen to the list of accounts. The workbench has no such list.
  leavePage() {},
  home: {
    title: 'Workbench',
    view: () => html`
      ${window.getCookie('ovUserLoginKey') ? '' : noAccountHint}
      ${Object.entries(pieces).map(
        ([heading, offered]) => html`<h2 class="section">${heading}</h2>
          <ul class="list">${offered.map(piece => (piece ? pieceRow(piece) : ''))}</ul>`,
      )}`,
  },
});
