/**
 * Text and attachments before they are sent: chat, notices, posts, homework and all others. What differs between them
 * is a setting.
 */
import { html, type TemplateResult } from 'lit-html';
import { live } from 'lit-html/directives/live.js';
import { type Attachment, toList } from '../../contract/attachments.ts';
import { store } from './draw.ts';
import { message, say } from './messages.ts';

export interface ComposerSettings {
  /** The upload's module code, as "CHAT", "NOTICE", "POST". */
  module: string;
  placeholder: string;
  /** Codes of the page's texts for too many files and for nothing to send. */
  maxFiles?: number;
  tooMany?: number;
  nothing?: number;
  maxText?: number;
  tooLong?: number;
}

export interface Composer {
  /** What was typed; a page can set it. */
  text: string;
  /** The text box, the three groups of attachments and the bar that adds some. */
  view(): TemplateResult;
  /** Something still uploads. */
  readonly busy: boolean;
  readonly files: readonly Attachment[];
  /** Whether it can be sent; the person is told why not. */
  isReady(): boolean;
  /** The uploaded files as one text. */
  list(): string;
  /** Empties it after it was sent. The files now belong to what was sent. */
  reset(): void;
}

export function createComposer(settings: ComposerSettings): Composer {
  const state = store({ text: '', files: [] as Attachment[] });
  return {
    get text() {
      return state.text;
    },
    set text(text) {
      state.text = text;
    },
    busy: false,
    get files() {
      return state.files;
    },
    view: () => html`<textarea class="compose" aria-label=${settings.placeholder} placeholder=${settings.placeholder}
      .value=${live(state.text)} @input=${(event: Event) => {
        state.text = (event.target as HTMLTextAreaElement).value;
      }}></textarea>`,
    isReady() {
      const { maxFiles = 15, tooMany = 25, nothing = 26, maxText, tooLong = 28 } = settings;
      let problem = '';
      if (this.busy) problem = 'Please wait. Upload in progress';
      else if (!state.text.trim() && !state.files.length) problem = message(nothing);
      else if (state.files.length > maxFiles) problem = message(tooMany);
      else if (maxText && state.text.length > maxText) problem = message(tooLong);
      if (problem) say(problem);
      return !problem;
    },
    list: () => toList(state.files),
    reset() {
      Object.assign(state, { text: '', files: [] });
    },
  };
}
