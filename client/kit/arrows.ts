/** Arrow keys move the focus through tabs and radio buttons, as people with a keyboard expect. */
const steps: Record<string, number> = { ArrowLeft: -1, ArrowUp: -1, ArrowRight: 1, ArrowDown: 1 };

export function moveByArrow(event: KeyboardEvent) {
  const step = steps[event.key];
  const from = event.target as HTMLElement;
  const group = from.closest('[role=tablist], [role=radiogroup]');
  if (!step || !group || !from.matches('[role=tab], [role=radio]')) return;
  event.preventDefault();
  const choices = [...group.querySelectorAll<HTMLElement>('[role=tab], [role=radio]')];
  // From the last one the focus goes to the first, and from the first to the last, which is `at(-1)`.
  const to = choices.at((choices.indexOf(from) + step) % choices.length)!;
  to.focus();
  // A radio button that gets the focus is also chosen. A tab opens when the person presses Enter.
  if (to.role === 'radio') to.click();
}
