/** Plays recordings in their list, one at a time, and shows the time that is left. */
import { html } from 'lit-html';
import { durationText, secondsOf } from '../../../contract/files.ts';
import { drawn, store } from '../draw.ts';
import { icon } from '../icons.ts';
import { say } from '../messages.ts';
import { noteOpened } from './register.ts';

/** `position` and `length` are in seconds. A `length` of 0 is unknown. */
const state = store({ playingId: '', position: 0, length: 0 });
/** Where the length of a recording is unknown, the bar fills up in five minutes. */
const assumedSeconds = 300;
const sound = new Audio();
sound.onended = stop;
sound.ontimeupdate = async () => {
  state.position = sound.currentTime;
  await drawn();
  // The person has left the list, and could not stop the sound any more.
  if (!document.querySelector('.stops-sound')) stop();
};
sound.onloadedmetadata = () => {
  if (Number.isFinite(sound.duration) && sound.duration > 0) state.length = Math.round(sound.duration);
};

export const isPlaying = (id: string) => state.playingId === id;
export function stop() {
  state.playingId = '';
  sound.pause();
  sound.removeAttribute('src');
}
export async function play(id: string, address: string, duration: string) {
  Object.assign(state, { playingId: id, position: 0, length: secondsOf(duration) ?? 0 });
  sound.src = address;
  void noteOpened(id);
  try {
    await sound.play();
  } catch (error) {
    // Nothing is wrong when the person has stopped this recording, or plays another one by now.
    if (state.playingId !== id || (error as Error).name === 'AbortError') return;
    stop();
    say('This recording can not be played.');
  }
}

/** Draws the button, the bar and the time of a recording. */
export function player(id: string, address: string, duration: string) {
  const playing = isPlaying(id);
  let time = duration;
  let percent = 0;
  if (playing) {
    const { position, length } = state;
    const seconds = Math.ceil(position);
    time = length ? `-${durationText(Math.max(0, length - seconds))}` : durationText(seconds);
    percent = Math.min(100, Math.floor((position * 100) / (length || assumedSeconds)));
  }
  return html`
    <button class="round ${playing ? 'stops-sound' : ''}" aria-label=${playing ? 'Stop' : 'Play'}
      @click=${() => (playing ? stop() : play(id, address, duration))}>${icon(playing ? 'stop' : 'play')}</button>
    <span class="track"><span style="width:${percent}%"></span></span><time>${time}</time>`;
}
