/** Short sounds for right and wrong answers. They are generated while they play, and the shell can silence them. */
import { shell } from '../../frame/shell.ts';

/** The notes of each sound, in hertz. */
const tunes = {
  'misc/coin': [988, 1319],
  'misc/wrong': [220, 175],
  'misc/success': [523, 659, 784, 1047],
};
/** The seconds from the beginning of one note to the beginning of the next. */
const noteInterval = 0.11;
/** A note still sounds while the next one begins. */
const noteLength = 2 * noteInterval;

let context: AudioContext | undefined;
export function play(name: keyof typeof tunes) {
  if (shell.checkMuted?.()) return;
  context ??= new AudioContext();
  const now = context.currentTime;
  const loudness = context.createGain();
  /** The volume of each sound, from 0 to 1. A page that is opened without the shell has no such table. */
  const volumes = shell.audioVol;
  loudness.gain.value = Number(volumes?.[name] ?? 0.2);
  loudness.connect(context.destination);
  for (const [index, pitch] of tunes[name].entries()) {
    const tone = context.createOscillator();
    const fading = context.createGain();
    const start = now + index * noteInterval;
    tone.type = 'triangle';
    tone.frequency.value = pitch;
    fading.gain.setValueAtTime(1, start);
    fading.gain.exponentialRampToValueAtTime(0.01, start + noteLength);
    tone.connect(fading).connect(loudness);
    tone.start(start);
    tone.stop(start + noteLength);
  }
  // The shell calls these functions to change the volume or to end the sound.
  const player = {
    setVolume(volume: string) {
      loudness.gain.value = Number(volume);
    },
    release: () => loudness.disconnect(),
  };
  // The shell's list of sounds has short names: `o` is the player, `u` the name of the sound.
  shell.pushAudioQ?.({ o: player, u: name });
}
