/** The suggestions of students: what the office reads, and the box in which a student writes. */
import { coachingBox, suggestionBox, suggestionService } from '../../contract/services/suggestions.ts';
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

/** How many letters a title and a text may have. */
const limits = { title: 120, text: 1000 };
const isLongEnough = (text: string) => text.length >= 5;
function addSuggestion(caller: Caller, sent: { title: string; text: string }) {
  const title = sent.title.trim();
  const text = sent.text.trim();
  if (!isLongEnough(title) || !isLongEnough(text)) return invalid;
  if (title.length > limits.title || text.length > limits.text) return invalid;
  suggest(caller, title, text);
  return {};
}
serve(suggestionBox, {
  suggestions: caller => ({
    suggestions: suggestionsBy(caller).map(({ time, ...suggestion }) => ({ ...suggestion, time: wireTime(time) })),
  }),
  addSuggestion,
});
serve(coachingBox, { addSuggestion });
