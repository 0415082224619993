/** The one set of icons: strokes in a box of 24, in the colour of the text around them. */
import { html, type SVGTemplateResult, svg } from 'lit-html';

const paths = {
  back: 'M15 5l-7 7 7 7',
  next: 'M9 5l7 7-7 7',
  down: 'M5 9l7 7 7-7',
  close: 'M6 6l12 12M18 6L6 18',
  erase: 'M9 5h11v14H9l-6-7zM12.500 9.500l5 5M17.500 9.500l-5 5',
  refresh: 'M20 11a8 8 0 1 0-2 6M20 5v6h-6',
  logout: 'M10 4H5v16h5M15 8l4 4-4 4M9 12h10',
  phone: 'M6 3h4l2 5-3 2a12 12 0 0 0 5 5l2-3 5 2v4a2 2 0 0 1-2 2A16 16 0 0 1 4 5a2 2 0 0 1 2-2',
  mail: 'M3 6h18v12H3zM3 7l9 7 9-7',
  place: 'M12 21s7-6 7-11a7 7 0 0 0-14 0c0 5 7 11 7 11zM12 12a2 2 0 1 0 0-4 2 2 0 0 0 0 4',
  share: 'M4 11l8-7 8 7v9h-5v-6H9v6H4z',
  chat: 'M4 5h16v11H10l-4 4v-4H4z',
  learn: 'M2 9l10-5 10 5-10 5zM6 11v5c0 2 12 2 12 0v-5',
  activity: 'M4 4h7v7H4zM13 4h7v7h-7zM4 13h7v7H4zM13 13h7v7h-7z',
  switch: 'M7 4L3 8l4 4M3 8h14M17 12l4 4-4 4M21 16H7',
  menu: 'M4 7h16M4 12h16M4 17h16',
  worksheet: 'M6 3h9l4 4v14H6zM9 11h7M9 15h7M14 3v5h5',
  more: 'M12 5.500v.1M12 12v.1M12 18.500v.1',
  plus: 'M12 5v14M5 12h14',
  check: 'M5 13l4 4L19 7',
  search: 'M11 18a7 7 0 1 0 0-14 7 7 0 0 0 0 14zM16 16l5 5',
} as const;
export type IconName = keyof typeof paths;

const drawings = new Map<IconName, SVGTemplateResult>();
/** Icons are decoration: the control around them has the name. */
export function icon(name: IconName) {
  let drawing = drawings.get(name);
  if (!drawing) {
    drawing = svg`<path d=${paths[name]} />`;
    drawings.set(name, drawing);
  }
  return html`<svg class="icon" viewBox="0 0 24 24" aria-hidden="true">${drawing}</svg>`;
}
