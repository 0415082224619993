/** The sounds of worksheets. The shell plays some of them, and mutes and stops those that the pages play themselves. */
import { device } from '../device/device.ts';
import { attempt } from './menu.ts';
import { appRoot } from './open-account.ts';

/** The folder of the worksheets' module. */
export const worksheetsRoot = () => `${appRoot()}tandrel/`;

/** A sound that a page plays. The pages call its player `o` and its name `u`. */
interface Sound {
  o: { setVolume(volume: string): void; release(): void };
  u: string;
}
const playing: Sound[] = [];
/**
 * The volume of each sound that the pages play, from 0 to 1, by its name. The pages read this table too. A sound that is
 * not in it gets 0.3.
 */
const volumes: Record<string, string> = {
  'misc/coin': '0.2',
  'misc/wrong': '0.05',
  'misc/burst1': '0.1',
  'misc/burst2': '0.1',
  'misc/burst3': '0.1',
  'misc/match': '0.3',
  'misc/star': '0.3',
  'misc/success': '0.3',
};
let isMuted = false;
export function stopAudio() {
  for (const { o: player } of playing.splice(0)) {
    attempt(() => {
      player.setVolume('0.0');
      player.release();
    });
  }
}
function muteAudio(mute: boolean) {
  isMuted = mute;
  for (const { o: player, u: name } of playing)
    attempt(() => player.setVolume(mute ? '0.0' : (volumes[name] ?? '0.3')));
}
device.onPause(isHidden => muteAudio(isHidden));

/** The sound that the shell itself plays for a page, always at the same volume. */
let ownPlayer: HTMLAudioElement | undefined;
/** Plays a sound from the worksheets' module. A name that the module doesn't have is ignored. */
function playByName(name: string) {
  if (isMuted) return;
  ownPlayer?.pause();
  ownPlayer = new Audio(`${worksheetsRoot()}sound/${name}.mp3`);
  ownPlayer.volume = 0.3;
  ownPlayer.play().catch(() => {});
}

/** What the shell offers to the worksheets' pages, under the names that these pages use. */
export const soundServices = {
  stopAudio,
  muteAudio,
  initChainM: playByName,
  audioVol: volumes,
  tAudioQueue: playing,
  pushAudioQ: (sound: Sound) => {
    playing.push(sound);
  },
  checkMuted: () => isMuted,
  /** Pages call this with an `<audio>` element, but the shell plays sounds by their names. */
  playAudio: () => {},
};
