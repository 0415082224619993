/** Buttons under a text field of the website's forms. Each shows a sample text, which "Select" puts into the field. */
import { html } from 'lit-html';
import { showOverlay } from '../../kit/screens.ts';
import type { samples } from './sample-texts.ts';

export type SampledSection = keyof typeof samples;
const names = ['Sample 1', 'Sample 2', 'Sample 3', 'Sample 4'];

async function showSample(section: SampledSection, index: number, write: (text: string) => void) {
  const { samples } = await import('./sample-texts.ts');
  const text = samples[section][index]!;
  const close = showOverlay(
    'Preview',
    () => html`<div class="sample"><h2>Preview</h2><p>${text}</p>
      <div class="answers"><button class="main soft" @click=${() => close()}>Cancel</button>
        <button class="main" data-focus @click=${() => {
          write(text);
          close();
        }}>Select</button></div></div>`,
  );
}
export const sampleButtons = (section: SampledSection, write: (text: string) => void) => html`
  <div class="samples" role="group" aria-label="Samples">${names.map(
    (name, index) =>
      html`<button type="button" class="chip" @click=${() => showSample(section, index, write)}>${name}</button>`,
  )}</div>`;
