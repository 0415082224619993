/**
 * The tabs of a screen, each for those who have its right: what it shows is loaded with the screen. One tab alone needs
 * no strip.
 *
 *   const tabs = createTabs<OpenSubject>([
 *     { name: 'chapters', label: 'Chapter', right: 'anyone', load: async () => chaptersView },
 *   ]);
 *   await tabs.start();   // then tabs.view(subject) in the screen's view
 */
import { html, type TemplateResult } from 'lit-html';
import { store } from '../../kit/draw.ts';
import { tabBar } from '../../kit/tabs.ts';
import { type Entry, isOffered } from './rights.ts';

/** Draws what is open where the tab stands. */
type View<Open> = (open: Open) => TemplateResult;
interface Tab<Open> extends Entry {
  load(): Promise<View<Open>>;
  /** Whether what is open has this tab. Such a tab is loaded when it is tapped, because few have it. */
  when?(open: Open): boolean;
}

export function createTabs<Open = void>(entries: readonly Tab<Open>[]) {
  const state = store({ open: '', views: {} as Record<string, View<Open>> });
  const all = () => entries.filter(isOffered);
  async function load({ name, load }: Tab<Open>) {
    const view = await load();
    state.views = { ...state.views, [name]: view };
  }
  const loadAll = () =>
    Promise.all(
      all()
        .filter(({ when }) => !when)
        .map(load),
    );
  return {
    /** Loads what the tabs show. */
    load: loadAll,
    /** The same for another subject or chapter: its first tab is open. */
    start() {
      state.open = '';
      return loadAll();
    },
    view(place: Open) {
      const tabs = all().filter(({ when }) => when?.(place) ?? true);
      const current = tabs.find(({ name }) => name === state.open) ?? tabs[0];
      const open = (tab: Tab<Open>) => {
        state.open = tab.name;
        void load(tab);
      };
      const strip = () => tabBar(tabs, current!, open, ({ label }) => label);
      return html`${tabs.length > 1 ? strip() : ''}
        <div class="tab" role=${tabs.length > 1 ? 'tabpanel' : 'group'} aria-label=${current?.label ?? ''}>${
          current && state.views[current.name]?.(place)
        }</div>`;
    },
  };
}
