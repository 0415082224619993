/** The common parts of the worksheet module's pages: they start, read their address, and save a student's stars. */
import { roles } from '../../../contract/records.ts';
import { tell } from '../../frame/shell.ts';
import { say } from '../../kit/messages.ts';
import { startPage } from '../../kit/page.ts';
import type { Screen } from '../../kit/screens.ts';
import { keepProgress, type Progress } from './progress.ts';

// Separately installed pages look for this property to find out whether a page has a Back button of its own.
Object.assign(window, { rightVc: true });

// The address of the completion page has a second "?" in the place of an "&".
const query = new URLSearchParams(location.search.slice(1).replaceAll('?', '&'));
/** A value from the page's address, or an empty text. */
export const queryValue = (name: string) => query.get(name) ?? '';

export interface WorksheetPage {
  /** The shell's iframe in which the page is open. */
  frame: 'WorksheetMenu' | 'WsSubject' | 'WsWorkbook' | 'WsCompletion';
  title: string;
  view: Screen['view'];
  back(): unknown;
  /** Functions that the shell calls in this page, by their names. Each gets its arguments as a list. */
  callbacks?: Record<string, (args: unknown[]) => unknown>;
}
export const openPage = ({ frame, title, view, back, callbacks = {} }: WorksheetPage) =>
  startPage({
    frame,
    menuItem: frame,
    textsByCode: {},
    callbacks,
    leavePage: back,
    home: {
      title,
      view,
      cssClass: 'sheet',
      hidesMenu: true,
      corner: () => ({ label: 'Back', icon: 'back', run: back }),
    },
  });

const homeworkId = queryValue('hwid');
const memberId = queryValue('ovid');
const role = queryValue('role');
/**
 * Whether a student does this worksheet as homework. Teachers can try it out too, but then no stars are saved. The id
 * "NA" means that the worksheet is done for practice.
 */
export const isOwnHomework = !!homeworkId && homeworkId !== 'NA' && role === roles.student;
/** The name under which the phone keeps a student's work on a homework, "17-301". */
export const workKey = `${homeworkId}-${memberId}`;

/** Saves the stars and rounds of a student, and updates the worksheet in the chat. */
export function saveProgress(progress: Progress) {
  if (!isOwnHomework) return;
  try {
    keepProgress(workKey, progress);
  } catch {
    // The device is full. The child can go on playing.
    return say('Your stars could not be kept on this device');
  }
  refreshHomeworkInChat();
}
/** Tells the chat to read the student's work on this homework again. */
export const refreshHomeworkInChat = () => tell('routeIframeCall', 'Chat', 'updHwDtaWs', [homeworkId, memberId, role]);
