/** What each module's pages, frame, folder and push word are called, for whoever looks for them from outside. */
import type { OrgType } from '../../contract/records.ts';
import type { AlertPlace } from '../../contract/topics.ts';
import type { IconName } from '../kit/icons.ts';

export interface Module {
  /** As the update service and the shell's frames call the module. */
  name: string;
  /** The folder under the data root. */
  folder: string;
  /** The start page for each kind of institute. */
  pages: Record<OrgType, string>;
  /** The frame, what the menu shows for it, and the script that the pages start from. */
  frame?: { id: string; caption: string; icon: IconName; script: string };
  /** The push word that announces news, the page's function that looks for them, and one that also shows them. */
  push?: { word: AlertPlace['word']; refresh: string; show?: string };
  /** The page's function for the push word "places": somebody has moved, and what the module shows depends on that. */
  places?: string;
}

export const modules: Module[] = [
  { name: 'Framework', folder: 'app', pages: { S: 'login', C: 'login' } },
  {
    name: 'Activity',
    folder: 'notification',
    pages: { S: 'index', C: 'coaching' },
    frame: { id: 'notification', caption: 'Erp', icon: 'activity', script: 'activity/index.ts' },
    push: { word: 'summary', refresh: 'rfshSumClick', show: 'showNews' },
    places: 'rfshPlaces',
  },
  {
    name: 'Community',
    folder: 'wall',
    pages: { S: 'index', C: 'index' },
    frame: { id: 'wall', caption: 'Share', icon: 'share', script: 'community/index.ts' },
    push: { word: 'share', refresh: 'rfshPollNot' },
  },
  {
    name: 'Chat',
    folder: 'chat',
    pages: { S: 'index', C: 'coaching' },
    frame: { id: 'Chat', caption: 'Chat', icon: 'chat', script: 'chat/main.ts' },
    push: { word: 'chat', refresh: 'rfshChtClick' },
    places: 'rfshPlaces',
  },
  {
    name: 'LMS',
    folder: 'lms',
    pages: { S: 'index', C: 'index' },
    frame: { id: 'elearn', caption: 'Learn', icon: 'learn', script: 'learning/index.ts' },
    places: 'rfshPlaces',
  },
  // The worksheets' pages have frames of their own; see `worksheets.ts`.
  { name: 'Worksheet', folder: 'tandrel', pages: { S: 'level', C: 'level' } },
];

/** The bottom menu, from left to right; "Setting" leads back to the account list. */
export const menu = ['Community', 'Chat', 'LMS', 'Activity', 'Setting'];
