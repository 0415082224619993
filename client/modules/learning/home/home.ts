/** The first screen: what waits, and the way to the subjects. */
import { html, type TemplateResult } from 'lit-html';
import { isStudent } from '../../../frame/session.ts';
import { store } from '../../../kit/draw.ts';
import type { Screen } from '../../../kit/screens.ts';
import { ownSubjects, reopenSubject, showSubjects } from '../courses/subject-list.ts';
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
    only: 'C',
    load: async () => (await import('../courses/batches.ts')).loadBatches(),
  },
  { name: 'more', label: 'More', right: 'admin', load: async () => moreView },
]);
const extra = store({ search: undefined as (() => TemplateResult) | undefined });
function search() {
  if (!extra.search)
    void import('./search.ts').then(({ searchView }) => {
      extra.search = searchView;
    });
  return extra.search?.();
}

export const home: Screen = {
  title: 'LMS',
  look: 'home',
  corner: () => ({ label: 'Refresh', icon: 'refresh', run: startHome }),
  view: () => html`${countersView()}${isStudent && window.OVConfig.learnSearch ? search() : ''}${tabs.view()}`,
  ...(WEB && { reopen: reopenSubject }),
};
/** For students also what they learn. */
export function menu() {
  const [first, ...others] = counters();
  return [
    { name: 'home', label: 'Home', open() {}, isShown: () => true },
    ...ownSubjects(),
    ...(first ? [first] : []),
    ...(may('admin') ? [{ name: 'import', label: 'Import', open: showImport }] : []),
    ...others,
  ];
}
export async function startHome() {
  await Promise.all([tabs.load(), loadStats()]);
  // The figures are asked for until they come: a list that failed beside them can come now too.
  await loadMissing();
}
