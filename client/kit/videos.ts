/** Videos of the public video site: their addresses and pictures. */
import './videos.css';
import { html } from 'lit-html';
import { tell } from '../frame/shell.ts';
import { hideBrokenPicture } from './avatar.ts';
import { icon } from './icons.ts';

/** The address of a video at the video site. */
export const addressOf = (video: string) => window.OVConfig.videoWatch + video;
/** Opens the video at the video site, in the phone's browser. */
export const watchOutside = (video: string) => tell('openBrowser', addressOf(video));

export const videoPicture = (picture: string) =>
  html`<span class="still">${icon('play')}${
    picture ? html`<img src=${picture} alt="" loading="lazy" @error=${hideBrokenPicture}>` : ''
  }</span>`;
