/**
 * The editor of the institute's website: a list of its sections, each with a tick once it is filled in. People open it
 * from the modules "Share" and "Erp".
 */
import './website.css';
import { html } from 'lit-html';
import type { Tick } from '../../../contract/website.ts';
import { inBackground } from '../../kit/ask.ts';
import { icon } from '../../kit/icons.ts';
import { go, type Screen } from '../../kit/screens.ts';
import { showDesign } from './design.ts';
import { showFeatures } from './features.ts';
import {
  openAbout,
  openAdmission,
  openAim,
  openContact,
  openMessage1,
  openMessage2,
  openMission,
  openSocial,
  openVision,
} from './forms.ts';
import { showGallery } from './gallery.ts';
import { showBranches, showFranchise, showProgrammes } from './lists.ts';
import { isDone, loadTicks } from './server.ts';
import { addressRow } from './site.ts';
import { openSlider } from './slider.ts';

interface Section {
  label: string;
  /** The ticks that have to be set before the section counts as done. */
  ticks: readonly Tick[];
  oneTickIsEnough?: true;
  open(): unknown;
}
const tick = (done: boolean) =>
  html`<span class="done" role="img" aria-label=${done ? 'Done' : 'Missing'}>${done ? icon('check') : ''}</span>`;
const isFilledIn = ({ ticks, oneTickIsEnough }: Section) =>
  oneTickIsEnough ? ticks.some(isDone) : ticks.every(isDone);
const sectionRow = (section: Section) => html`<li><button class="row" @click=${section.open}>
  <span class="text"><b>${section.label}</b></span>${tick(isFilledIn(section))}${icon('next')}</button></li>`;
const listScreen = (title: string, sections: readonly Section[], viewAbove: () => unknown = () => ''): Screen => ({
  title,
  cssClass: 'website',
  hidesMenu: true,
  /** The reply to each save has the new ticks. They are loaded again here, because such a reply can get lost. */
  refresh: () => inBackground(loadTicks),
  view: () => html`${viewAbove()}<ul class="list" aria-label=${title}>${sections.map(sectionRow)}</ul>`,
});

const aboutUs = listScreen('About Us', [
  { label: 'About Us Content', ticks: ['about'], open: openAbout },
  { label: 'Aim', ticks: ['aim'], open: openAim },
  { label: 'Mission', ticks: ['mission'], open: openMission },
  { label: 'Vision', ticks: ['vision'], open: openVision },
]);
const whyUs = listScreen('Why Us', [
  { label: 'Message 1', ticks: ['message1'], open: openMessage1 },
  { label: 'Message 2', ticks: ['message2'], open: openMessage2 },
]);
const website = listScreen(
  'Website',
  [
    { label: 'Home Slider', ticks: ['slide'], open: openSlider },
    { label: 'About Us', ticks: ['about', 'aim', 'mission', 'vision'], open: () => go(aboutUs) },
    { label: 'Why Us', ticks: ['message1', 'message2'], oneTickIsEnough: true, open: () => go(whyUs) },
    // Offices know the section by this spelling.
    { label: 'Our Programms', ticks: ['programme.content'], open: showProgrammes },
    { label: 'Admission', ticks: ['admission.content'], open: openAdmission },
    { label: 'Picture Gallery', ticks: ['album'], open: showGallery },
    { label: 'Features', ticks: ['feature'], open: showFeatures },
    // The texts about the franchise are called details.
    { label: 'Franchise', ticks: ['detail'], open: showFranchise },
    { label: 'Branches', ticks: ['branch'], open: showBranches },
    { label: 'Social', ticks: ['social'], open: openSocial },
    { label: 'Contact Us', ticks: ['contact'], open: openContact },
    { label: 'Design', ticks: ['design'], open: showDesign },
  ],
  addressRow,
);
export async function showWebsite() {
  if (await loadTicks()) go(website);
}
