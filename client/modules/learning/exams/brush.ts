/** The brush with which a teacher draws on the photo of an answer, and the strokes on the photo. */

/** Writes a number from 0 to 255 as two hexadecimal digits. */
const toHex = (value: number) => value.toString(16).padStart(2, '0');
/** The colours along the slider, at equal distances. */
const palette = ['000000', 'ffffff', 'ff5a1f', 'ffd400', '9be000', '1fa83a', '19c8d8', '2457e6', 'ff5ab0', 'ff2d2d'];
export const colourTrack = `linear-gradient(to right, ${palette.map(colour => `#${colour}`).join()})`;
/**
 * The colour at a position of the slider from 0 to 100, as "#ff5a1f". Between two colours of the palette it is a mix.
 */
function colourAt(sliderValue: number) {
  const position = (sliderValue / 100) * (palette.length - 1);
  const before = palette[Math.floor(position)]!;
  const after = palette[Math.ceil(position)]!;
  // The red part of "ff5a1f" starts at 0, the green one at 2, the blue one at 4.
  const part = (colour: string, start: number) => Number.parseInt(colour.slice(start, start + 2), 16);
  const mixed = [0, 2, 4].map(start => {
    const difference = part(after, start) - part(before, start);
    return Math.round(part(before, start) + difference * (position % 1));
  });
  return `#${mixed.map(toHex).join('')}`;
}

/** The positions of the three sliders, from 0 to 100. */
export interface Brush {
  colour: number;
  size: number;
  opacity: number;
}
export const brushes = {
  Pen: { size: 30, opacity: 100 },
  Highlighter: { size: 60, opacity: 30 },
} as const;
/** The width of a stroke, at most 50 pixels. */
export const widthOf = ({ size }: Brush) => Math.floor((50 * size) / 100);
/** The colour of a stroke with its opacity, "#ff5a1f4c". */
export const inkOf = ({ colour, opacity }: Brush) => colourAt(colour) + toHex(Math.floor((opacity / 100) * 255));

export interface Stroke {
  ink: string;
  width: number;
  points: readonly (readonly [x: number, y: number])[];
}
/** The number of steps that can be undone. */
const undoSteps = 15;
/** Adds a state of the drawing to those that can be undone. If there are too many, the oldest is dropped. */
export const withStep = <State>(history: readonly State[], state: State) => [...history, state].slice(-undoSteps);

type Photo = CanvasImageSource & { width: number; height: number };
/** Draws a photo and its strokes, rotated by `degrees`. The canvas gets the size of the rotated photo. */
export function paint(canvas: HTMLCanvasElement, photo: Photo, strokes: readonly Stroke[], degrees: number) {
  const { width, height } = photo;
  const isOnItsSide = degrees % 180 !== 0;
  const size = isOnItsSide ? { width: height, height: width } : { width, height };
  if (canvas.width !== size.width || canvas.height !== size.height) Object.assign(canvas, size);
  const context = canvas.getContext('2d')!;
  // The photo is rotated around its centre, which lies in the centre of the canvas.
  context.setTransform(1, 0, 0, 1, size.width / 2, size.height / 2);
  context.rotate((degrees * Math.PI) / 180);
  context.translate(-width / 2, -height / 2);
  context.drawImage(photo, 0, 0);
  for (const { ink, width: lineWidth, points } of strokes) {
    // A line is drawn in one go. If its parts overlapped, a translucent line would be darker at each point.
    context.beginPath();
    for (const [x, y] of points) context.lineTo(x, y);
    // A highlighter is translucent and has flat ends.
    const isOpaque = ink.endsWith('ff');
    Object.assign(context, {
      strokeStyle: ink,
      lineWidth,
      lineJoin: 'round',
      lineCap: isOpaque ? 'round' : 'butt',
    });
    context.stroke();
  }
}
/** The point of the photo under a finger, however the photo is rotated and zoomed. */
export function pointAt(canvas: HTMLCanvasElement, { clientX, clientY }: { clientX: number; clientY: number }) {
  const box = canvas.getBoundingClientRect();
  const x = ((clientX - box.left) / box.width) * canvas.width;
  const y = ((clientY - box.top) / box.height) * canvas.height;
  const point = canvas.getContext('2d')!.getTransform().inverse().transformPoint({ x, y });
  return [point.x, point.y] as const;
}
