/** The first thing that visitors see: two headings and up to six pictures. */
import { html } from 'lit-html';
import { joinHeadings, readHeadings, seenFile } from '../../../contract/services/website.ts';
import { mostSlides } from '../../../contract/website.ts';
import { store } from '../../kit/draw.ts';
import { formSection } from './form-section.ts';
import { pictureButton } from './pictures.ts';
import { server } from './server.ts';

const slideNumbers = Array.from({ length: mostSlides }, (_, index) => index + 1);
/**
 * The picture of each slide, as a stored list of one file. The server's reply names the pictures "f1" to "f6", but calls
 * name the slides "s1" to "s6".
 */
const slides = store({} as Record<string, string | null>);
/** Saving a picture also saves the headings, if the person has changed them. */
const slideView = (number: number, saveTexts: () => Promise<void>) =>
  html`<li>${pictureButton({
    label: `Slide ${number}`,
    saveTexts,
    picture: slides[`f${number}`],
    savePicture: picture => server.saveSlide({ picture, slot: `s${number}`, seen: seenFile(slides[`f${number}`]) }),
    onSaved: picture => {
      slides[`f${number}`] = picture;
    },
  })}</li>`;

export const openSlider = formSection('slider', {
  title: 'Home Slider',
  async read() {
    const { headings, pictures } = await server.slider();
    Object.assign(slides, pictures[0]);
    return readHeadings(headings);
  },
  save: ({ heading, subHeading, changed, seen }) =>
    server.saveText({ text: joinHeadings({ heading, subHeading }), section: 'slider', changed, seen }),
  belowFields: saveTexts =>
    html`<ul class="places" aria-label="Slides">${slideNumbers.map(number => slideView(number, saveTexts))}</ul>`,
});
