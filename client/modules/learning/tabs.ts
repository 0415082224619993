/**
 * The tabs of a screen. Each person gets the tabs that the person's rights allow; if that is only one, there is no tab
 * bar. The code of a tab is loaded together with the screen.
 *
 *   const tabs = createTabs<OpenSubject>([
 *     { name: 'chapters', label: 'Chapter', right: 'anyone', load: async () => chaptersView },
 *   ]);
 *   await tabs.load();   // then tabs.view(subject) in the screen's view
 */
import { html, type TemplateResult } from 'lit-html';
import { store } from '../../kit/draw.ts';
import { tabBar } from '../../kit/tabs.ts';
import { type Entry, isOffered } from './rights.ts';

/** Draws the content of a tab. `record` is what the screen shows, such as the open subject. */
type View<Open> = (record: Open) => TemplateResult;
interface Tab<Open> extends Entry {
  load(): Promise<View<Open>>;
  /** Whether the open record has this tab. Few records have such a tab, so it is loaded only when it is tapped. */
  when?(record: Open): boolean;
}

export function createTabs<Open = void>(entries: readonly Tab<Open>[]) {
  /** `open` is the name of the open tab, or empty for the first one. `views` has the views that have loaded. */
  const state = store({ open: '', views: {} as Record<string, View<Open>> });
  const offeredTabs = () => entries.filter(isOffered);
  async function loadTab(tab: Tab<Open>) {
    const view = await tab.load();
    state.views = { ...state.views, [tab.name]: view };
  }
  const loadAll = () =>
    Promise.all(
      offeredTabs()
        .filter(({ when }) => !when)
        .map(loadTab),
    );
  return {
    /** Loads the code of the tabs. */
    load: loadAll,
    /** Loads the tabs for another subject or chapter, and opens the first one. */
    start() {
      state.open = '';
      return loadAll();
    },
    view(record: Open) {
      const tabs = offeredTabs().filter(({ when }) => !when || when(record));
      const current = tabs.find(({ name }) => name === state.open) ?? tabs[0];
      const openTab = (tab: Tab<Open>) => {
        state.open = tab.name;
        void loadTab(tab);
      };
      const bar = () => tabBar(tabs, current!, openTab, ({ label }) => label);
      return html`${tabs.length > 1 ? bar() : ''}
        <div class="tab" role=${tabs.length > 1 ? 'tabpanel' : 'group'} aria-label=${current?.label ?? ''}>${
          current && state.views[current.name]?.(record)
        }</div>`;
    },
  };
}
