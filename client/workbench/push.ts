/** Lists the push messages that come for the topics to which the app is subscribed in this browser. */
import { html } from 'lit-html';
import type { PushWord } from '../../contract/topics.ts';
import * as keys from '../device/keys.ts';
import { push } from '../device/push.ts';
import { storage } from '../device/storage.ts';
import { clockText } from '../kit/dates.ts';
import { store } from '../kit/draw.ts';
import { noRows } from '../kit/no-rows.ts';
import { go } from '../kit/screens.ts';

/** A push message is a single word, such as "chat". */
interface Message {
  word: PushWord;
  time: number;
}
const state = store({ messages: [] as readonly Message[] });
push.onMessage(word => {
  state.messages = [{ word, time: Date.now() }, ...state.messages].slice(0, 20);
});

const row = ({ word, time }: Message) =>
  html`<li class="row"><span class="text"><b>${word}</b><small>${clockText(time)}</small></span></li>`;
export const showPush = () =>
  go({
    title: 'Push messages',
    cssClass: 'workbench',
    view: () => html`
      <h2 class="section">Topics</h2>
      <p class="card">${storage.read<string[]>(keys.subscribedTopics)?.join(', ')}</p>
      <h2 class="section">Messages</h2>
      ${
        state.messages.length
          ? html`<ul class="list" aria-label="Messages">${state.messages.map(row)}</ul>`
          : noRows('bell', { text: 'No messages yet', hint: 'They come when something is sent to these topics.' })
      }`,
  });
