/** Arrow keys move through tabs and choices, as people with a keyboard expect. A choice is taken on the way. */
const steps: Record<string, number> = { ArrowLeft: -1, ArrowUp: -1, ArrowRight: 1, ArrowDown: 1 };

export function moveByArrow(event: KeyboardEvent) {
  const step = steps[event.key];
  const from = event.target as HTMLElement;
  const group = from.closest('[role=tablist], [role=radiogroup]');
  if (!step || !group || !from.matches('[role=tab], [role=radio]')) return;
  event.preventDefault();
  const all = [...group.querySelectorAll<HTMLElement>('[role=tab], [role=radio]')];
  const to = all.at((all.indexOf(from) + step) % all.length)!;
  to.focus();
  if (to.role === 'radio') to.click();
}
