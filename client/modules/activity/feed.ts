/** The feed: notices and homework for this account, newest first. */
import { html, type TemplateResult } from 'lit-html';
import { icon } from '../../kit/icons.ts';

const empty = (text: string) => html`<div class="nothing">${icon('activity')}<b>${text}</b></div>`;

/** Everything that the institute sends. */
export const feedView = (): TemplateResult => empty('No notices yet');
/** Homework alone, for students of a school. */
export const homeworkView = (): TemplateResult => empty('No homework yet');

/** Fetches what is new; push messages and the home ask for it. */
export async function refreshFeed() {}
