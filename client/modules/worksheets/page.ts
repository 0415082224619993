/** What the module's pages have in common: how they start, what they were opened for, and what they keep. */
import { shell, tell } from '../../frame/shell.ts';
import { say } from '../../kit/messages.ts';
import { startPage } from '../../kit/page.ts';
import type { Screen } from '../../kit/screens.ts';
import { keepProgress, type Progress } from './progress.ts';

// Other pages take this name as a sign that a page has its own way back.
Object.assign(window, { rightVc: true });

/** The address of the completion page has a second "?", which only parts two values. */
const query = new URLSearchParams(location.search.slice(1).replaceAll('?', '&'));
export const asked = (name: string) => query.get(name) ?? '';

export interface WorksheetPage {
  frame: 'WorksheetMenu' | 'WsSubject' | 'WsWorkbook' | 'WsCompletion';
  title: string;
  view: Screen['view'];
  back(): unknown;
  callbacks?: Record<string, (list: unknown[]) => unknown>;
}
export const openPage = ({ frame, title, view, back, callbacks = {} }: WorksheetPage) =>
  startPage({
    frame,
    item: frame,
    messages: {},
    callbacks,
    leave: back,
    home: { title, view, look: 'sheet', full: true, corner: () => ({ label: 'Back', icon: 'back', run: back }) },
  });

const homework = asked('hwid');
const member = asked('ovid');
const role = asked('role');
/** Only students keep and hand in what they do; teachers look how it plays. */
export const isOwnHomework = !!homework && homework !== 'NA' && role === 'S';
/** The name under which a student's work at a homework is kept. */
export const workKey = `${homework}-${member}`;

/** Keeps what a student has earned. The chat shows it at once. */
export function collect(progress: Progress) {
  if (!isOwnHomework) return;
  try {
    keepProgress(workKey, progress);
  } catch {
    // The device is full. Whoever plays goes on.
    return say('Your stars could not be kept on this device');
  }
  tellChat();
}
export const tellChat = () => tell('routeIframeCall', 'Chat', 'updHwDtaWs', [homework, member, role]);
export { shell, tell };
