/** The subjects of the worksheets, and the cards with which pages list them. */
import { html } from 'lit-html';
// These two files set `window.wrkshtArr`, the table of all worksheets, and `window.colordbarr`, that of the drawings.
import './catalogue.ts';
import './drawings.ts';
import { type CatalogueEntry, isColouring, kindName } from './entry.ts';

/** The topics of each subject, by the `cat` of their worksheets. */
const topics = {
  Mathematics: { count: 'Counting', add: 'Adding' },
  Drawing: { fish: 'Under water', flower: 'In the garden' },
};
export type Subject = keyof typeof topics;
export const subjects = Object.keys(topics) as Subject[];

export const topicOf = (subject: Subject, { cat }: CatalogueEntry) => (topics[subject] as Record<string, string>)[cat];
/** The worksheets of a subject, each as `[code, entry]`. */
export const sheetsOf = (subject: Subject) =>
  Object.entries(window.wrkshtArr!).filter(([, entry]) => topicOf(subject, entry));
/** "Colour the fish" or "Counting to 10" */
export const titleOf = (entry: CatalogueEntry) =>
  isColouring(entry) ? `Colour the ${entry.cat}` : `${kindName(entry)} to ${entry.level}`;

export const card = (title: string, note: string, picture: string, open: () => unknown) => html`<li>
  <button @click=${open}><img src=${picture} alt=""><b>${title}</b><small>${note}</small></button></li>`;
