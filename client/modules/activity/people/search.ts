/** The search for students and staff by a part of their name. */
import './people.css';
import { html } from 'lit-html';
import { roles } from '../../../../contract/records.ts';
import { type FoundPerson, profileService, searchLimit, sessionText } from '../../../../contract/services/people.ts';
import { serviceOf } from '../../../frame/server.ts';
import { askNewest } from '../../../kit/ask.ts';
import { avatar } from '../../../kit/avatar.ts';
import { store, wait } from '../../../kit/draw.ts';
import { noRows } from '../../../kit/no-rows.ts';
import { dial, recordRow } from '../../../kit/records.ts';
import { go, goHome } from '../../../kit/screens.ts';
import { searchScreen } from '../../../kit/search-screen.ts';
import { institute } from '../institute.ts';
import { openProfile } from './profile.ts';
import { placeLabelOf } from './student.ts';

const server = serviceOf(profileService);

/** `placeLabel` is the class and section, such as "7 - B". */
type OpenStudent = (student: FoundPerson, placeLabel: string) => unknown;
/** Opens a student's profile in place of the search, which `goHome` closes once the profile has loaded. */
const openFoundProfile: OpenStudent = (student, placeLabel) => openProfile({ ...student, placeLabel }, goHome);
/** The search waits this long after each letter, so that fast typing doesn't send a call for every letter. */
const typingMs = 80;

const isStudent = ({ role }: FoundPerson) => role === roles.student;
/** Only students can be opened: there is no profile of staff. */
const foundRow = (person: FoundPerson, open: OpenStudent) => {
  const { name, phones } = person;
  const phone = phones.split(',')[0];
  const placeLabel = placeLabelOf(person);
  return recordRow({
    title: name,
    note: isStudent(person) ? placeLabel : phone,
    beforeTitle: avatar(name),
    afterTitle: dial(name, phone),
    ...(isStudent(person) && { open: () => open(person, placeLabel) }),
  });
};

/** `open` is called when a student is tapped. */
export function searchPeople(open = openFoundProfile) {
  const state = store({ text: '', found: undefined as readonly FoundPerson[] | undefined });
  async function search(typed: string) {
    const text = typed.trim().toLowerCase();
    // Phones add a blank after a word that they suggest. It must not cancel the search that is running for this word.
    if (text === state.text && state.found) return;
    // Where no name contains "kumr", none contains "kumra". Any other text may find somebody, however long the answer takes.
    const mayFind = !text.startsWith(state.text);
    if (!text || (mayFind && !state.found?.length)) state.found = undefined;
    state.text = text;
    if (!text) return;
    await wait(typingMs);
    if (state.text !== text) return;
    // Before the home has loaded, no session is known. Then the server searches the current one.
    const session = sessionText(institute.session ?? { id: '', starts: '', ends: '' });
    const reply = await askNewest('people', options => server.search({ text, session }, options));
    // After a failure, the people whom the earlier text has found don't stay under the new one.
    if (state.text === text) state.found = reply?.people;
  }
  const list = (title: string, found: readonly FoundPerson[]) =>
    found.length
      ? html`<h2 class="section">${title}</h2>
          <ul class="list" aria-label=${title}>${found.map(person => foundRow(person, open))}</ul>`
      : '';
  go(
    searchScreen({
      placeholder: 'search ...',
      cssClass: 'people',
      onChange: search,
      view() {
        const { found } = state;
        if (!found) {
          return noRows('search', { text: 'Find students and staff', hint: 'Two letters of a name are enough.' });
        }
        if (!found.length) return noRows('search');
        const staff = found.filter(person => !isStudent(person));
        return html`${list('Employee List', staff)}${list('Student List', found.filter(isStudent))}
          ${found.length < searchLimit ? '' : html`<p class="more">There are more: write on to find them.</p>`}`;
      },
    }),
  );
}
