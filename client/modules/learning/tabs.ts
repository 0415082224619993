/**
 * The tabs of a screen. Each person gets the tabs that the person's rights allow; if that is only one, there is no tab
 * bar. The code of a tab is loaded together with the screen.
 *
 *   const tabs = createTabs<SubjectTests>([
 *     { name: 'chapters', label: 'Chapter', right: 'anyone', load: async () => chaptersView },
 *   ]);
 *   await tabs.start(`subject ${subject.id}`);   // then tabs.view(subject) in the screen's view
 */
import { html, type TemplateResult } from 'lit-html';
import { store } from '../../kit/draw.ts';
import { tabBar } from '../../kit/tabs.ts';
import { isOffered, type RestrictedItem } from './rights.ts';

/** Draws the content of a tab. `record` is what the screen shows, such as the open subject. */
type View<OpenRecord> = (record: OpenRecord) => TemplateResult;
interface Tab<OpenRecord> extends RestrictedItem {
  /** Loads the tab's code and returns its view. Called again for each tap on the tab, which may then read new records. */
  load(): Promise<View<OpenRecord>>;
  /** Whether the open record has this tab. Few records have such a tab, so it is loaded only when it is tapped. */
  when?(record: OpenRecord): boolean;
}

/** The key under which the web edition stores the open tab of an open record, so that a reload opens it again. */
const tabKey = (record: string) => `tab ${record}`;

export function createTabs<OpenRecord = void>(entries: readonly Tab<OpenRecord>[]) {
  const state = store({
    /** The name of the tab that was tapped. Empty until then: the first tab is open. */
    tappedName: '',
    /** The views of the tabs that have loaded, by the names of the tabs. */
    views: {} as Record<string, View<OpenRecord>>,
  });
  /** The record for which `start` was called. */
  let openRecord = '';
  const offeredTabs = () => entries.filter(isOffered);
  async function loadTab(tab: Tab<OpenRecord>) {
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
    /** Loads the tabs for a subject or chapter, and opens the first one. A reload opens the same tab again. */
    async start(record: string) {
      openRecord = record;
      state.tappedName = (WEB && sessionStorage.getItem(tabKey(record))) || '';
      const tabBefore = entries.find(({ name }) => name === state.tappedName);
      await Promise.all([loadAll(), tabBefore?.when && loadTab(tabBefore)]);
    },
    /** Has to be called when the subject or chapter is closed. The next time it begins with its first tab. */
    end() {
      if (WEB) sessionStorage.removeItem(tabKey(openRecord));
    },
    view(record: OpenRecord) {
      const tabs = offeredTabs().filter(({ when }) => !when || when(record));
      const current = tabs.find(({ name }) => name === state.tappedName) ?? tabs[0];
      const openTab = (tab: Tab<OpenRecord>) => {
        state.tappedName = tab.name;
        if (WEB && openRecord) sessionStorage.setItem(tabKey(openRecord), tab.name);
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
