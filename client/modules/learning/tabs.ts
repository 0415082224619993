/** Tabs from the table of entries: what each shows is loaded with the screen. One tab alone needs no strip. */
import { html } from 'lit-html';
import { store } from '../../kit/draw.ts';
import { tabBar } from '../../kit/tabs.ts';
import { type Places, shown, type TabEntry, type View } from './entries.ts';

export function createTabs<Place extends keyof Places>(place: Place) {
  const state = store({ open: '', views: {} as Record<string, View<Place>> });
  const all = () => shown(place) as unknown as TabEntry<Place>[];
  async function load({ label, load }: TabEntry<Place>) {
    const view = await load();
    state.views = { ...state.views, [label]: view };
  }
  const loadAll = () => Promise.all(all().map(load));
  return {
    /** Loads what the tabs show. */
    load: loadAll,
    /** The same for something else: the first tab is open again. */
    start() {
      state.open = '';
      return loadAll();
    },
    view(place: Places[Place]) {
      const tabs = all();
      const current = tabs.find(({ label }) => label === state.open) ?? tabs[0];
      const labels = tabs.map(({ label }) => label);
      const open = (label: string) => {
        state.open = label;
        void load(tabs.find(tab => tab.label === label)!);
      };
      const strip = () => tabBar(labels, current?.label ?? '', open);
      return html`${tabs.length > 1 ? strip() : ''}
        <div class="tab" role=${tabs.length > 1 ? 'tabpanel' : 'group'} aria-label=${current?.label ?? ''}>${
          current && state.views[current.label]?.(place)
        }</div>`;
    },
  };
}
