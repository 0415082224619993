/** The text or the tick of the field that an event comes from. */
export const typed = (event: Event) => (event.target as HTMLInputElement).value;
export const ticked = (event: Event) => (event.target as HTMLInputElement).checked;
