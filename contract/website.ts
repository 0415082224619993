/** What an institute says on its website: what each section asks for, and which texts make the ticks of the editor. */

/** As long as the rules of forms say: at least 1 character or none, and at most the last number. */
const message = [
  { name: 'title', label: "Principal's Message", rule: 'O_X_X_1_100' },
  { name: 'content', label: 'Content', placeholder: 'Content goes here', kind: 'area', rule: 'O_X_X_1_2500' },
] as const;
const text = (label: string) =>
  [{ name: 'text', label, placeholder: `${label} Content`, kind: 'area', rule: 'O_X_X_1_1000' }] as const;

export const forms = {
  slider: [
    { name: 'heading', label: 'Heading', rule: 'O_X_X_1_200' },
    { name: 'subHeading', label: 'Sub Heading', rule: 'O_X_X_1_200' },
  ],
  about: text('About Us'),
  aim: text('Aim'),
  mission: text('Mission'),
  vision: text('Vision'),
  message1: message,
  message2: message,
  programme: [
    { name: 'title', label: 'Name of Program', rule: 'O_X_X_1_100' },
    { name: 'age', label: 'Age Group', rule: 'O_X_X_1_50' },
    { name: 'content', label: 'Content', placeholder: 'Content Goes here', kind: 'area', rule: 'O_X_X_1_1000' },
  ],
  admission: [
    { name: 'requirements', label: 'Requirements', kind: 'area', rule: 'O_X_X_1_500' },
    { name: 'content', label: 'Content', kind: 'area', rule: 'O_X_X_1_500' },
  ],
  feature: [{ name: 'text', label: 'Add Feature', rule: 'O_X_X_1_200' }],
  album: [{ name: 'name', label: 'Add Gallery', rule: 'O_X_X_1_50' }],
  detail: [
    { name: 'heading', label: 'Heading', rule: 'O_X_X_1_500' },
    { name: 'content', label: 'Content', kind: 'area', rule: 'O_X_X_0_1000' },
  ],
  branch: [
    { name: 'name', label: 'Name', rule: 'O_X_X_1_50' },
    { name: 'phone', label: 'Mobile Number', rule: 'O_X_X_1_50' },
    { name: 'mail', label: 'Email ID', kind: 'mail', rule: 'O_X_X_1_100' },
    { name: 'days', label: 'Working Days', rule: 'O_X_X_1_100' },
    { name: 'line1', label: 'Address Line 1', rule: 'O_X_X_1_100' },
    { name: 'line2', label: 'Address Line 2', rule: 'O_X_X_0_100' },
    { name: 'map', label: 'Google Location', rule: 'O_X_X_0_500' },
  ],
  social: [
    { name: 'twitter', label: 'Twitter', rule: 'O_X_X_0_200' },
    { name: 'linkedin', label: 'Linkedin', rule: 'O_X_X_0_200' },
    { name: 'youtube', label: 'Youtube', rule: 'O_X_X_0_200' },
    { name: 'facebook', label: 'Facebook', rule: 'O_X_X_0_200' },
  ],
  contact: [
    { name: 'phone', label: 'Mobile Number', rule: 'O_X_X_1_50' },
    { name: 'mail', label: 'Email ID', kind: 'mail', rule: 'O_X_X_1_100' },
    { name: 'days', label: 'Working Days', rule: 'O_X_X_1_100' },
    { name: 'line1', label: 'Address Line 1', rule: 'O_X_X_1_100' },
    { name: 'line2', label: 'Address Line 2', rule: 'O_X_X_1_100' },
  ],
} as const;
export type Form = keyof typeof forms;

/**
 * The ticks in the order in which they travel, one letter each: a section, or a field that one of its parts must have.
 * Three places stand for programmes that share the first one's tick.
 */
export const ticks = [
  ...['slide', 'about', 'aim', 'mission', 'vision', 'message1', 'message2', 'programme.content', '', '', ''],
  ...['feature', 'admission.content', 'contact', 'album', 'social', 'design', 'detail', 'branch'],
] as const;
export type Tick = Exclude<(typeof ticks)[number], ''>;

export const mostSlides = 6;
export const mostFeatures = 10;
/** The looks that an institute can choose from, once. */
export const designs = ['Meadow', 'Harbour', 'Marigold'] as const;
export type Design = (typeof designs)[number];
