/** The profile of a student: personal details, attendance and fees, with links to remarks, results and more. */
import './people.css';
import './profile.css';
import { html } from 'lit-html';
import { lastAbsence, presencePercentage } from '../../../../contract/days.ts';
import { roles } from '../../../../contract/records.ts';
import { avatar } from '../../../kit/avatar.ts';
import { dateText, schoolDay } from '../../../kit/dates.ts';
import { store } from '../../../kit/draw.ts';
import { previewAddress } from '../../../kit/files/addresses.ts';
import { icon } from '../../../kit/icons.ts';
import { createReading } from '../../../kit/reading.ts';
import { go } from '../../../kit/screens.ts';
import { genderName } from './details.ts';
import { facts } from './facts.ts';
import { feeCard, profileLinks } from './profile-links.ts';
import { showRemarks } from './remarks.ts';
import { readStudent, type Student, type StudentProfile } from './student.ts';

/** `isFull` is true after a tap on "Full Details". The list `students` has one row, with the details of the student. */
function personalDetails(
  { student, students: [details], siblings }: StudentProfile,
  isFull: boolean,
  showSibling: (sibling: Student) => unknown,
) {
  if (!details) return '';
  const { father, mother, phones } = details;
  const numbers = phones.split(',').filter(Boolean);
  return html`
    ${facts({ Name: student.name, Father: father, Mother: mother })}
    <div class="calls">${numbers.map(
      phone => html`<a class="chip" href="tel:${phone}">${icon('phone')}${phone}</a>`,
    )}</div>
    ${isFull ? html`${moreFacts(details)}${siblingButtons(siblings, showSibling)}` : ''}`;
}
const moreFacts = ({ registration, gender, bloodGroup, birth, address }: StudentProfile['students'][number]) =>
  facts({
    'Registration ID': registration,
    Gender: genderName(gender),
    'Blood Group': bloodGroup,
    'Date of Birth': dateText(birth),
    Address: address,
  });
const siblingButtons = (siblings: readonly Student[], showSibling: (sibling: Student) => unknown) =>
  siblings.length
    ? html`<h3>Sibling</h3><div class="calls">${siblings.map(
        sibling => html`<button class="chip" @click=${() => showSibling(sibling)}>${sibling.name}</button>`,
      )}</div>`
    : '';
function attendance({ attendance: days, attendanceStarts: starts }: StudentProfile) {
  const lastDay = starts && lastAbsence(days, starts, schoolDay());
  /** "95.0", or an empty text before any attendance was taken. */
  const percentage = presencePercentage(days, roles.student);
  // `lastDay` is a text such as "02-29". The year 2000, which isn't shown, had a 29th of February.
  const lastText = lastDay ? `Last Absent on ${dateText(`2000-${lastDay}`, 'dd Mmm')}` : 'No absents';
  return html`<div class="card line">${icon('present')}
    <span><b>${lastText}</b></span>
    ${percentage ? html`<span class="tag">${percentage} %</span>` : ''}</div>`;
}

/** `beforeOpening` is called once the profile has loaded. The search closes itself in this function. */
export async function openProfile(student: Student, beforeOpening?: () => void) {
  /** Whether "Full Details" are shown. They stay open when a sibling's profile takes the place of this one. */
  const state = store({ isFull: false });
  const reading = createReading<StudentProfile>();
  /** Loads the profile of the student, and later that of a sibling, into this screen. */
  const show = (shownStudent: Student) => reading.read(() => readStudent(shownStudent));
  if (!(await show(student))) return;
  beforeOpening?.();
  go({
    title: () => reading.value!.student.name,
    cssClass: 'profile',
    view() {
      const profile = reading.value!;
      const { student, promoted } = profile;
      const { isFull } = state;
      const details = profile.students[0];
      // A student who was promoted pays fees in the later session, not in the one of this profile.
      const fees = promoted ? '' : feeCard(student, details?.balance ?? '0');
      return html`
        <section class="card">
          <header>${avatar(student.name, details?.photo && previewAddress(details.photo))}
            <div><h2>Personal Details</h2>${student.placeLabel ?? ''}</div></header>
          ${personalDetails(profile, isFull, show)}
          <div class="answers">
            <button class="main soft" aria-expanded=${isFull} @click=${() => {
              state.isFull = !isFull;
            }}>Full Details</button>
            <button class="main soft" @click=${() => showRemarks(student)}>Remark</button>
          </div>
        </section>
        ${attendance(profile)}
        ${fees}
        <ul class="list">${profileLinks.map(
          ({ label, open }) =>
            html`<li><button class="row" @click=${() => open(student)}>
              <span class="text"><b>${label}</b></span>${icon('next')}</button></li>`,
        )}</ul>`;
    },
  });
}
