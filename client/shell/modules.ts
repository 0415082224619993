/** What pages, frames, folders and push words are called outside. Everywhere else a module bears the name people use. */
import type { OrgType } from '../../contract/records.ts';
import type { AlertPlace } from '../../contract/topics.ts';
import type { IconName } from '../kit/icons.ts';

export interface Module {
  /** Its name in the update service and in the shell's frame area. */
  name: string;
  /** Its folder under the data root. */
  folder: string;
  /** Its start page for each kind of institute. */
  pages: Record<OrgType, string>;
  /** Its frame, what the menu shows for it, and the script that its pages start from. */
  frame?: { id: string; caption: string; icon: IconName; script: string };
  /** The push word that refreshes it, the function that does, and one that also leads to the news. */
  push?: { word: AlertPlace['word']; refresh: string; show?: string };
  /** What it has depends on where people belong: looks for that anew when "places" comes. */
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
  // Its pages have frames of their own; see `worksheets.ts`.
  { name: 'Worksheet', folder: 'tandrel', pages: { S: 'level', C: 'level' } },
];

/** The bottom menu, from left to right; "Setting" leads back to the account list. */
export const menu = ['Community', 'Chat', 'LMS', 'Activity', 'Setting'];
