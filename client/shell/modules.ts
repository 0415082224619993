/** The app's modules, with the names of their folders, pages, frames and push messages. */
import type { OrgType } from '../../contract/records.ts';
import type { AlertTarget } from '../../contract/topics.ts';
import type { IconName } from '../kit/icons.ts';

export interface Module {
  /** The module's name in updates, and in calls such as `openModule('Chat')`. */
  name: string;
  /** The folder of the module's pages in the installed app. */
  folder: string;
  /** The start page for schools (S) and for coaching institutes (C). */
  pages: Record<OrgType, string>;
  /** The id of the module's frame, its button in the menu, and the script that its pages start. */
  frame?: { id: string; caption: string; icon: IconName; script: string };
  /**
   * `word` is the push message that announces news of the module. `refresh` is the page's function that fetches the
   * news. When a notification was tapped, `show` is called instead: it also opens the news, from whatever screen is on
   * view. It gets the notification's `about`.
   */
  push?: { word: AlertTarget['word']; refresh: string; show: string };
  /** The page's function for the push message "places": somebody has changed to another class, section or batch. */
  refreshPlaces?: string;
}

export const modules: Module[] = [
  // This is the shell. It has no frame, because it is the page around the frames.
  { name: 'Framework', folder: 'app', pages: { S: 'login', C: 'login' } },
  {
    name: 'Activity',
    folder: 'notification',
    pages: { S: 'index', C: 'coaching' },
    frame: { id: 'notification', caption: 'Erp', icon: 'activity', script: 'activity/index.ts' },
    push: { word: 'summary', refresh: 'rfshSumClick', show: 'showNews' },
    refreshPlaces: 'rfshPlaces',
  },
  {
    name: 'Community',
    folder: 'wall',
    pages: { S: 'index', C: 'index' },
    frame: { id: 'wall', caption: 'Share', icon: 'share', script: 'community/index.ts' },
    push: { word: 'share', refresh: 'rfshPollNot', show: 'showNews' },
  },
  {
    name: 'Chat',
    folder: 'chat',
    pages: { S: 'index', C: 'coaching' },
    frame: { id: 'Chat', caption: 'Chat', icon: 'chat', script: 'chat/main.ts' },
    push: { word: 'chat', refresh: 'rfshChtClick', show: 'showNews' },
    refreshPlaces: 'rfshPlaces',
  },
  {
    name: 'LMS',
    folder: 'lms',
    pages: { S: 'index', C: 'index' },
    frame: { id: 'elearn', caption: 'Learn', icon: 'learn', script: 'learning/index.ts' },
    refreshPlaces: 'rfshPlaces',
  },
  // The worksheets' pages have frames of their own; see `worksheets.ts`.
  { name: 'Worksheet', folder: 'tandrel', pages: { S: 'level', C: 'level' } },
];

/** The bottom menu, from left to right; "Setting" leads back to the account list. */
export const menuOrder = ['Community', 'Chat', 'LMS', 'Activity', 'Setting'];
