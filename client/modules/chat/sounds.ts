/** Quiet tones: one for a new message in the open thread, and one when the server has received the person's own. */
const volume = 0.1;
/** The volume at the end of a tone. An exponential ramp can't end at 0. */
const inaudible = 0.001;
const lengthInSeconds = 0.15;
let context: AudioContext | undefined;

function play(startHertz: number, endHertz: number) {
  try {
    context ??= new AudioContext();
    // Browsers play no sounds before the first tap on a page. Tones that waited for the tap would sound all at once.
    if (context.state !== 'running') {
      void context.resume();
      return;
    }
    const start = context.currentTime;
    const tone = context.createOscillator();
    const loudness = context.createGain();
    tone.frequency.setValueAtTime(startHertz, start);
    tone.frequency.exponentialRampToValueAtTime(endHertz, start + lengthInSeconds);
    loudness.gain.setValueAtTime(volume, start);
    loudness.gain.exponentialRampToValueAtTime(inaudible, start + lengthInSeconds);
    tone.connect(loudness).connect(context.destination);
    tone.start(start);
    tone.stop(start + lengthInSeconds);
  } catch {
    // A device that can't play sounds must still show the message.
  }
}
export const playIncoming = () => play(520, 780);
export const playSent = () => play(880, 660);
