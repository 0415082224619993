/**
 * "My Profile": what the institute knows about the person. Here people change their photo, confirm their second phone
 * number and remove their mail address.
 */
import { communityService } from '../../../../contract/services/community.ts';
import './people.css';
import { html } from 'lit-html';
import { uploadModules } from '../../../../contract/files.ts';
import { type Profile, peopleService } from '../../../../contract/services/people.ts';
import { serviceOf } from '../../../frame/server.ts';
import { account, isSchool, isStudent } from '../../../frame/session.ts';
import { ask } from '../../../kit/ask.ts';
import { dateText } from '../../../kit/dates.ts';
import { store } from '../../../kit/draw.ts';
import { texts } from '../../../kit/messages.ts';
import { askSure, go, type Screen } from '../../../kit/screens.ts';
import { genderName } from './details.ts';
import { facts } from './facts.ts';
import { portrait } from './member.ts';
import { saveWithProof } from './own-number.ts';

const server = serviceOf(peopleService);
const community = serviceOf(communityService);

const state = store({ profile: undefined as Profile | undefined });

/** `other` is the second phone number. */
function factsOf({ name, phone, other, mail, place, registration, ...details }: Profile) {
  const contact = { Name: name, 'Ph No.': phone, 'Alt No.': other, Email: mail };
  if (!isSchool) return contact;
  return {
    ...contact,
    ...(isStudent && { 'Class - Section': place }),
    [isStudent ? 'Admission ID' : 'Emp ID']: registration,
    'Mother Name': details.mother,
    'Father Name': details.father,
    DOB: dateText(details.birth),
    Gender: genderName(details.gender),
    Address: details.address,
    'Blood Group': details.bloodGroup,
  };
}

/**
 * Confirms the second phone number. From then on one-time passwords are also sent to this number, so that somebody who
 * has lost a phone can sign in.
 */
async function proveOther(profile: Profile) {
  const call = (code?: string) => server.proveOther({ code });
  const purpose = 'to get your one-time passwords there too';
  const saved = await saveWithProof(profile.other!, call, { title: 'Alt No.', purpose });
  if (saved) state.profile = { ...profile, unproved: null };
}

async function removeMail(profile: Profile) {
  const question = `Remove ${profile.mail}: notices and one-time passwords go there no more`;
  if (!(await askSure(question, { danger: true }))) return;
  // An empty address removes the stored one. The server ignores the other two values.
  const call = community.changeOwnMail({ email: '', alternate: '', person: '' });
  if (await ask(call, { successText: texts.updated })) state.profile = { ...profile, mail: null };
}

const button = (label: string, cssClass: string, run: () => unknown) =>
  html`<div class="answers"><button class=${cssClass} @click=${run}>${label}</button></div>`;

const screen: Screen = {
  title: 'My Profile',
  cssClass: 'people',
  view() {
    const profile = state.profile!;
    const { name, photo } = profile;
    return html`${portrait(
      { id: account.member, name, photo },
      isStudent ? uploadModules.studentPhoto : uploadModules.staffPhoto,
      photo => {
        state.profile = { ...profile, photo };
      },
    )}<div class="card">${facts(factsOf(profile))}
      ${profile.unproved ? button('Confirm Alt No.', 'main soft', () => proveOther(profile)) : ''}
      ${profile.mail ? button('Remove Email', 'quiet', () => removeMail(profile)) : ''}</div>`;
  },
};
export async function showOwnProfile() {
  const reply = await ask(server.profile(), { coversPage: true });
  if (!reply?.people[0]) return;
  state.profile = reply.people[0];
  go(screen);
}
