/** Plays a video over the page. The player is a page of the video site, in a frame that reaches nothing of the app. */
import { html } from 'lit-html';
import { playerAddress } from '../../../../contract/video-links.ts';
import { backButton } from '../../../kit/back-button.ts';
import { showOverlay, titleView } from '../../../kit/screens.ts';

/** `video` is the id on the video site. Closing the overlay removes the player's frame, which also ends the sound. */
export function play(video: string, title: string) {
  const takesFocus = true;
  // On a phone, a video that fills the screen would cover the Back button.
  const fillsScreen = WEB;
  const allowed = fillsScreen ? 'autoplay; encrypted-media; fullscreen' : 'autoplay; encrypted-media';
  const close = showOverlay(
    title,
    () => html`<header class="heading">
        ${backButton(() => close(), takesFocus)}${titleView(title)}</header>
      <iframe class="player ${WEB ? 'wide' : ''}" title="Video" src=${playerAddress(video, fillsScreen)} allow=${allowed}
        sandbox="allow-scripts allow-same-origin" referrerpolicy="strict-origin-when-cross-origin"></iframe>`,
    { kind: 'window', ignoresTapsBeside: true },
  );
}
