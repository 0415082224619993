/** The sections of an institute's website: the form of each, and the ticks at sections that are filled in. */
import { text, webPage } from './rules.ts';
import { yesOrNoLetter } from './wire.ts';

/** The form of each message of the principal. */
const message = [
  { name: 'title', label: "Principal's Message", rule: text(1, 100) },
  { name: 'content', label: 'Content', placeholder: 'Content goes here', kind: 'area', rule: text(1, 2500) },
] as const;
/** The form of a section with a single text. */
const longText = (label: string) =>
  [{ name: 'text', label, placeholder: `${label} Content`, kind: 'area', rule: text(1, 1000) }] as const;

/** The fields of each section, and how long their texts may be. */
export const forms = {
  /** The headings over the slides. The slides themselves are pictures, and have the tick "slide". */
  slider: [
    { name: 'heading', label: 'Heading', rule: text(1, 200) },
    { name: 'subHeading', label: 'Sub Heading', rule: text(1, 200) },
  ],
  about: longText('About Us'),
  aim: longText('Aim'),
  mission: longText('Mission'),
  vision: longText('Vision'),
  message1: message,
  message2: message,
  programme: [
    { name: 'title', label: 'Name of Program', rule: text(1, 100) },
    { name: 'age', label: 'Age Group', rule: text(1, 50) },
    { name: 'content', label: 'Content', placeholder: 'Content Goes here', kind: 'area', rule: text(1, 1000) },
  ],
  admission: [
    { name: 'requirements', label: 'Requirements', kind: 'area', rule: text(1, 500) },
    { name: 'content', label: 'Content', kind: 'area', rule: text(1, 500) },
  ],
  feature: [{ name: 'text', label: 'Add Feature', rule: text(1, 200) }],
  album: [{ name: 'name', label: 'Add Gallery', rule: text(1, 50) }],
  /** A text about the franchise. */
  detail: [
    { name: 'heading', label: 'Heading', rule: text(1, 500) },
    { name: 'content', label: 'Content', kind: 'area', rule: text(0, 1000) },
  ],
  branch: [
    { name: 'name', label: 'Name', rule: text(1, 50) },
    { name: 'phone', label: 'Mobile Number', rule: text(1, 50) },
    { name: 'mail', label: 'Email ID', kind: 'mail', rule: text(1, 100) },
    { name: 'days', label: 'Working Days', rule: text(1, 100) },
    { name: 'line1', label: 'Address Line 1', rule: text(1, 100) },
    { name: 'line2', label: 'Address Line 2', rule: text(0, 100) },
    { name: 'map', label: 'Google Location', rule: webPage(0, 500) },
  ],
  social: [
    { name: 'twitter', label: 'Twitter', rule: webPage(0, 200) },
    { name: 'linkedin', label: 'Linkedin', rule: webPage(0, 200) },
    { name: 'youtube', label: 'Youtube', rule: webPage(0, 200) },
    { name: 'facebook', label: 'Facebook', rule: webPage(0, 200) },
  ],
  contact: [
    { name: 'phone', label: 'Mobile Number', rule: text(1, 50) },
    { name: 'mail', label: 'Email ID', kind: 'mail', rule: text(1, 100) },
    { name: 'days', label: 'Working Days', rule: text(1, 100) },
    { name: 'line1', label: 'Address Line 1', rule: text(1, 100) },
    { name: 'line2', label: 'Address Line 2', rule: text(1, 100) },
  ],
} as const;
export type FormName = keyof typeof forms;

/**
 * The ticks that the editor shows. "about" is set once something is in this section, and "admission.content" once the
 * field `content` of the section is filled in. The ticks travel as one text, with "Y" or "N" for each in this order. The
 * places without a name are always "N": they belonged to single programmes, which share one tick.
 */
export const ticks = [
  'slide',
  'about',
  'aim',
  'mission',
  'vision',
  'message1',
  'message2',
  'programme.content',
  '',
  '',
  '',
  'feature',
  'admission.content',
  'contact',
  'album',
  'social',
  'design',
  'detail',
  'branch',
] as const;
export type Tick = Exclude<(typeof ticks)[number], ''>;
/** Writes the text "YNN..." from the ticks that are set. */
export const toTicks = (isDone: (tick: Tick) => boolean) =>
  ticks.map(tick => yesOrNoLetter(tick !== '' && isDone(tick))).join('');
/** Reads from the text "YNN..." which ticks are set. */
export const readTicks = (letters: string): ReadonlySet<string> =>
  new Set(ticks.filter((_, index) => letters[index] === 'Y'));

export const mostSlides = 6;
export const mostFeatures = 10;
/** The designs that an institute can choose from. Its choice is final. */
export const designs = ['Meadow', 'Harbour', 'Marigold'] as const;
export type Design = (typeof designs)[number];
