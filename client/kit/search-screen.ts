/**
 * A screen for a search. The search box stands in place of the title and has the focus.
 *
 *   go(searchScreen({ placeholder: 'search ...', onChange: text => search(text), view: () => results() }))
 */
import { drawn, store } from './draw.ts';
import type { Screen } from './screens.ts';
import { searchBox } from './search.ts';

interface SearchScreen extends Partial<Screen> {
  /** The placeholder of the search box. */
  placeholder: string;
  /** Called with the typed text after every change. */
  onChange(text: string): unknown;
  view: Screen['view'];
}
export function searchScreen({ placeholder, onChange, ...screen }: SearchScreen): Screen {
  const state = store({ text: '' });
  // The caller opens this screen at once, so the search box is there as soon as the page is drawn again.
  void drawn().then(() => document.querySelector<HTMLInputElement>('.screen:not(.covered) .search')?.focus());
  return {
    title: 'Search',
    heading: () =>
      searchBox(
        'Search',
        state.text,
        text => {
          state.text = text;
          onChange(text);
        },
        placeholder,
      ),
    ...screen,
  };
}
