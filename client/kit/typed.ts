/** What an event of a field brings. */
export const typed = (event: Event) => (event.target as HTMLInputElement).value;
export const ticked = (event: Event) => (event.target as HTMLInputElement).checked;
