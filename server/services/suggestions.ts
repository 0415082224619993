/** The suggestions of students: what the office reads, and the box in which a student writes. */
import { coachingSuggestionBox, suggestionBox, suggestionService } from '../../contract/services/suggestions.ts';
import type { Caller } from '../domain/accounts.ts';
import { wireTime } from '../domain/clock.ts';
import { invalid } from '../domain/refusals.ts';
import { countSuggestions, suggest, suggestionsBy, suggestionsTo } from '../domain/suggestions.ts';
import { serve } from '../remoting.ts';

serve(suggestionService, {
  count: (caller, { session }) => ({ count: countSuggestions(caller, session) }),
  suggestions: (caller, { session, ...page }) => ({
    rows: suggestionsTo(caller, session, page).map(({ time, ...row }) => ({
      ...row,
      date: wireTime(time),
    })),
  }),
});

const hasLength = (text: string, shortest: number, longest: number) =>
  text.length >= shortest && text.length <= longest;
function addSuggestion(caller: Caller, sent: { title: string; text: string }) {
  const title = sent.title.trim();
  const text = sent.text.trim();
  if (!hasLength(title, 5, 120) || !hasLength(text, 5, 1000)) return invalid;
  suggest(caller, title, text);
  return {};
}
serve(suggestionBox, {
  suggestions: caller => ({
    suggestions: suggestionsBy(caller).map(({ time, ...suggestion }) => ({ ...suggestion, time: wireTime(time) })),
  }),
  addSuggestion,
});
serve(coachingSuggestionBox, { addSuggestion });
