/** Quiet tones: a message came into the open thread, or one of the person's own has arrived. */
const volume = 0.1;
const length = 0.15;
let context: AudioContext | undefined;

function play(from: number, to: number) {
  try {
    context ??= new AudioContext();
    // Before the first tap a page has no voice, and what is kept for later would come in a heap.
    if (context.state !== 'running') {
      void context.resume();
      return;
    }
    const start = context.currentTime;
    const tone = context.createOscillator();
    const loudness = context.createGain();
    tone.frequency.setValueAtTime(from, start);
    tone.frequency.exponentialRampToValueAtTime(to, start + length);
    loudness.gain.setValueAtTime(volume, start);
    loudness.gain.exponentialRampToValueAtTime(0.001, start + length);
    tone.connect(loudness).connect(context.destination);
    tone.start(start);
    tone.stop(start + length);
  } catch {
    // A device without sound is no reason to miss a message.
  }
}
export const playIncoming = () => play(520, 780);
export const playSent = () => play(880, 660);
