/** The website of the demo's Lakeside branch, with content in most sections. */
import { toStoredList } from '../../contract/attachments.ts';
import { roles } from '../../contract/records.ts';
import type { FormName } from '../../contract/website.ts';
import { addPart, savePart, type Texts } from '../domain/website.ts';
import { store } from '../store/store.ts';
import type { DemoBranches } from './classes.ts';
import { addDocument, addPicture } from './files.ts';

const texts: Partial<Record<FormName, Texts>> = {
  slider: { heading: 'School by the lake', subHeading: 'From the first song to the first experiment.' },
  about: {
    text: 'Lakeside is the younger of our two campuses: twelve classrooms, a library with a view of the water, and a garden that the children look after. Every teacher here knows every child by name.',
  },
  aim: { text: 'Every child leaves school each day knowing one thing more than in the morning.' },
  mission: { text: 'To teach well, to listen well, and to keep the promises that we make to parents.' },
  vision: { text: 'A neighbourhood in which every child reads with pleasure.' },
  message1: {
    title: 'Good morning at the gate',
    content:
      'I greet each child at the gate. It takes a quarter of an hour, and it is the most important meeting of my day.\n\nPlease visit us on any working day.',
  },
  admission: {
    requirements: 'Birth certificate, two photographs and the last report card.',
    content: 'Admission is open as long as there are places. Take the form with you; we answer within a week.',
  },
  social: { facebook: 'facebook.com/greenfield.example', twitter: '', linkedin: '', youtube: '' },
  contact: {
    phone: '040 555 2222',
    mail: 'lakeside@greenfield.example.org',
    days: 'Monday to Saturday, 8 am to 3 pm',
    line1: '3 Shore Street',
    line2: 'Hyderabad 500004',
  },
};
/** Each programme's title, age group, text and picture. */
const programmes = [
  ['Play Group', '2 to 3 years', 'Songs, sand and stories, with a helper for every five children.', 'garden'],
  ['Nursery', '3 to 4 years', 'Letters have sounds, numbers have friends, and every day has a story.', 'books'],
  ['KG', '4 to 5 years', 'The first little books, and experiments with ice, magnets and seeds.', 'rocket'],
] as const;
const features = ['A library with time to read in it every day', 'Science is done, not only read about', 'Safe buses'];
const pictures = ['garden', 'books', 'rocket', 'cup', 'forces'];

export function fillWebsite({ lakeside: branch }: DemoBranches) {
  /** The account of the branch's administrator, who has uploaded the files. */
  const { id: office } = store.one<{ id: number }>(
    `select id from account where branch = ? and role = '${roles.administrator}'`,
    branch,
  )!;
  const upload = (...names: string[]) => toStoredList(names.map(name => addPicture(office, 'WEBSITE', `${name}.jpg`)));
  /** Saves a part of a section. In a section that has only one part, its number is 1. */
  const save = (section: string, number: number, changes: Texts) => savePart({ branch, section, number }, changes);
  for (const [section, sectionTexts] of Object.entries(texts)) save(section, 1, sectionTexts);
  save('message1', 1, { files: upload('books') });
  save('admission', 1, {
    files: toStoredList([
      addDocument(office, 'WEBSITE', 'Admission form.pdf', ['Admission form', 'Name of the child:']),
    ]),
  });
  // "Harbour" is one of the `designs` in `contract/website.ts`.
  save('design', 1, { name: 'Harbour' });
  for (const [index, name] of pictures.entries()) save('slide', index + 1, { files: upload(name) });
  for (const [index, [title, age, content, picture]] of programmes.entries())
    save('programme', index + 1, { title, age, content, files: upload(picture) });
  for (const [index, text] of features.entries()) save('feature', index + 1, { text });
  addPart(branch, 'album', { name: 'Sports day', files: upload('cup', 'garden') });
}
