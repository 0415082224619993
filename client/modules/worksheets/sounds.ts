/** Short sounds for right and wrong answers. They are generated while they play, and the shell can silence them. */
import { shell } from './page.ts';

/** The notes of each sound, in hertz. */
const tunes = {
  'misc/coin': [988, 1319],
  'misc/wrong': [220, 175],
  'misc/success': [523, 659, 784, 1047],
};
/** From the beginning of a note to that of the next one, in seconds. */
const noteLength = 0.11;

let context: AudioContext | undefined;
export function play(name: keyof typeof tunes) {
  if (shell.checkMuted?.()) return;
  context ??= new AudioContext();
  const begins = context.currentTime;
  const loudness = context.createGain();
  loudness.gain.value = Number((shell.audioVol as unknown as Record<string, string> | undefined)?.[name] ?? 0.2);
  loudness.connect(context.destination);
  for (const [index, pitch] of tunes[name].entries()) {
    const tone = context.createOscillator();
    const fading = context.createGain();
    const start = begins + index * noteLength;
    tone.type = 'triangle';
    tone.frequency.value = pitch;
    fading.gain.setValueAtTime(1, start);
    fading.gain.exponentialRampToValueAtTime(0.01, start + 2 * noteLength);
    tone.connect(fading).connect(loudness);
    tone.start(start);
    tone.stop(start + 2 * noteLength);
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
