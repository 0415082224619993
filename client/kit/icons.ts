/** All icons of the app. They are lines in a square of 24 by 24, and have the colour of the text around them. */
import { html, type SVGTemplateResult, svg } from 'lit-html';

const paths = {
  back: 'M15 5l-7 7 7 7',
  next: 'M9 5l7 7-7 7',
  down: 'M5 9l7 7 7-7',
  close: 'M6 6l12 12M18 6L6 18',
  alert: 'M12 7v6M12 17v.1',
  info: 'M12 11v6M12 7v.1',
  erase: 'M9 5h11v14H9l-6-7zM12.500 9.500l5 5M17.500 9.500l-5 5',
  refresh: 'M20 11a8 8 0 1 0-2 6M20 5v6h-6',
  logout: 'M10 4H5v16h5M15 8l4 4-4 4M9 12h10',
  phone: 'M6 3h4l2 5-3 2a12 12 0 0 0 5 5l2-3 5 2v4a2 2 0 0 1-2 2A16 16 0 0 1 4 5a2 2 0 0 1 2-2',
  mail: 'M3 6h18v12H3zM3 7l9 7 9-7',
  place: 'M12 21s7-6 7-11a7 7 0 0 0-14 0c0 5 7 11 7 11zM12 12a2 2 0 1 0 0-4 2 2 0 0 0 0 4',
  /** The icon of the page "Share", not of a button that shares something. */
  share: 'M4 11l8-7 8 7v9h-5v-6H9v6H4z',
  chat: 'M4 5h16v11H10l-4 4v-4H4z',
  learn: 'M2 9l10-5 10 5-10 5zM6 11v5c0 2 12 2 12 0v-5',
  activity: 'M4 4h7v7H4zM13 4h7v7h-7zM4 13h7v7H4zM13 13h7v7h-7z',
  switch: 'M7 4L3 8l4 4M3 8h14M17 12l4 4-4 4M21 16H7',
  menu: 'M4 7h16M4 12h16M4 17h16',
  worksheet: 'M6 3h9l4 4v14H6zM9 11h7M9 15h7M14 3v5h5',
  more: 'M12 4.800a.700 .700 0 1 0 .010 0zM12 11.300a.700 .700 0 1 0 .010 0zM12 17.800a.700 .700 0 1 0 .010 0z',
  plus: 'M12 5v14M5 12h14',
  check: 'M5 13l4 4L19 7',
  edit: 'M4 20l1-5L16 4l4 4L9 19zM13.500 6.500l4 4',
  globe: 'M12 21a9 9 0 1 0 0-18 9 9 0 0 0 0 18zM3 12h18M12 3c-5 5-5 13 0 18M12 3c5 5 5 13 0 18',
  search: 'M11 18a7 7 0 1 0 0-14 7 7 0 0 0 0 14zM16 16l5 5',
  folder: 'M3 6h6l2 3h10v10H3z',
  calendar: 'M4 6h16v14H4zM4 10.500h16M8 3v5M16 3v5',
  people:
    'M9 11a3.500 3.500 0 1 0 0-7 3.500 3.500 0 0 0 0 7M3 20c0-8 12-8 12 0M16 4.500a3.500 3.500 0 0 1 0 6.500M18 14.500c2 .8 3 2.500 3 5.500',
  present: 'M10 11a3.500 3.500 0 1 0 0-7 3.500 3.500 0 0 0 0 7M4 20c0-8 9-8 11-3.500M14.500 19l2 2 4.500-4.500',
  notice: 'M4 10v4h4l9 4V6l-9 4zM8 14l1.500 6h3L11 15.500M20 10v4',
  pen: 'M4 20l1-4.500L16 4.500l3.500 3.500-11 11zM14 6.500l3.500 3.500',
  money: 'M6 4h12M6 8.500h12M6 13h3.500c6 0 6-9 0-9M8 13l7 7.500',
  book: 'M5 4h13v16H7a2 2 0 0 1-2-2zM5 18a2 2 0 0 1 2-2h11M9 8h5',
  ledger: 'M5 3h14v18H5zM9 8h6M9 12h6M9 16h3',
  clock: 'M12 21a9 9 0 1 0 0-18 9 9 0 0 0 0 18M12 7v5l3.500 2',
  lock: 'M5 11h14v10H5zM8 11V8a4 4 0 0 1 8 0v3M12 15v2',
  ticket: 'M3 7h18v3.500a1.500 1.500 0 0 0 0 3V17H3v-3.500a1.500 1.500 0 0 0 0-3zM14 7v2M14 11v2M14 15v2',
  question: 'M12 21a9 9 0 1 0 0-18 9 9 0 0 0 0 18M9.500 9.500c0-3.500 5-3 5 0 0 2-2.500 2-2.500 4M12 16.500v.1',
  bell: 'M6 17V11a6 6 0 0 1 12 0v6l1.500 1.500h-15zM10 21h4',
  attach: 'M20 11l-8.500 8.500a5 5 0 0 1-7-7L13 4a3.500 3.500 0 0 1 5 5l-8.500 8.500a2 2 0 0 1-3-3L14 7',
  camera: 'M3 7h4l2-3h6l2 3h4v13H3zM12 17a4 4 0 1 0 0-8 4 4 0 0 0 0 8',
  picture: 'M3 5h18v14H3zM3 16l5-5 4 4 3-3 6 6M15.500 9.500v.1',
  file: 'M6 3h8l5 5v13H6zM14 3v5h5',
  microphone: 'M12 15a3 3 0 0 0 3-3V6a3 3 0 0 0-6 0v6a3 3 0 0 0 3 3zM6 11v1a6 6 0 0 0 12 0v-1M12 18v3',
  play: 'M8 5l11 7-11 7z',
  film: 'M3 5h18v14H3zM10 9l5 3-5 3z',
  stop: 'M7 7h10v10H7z',
  download: 'M12 4v11M7 11l5 5 5-5M5 20h14',
  upload: 'M12 15V4M7.500 8.500L12 4l4.500 4.500M6 12v8h12v-8',
  send: 'M4 12L20 4l-4 16-5-6zM11 14l9-10',
  reply: 'M10 6l-6 5 6 5v-3c5 0 8 1.500 10 5 0-6-4-9-10-9z',
  bin: 'M4 7h16M9 7V4h6v3M6.500 7l1 13h9l1-13M10 11v5M14 11v5',
  addPerson: 'M10 11a3.500 3.500 0 1 0 0-7 3.500 3.500 0 0 0 0 7M4 20c0-8 12-8 12 0M19 8v6M16 11h6',
  star: 'M12 3.500l2.600 5.400 5.900.800-4.300 4.100 1 5.900-5.200-2.800-5.200 2.800 1-5.900-4.300-4.100 5.900-.800z',
  like: 'M7 11v9H3v-9zM7 11l4-8c2 0 3 1.200 3 3l-.600 4H19a2 2 0 0 1 2 2.400l-1.200 6a2 2 0 0 1-2 1.600H7',
  heart: 'M12 20.500C5 15 3 12 3 9a4.700 4.700 0 0 1 9-2 4.700 4.700 0 0 1 9 2c0 3-2 6-9 11.500z',
} as const;
export type IconName = keyof typeof paths;

const drawings = new Map<IconName, SVGTemplateResult>();
/** Screen readers skip icons, so a button that has only an icon needs an `aria-label`. */
export function icon(name: IconName) {
  let drawing = drawings.get(name);
  if (!drawing) {
    drawing = svg`<path d=${paths[name]} />`;
    drawings.set(name, drawing);
  }
  return html`<svg class="icon" viewBox="0 0 24 24" aria-hidden="true">${drawing}</svg>`;
}
