/** What worksheets play. The pages bring sounds of their own, and ask for others by name. */
import { device } from '../device/device.ts';
import { attempt } from './menu.ts';
import { appRoot } from './open-account.ts';

/** The folder of the worksheets' module. */
export const worksheetsRoot = () => `${appRoot()}tandrel/`;

/** A sound of a page: its player and its name. */
interface Sound {
  o: { setVolume(volume: string): void; release(): void };
  u: string;
}
const playing: Sound[] = [];
/** How loud each sound is, by its name. */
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
device.onPause(muteAudio);

let ownPlayer: HTMLAudioElement | undefined;
/** Plays a sound of the worksheets' module; one that the module does not have is silent. */
function initChainM(name: string) {
  if (isMuted) return;
  ownPlayer?.pause();
  ownPlayer = new Audio(`${worksheetsRoot()}sound/${name}.mp3`);
  ownPlayer.volume = 0.3;
  ownPlayer.play().catch(() => {});
}

export const soundServices = {
  stopAudio,
  muteAudio,
  initChainM,
  audioVol: volumes,
  tAudioQueue: playing,
  pushAudioQ: (sound: Sound) => {
    playing.push(sound);
  },
  checkMuted: () => isMuted,
  /** Sounds are played by name: the page's element for them is not needed. */
  playAudio: () => {},
};
