/** The videos of a lesson: they play at the video site. */
import { html } from 'lit-html';
import { tell } from '../../../frame/shell.ts';
import { hide } from '../../../kit/avatar.ts';
import { serverTime, timeAgo } from '../../../kit/dates.ts';
import { icon } from '../../../kit/icons.ts';
import { content, type Video } from './lesson.ts';
import { topicLabels } from './tags.ts';

const watch = ({ video }: Video) => tell('openBrowser', `https://www.youtube.com/watch?v=${video}`);
const tile = (video: Video) => html`<li class="card video-card">
  <button @click=${() => watch(video)}><span class="screen-shot">${icon('play')}${
    video.picture ? html`<img src=${video.picture} alt="" loading="lazy" @error=${hide}>` : ''
  }</span><b>${video.title}</b></button>
  <small>${timeAgo(serverTime(video.time))}</small>${topicLabels(video.topics)}</li>`;

export const videosView = () =>
  content.view(({ vdoList }) =>
    vdoList.length
      ? html`<ul class="cards" aria-label="Videos">${vdoList.map(tile)}</ul>`
      : html`<div class="nothing">${icon('play')}<b>No videos yet</b></div>`,
  );
