/**
 * A screen that finds: the field stands in the place of the title and has the focus.
 *
 *   go(searchScreen({ hint: 'search ...', changed: text => look(text), view: () => results() }))
 */
import { html } from 'lit-html';
import { live } from 'lit-html/directives/live.js';
import { drawn, store } from './draw.ts';
import type { Screen } from './screens.ts';

interface SearchScreen extends Partial<Screen> {
  hint: string;
  changed(text: string): unknown;
  view: Screen['view'];
}
export function searchScreen({ hint, changed, ...screen }: SearchScreen): Screen {
  const state = store({ text: '' });
  void drawn().then(() => document.querySelector<HTMLInputElement>('.screen:not(.covered) .search')?.focus());
  return {
    title: 'Search',
    heading: () => html`<input class="search" type="search" aria-label="Search" placeholder=${hint} autocomplete="off"
      .value=${live(state.text)} @input=${(event: Event) => {
        state.text = (event.target as HTMLInputElement).value;
        changed(state.text);
      }}>`,
    ...screen,
  };
}
