/**
 * The first screen of the learning page: the counters of questions, assignments and exams, and tabs with the subjects
 * and batches.
 */
import { html, type TemplateResult } from 'lit-html';
import { orgTypes } from '../../../../contract/records.ts';
import { accountIfSeveral, isStudent } from '../../../frame/session.ts';
import { store } from '../../../kit/draw.ts';
import type { Screen } from '../../../kit/screens.ts';
import { menuOfSubjects, reopenSubject, showSubjects } from '../courses/subject-list.ts';
import { loadMissing } from '../courses/subjects.ts';
import { may } from '../rights.ts';
import { createTabs } from '../tabs.ts';
import { counters, countersView } from './counters.ts';
import { moreView, showImport } from './more.ts';
import { loadStats } from './stats.ts';

const tabs = createTabs([
  { name: 'subjects', label: 'Subject', right: 'anyone', load: async () => showSubjects() },
  {
    name: 'batches',
    label: 'Batch',
    right: 'staff',
    only: orgTypes.coaching,
    load: async () => (await import('../courses/batches.ts')).loadBatches(),
  },
  { name: 'more', label: 'More', right: 'admin', load: async () => moreView },
]);
/** The search is loaded when it is first shown, because few institutes have it. */
const loaded = store({ search: undefined as (() => TemplateResult) | undefined });
async function loadSearch() {
  loaded.search = (await import('./search.ts')).searchView;
}
function searchWhenLoaded() {
  if (!loaded.search) void loadSearch();
  return loaded.search?.();
}

export const home: Screen = {
  title: 'LMS',
  cssClass: 'home',
  subtitle: accountIfSeveral,
  corner: () => ({ label: 'Refresh', icon: 'refresh', run: startHome }),
  view: () =>
    html`${countersView()}${isStudent && window.OVConfig.learnSearch ? searchWhenLoaded() : ''}${tabs.view()}`,
  // Opens the subject again that was open before a reload.
  ...(WEB && { reopen: reopenSubject }),
};
/**
 * The items of the menu that stands beside the screens in a wide window. Administrators see Home, Q&A, Import,
 * Assignment and Assessment. Students see Home, their subjects, Assignment and Assessment.
 */
export function menu() {
  // Each counter is an entry too, and opens the same list. For administrators the first one is Q&A.
  const [firstCounter, ...otherCounters] = counters();
  return [
    // The menu returns to the first screen before it opens any entry, so the function `open` has nothing to do.
    { name: 'home', label: 'Home', open() {}, isShown: () => true },
    ...menuOfSubjects(),
    ...(firstCounter ? [firstCounter] : []),
    ...(may('admin') ? [{ name: 'import', label: 'Import', open: showImport }] : []),
    ...otherCounters,
  ];
}
export async function startHome() {
  await Promise.all([tabs.load(), loadStats()]);
  // `loadStats` tries again until there is a connection, so subjects that could not be loaded before can be loaded now.
  await loadMissing();
}
