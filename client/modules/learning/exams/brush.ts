/** What a teacher draws with, and the strokes on a photo. Until they are saved the photo itself stays as it was. */

/** The colours along the slider, from 0 to 100. */
const palette = ['000000', 'ffffff', 'ff5a1f', 'ffd400', '9be000', '1fa83a', '19c8d8', '2457e6', 'ff5ab0', 'ff2d2d'];
export const track = `linear-gradient(to right, ${palette.map(colour => `#${colour}`).join()})`;
export function colourAt(place: number) {
  const position = (place / 100) * (palette.length - 1);
  const [before = '', after = before] = palette.slice(Math.floor(position), Math.floor(position) + 2);
  /** Red, green and blue begin at 0, 2 and 4. */
  const part = (colour: string, start: number) => Number.parseInt(colour.slice(start, start + 2), 16);
  const mixed = [0, 2, 4].map(start => {
    const difference = part(after, start) - part(before, start);
    return Math.round(part(before, start) + difference * (position % 1));
  });
  return `#${mixed.map(value => value.toString(16).padStart(2, '0')).join('')}`;
}

export interface Brush {
  /** The three sliders, from 0 to 100. */
  colour: number;
  size: number;
  opacity: number;
}
export const brushes = {
  Pen: { size: 30, opacity: 100 },
  Highlighter: { size: 60, opacity: 30 },
} as const;
export const widthOf = ({ size }: Brush) => Math.floor((50 * size) / 100);
export const inkOf = ({ colour, opacity }: Brush) =>
  colourAt(colour) +
  Math.floor((opacity / 100) * 255)
    .toString(16)
    .padStart(2, '0');

export interface Stroke {
  ink: string;
  width: number;
  points: readonly (readonly [x: number, y: number])[];
}
/** So many steps can be undone. */
const undoSteps = 15;
export const remember = <State>(history: readonly State[], state: State) => [...history, state].slice(-undoSteps);

type Photo = CanvasImageSource & { width: number; height: number };
/** Draws the photo, turned by so many degrees, with its strokes: the canvas becomes as large as that. */
export function paint(canvas: HTMLCanvasElement, photo: Photo, strokes: readonly Stroke[], turned: number) {
  const { width, height } = photo;
  const isOnItsSide = turned % 180 !== 0;
  const size = isOnItsSide ? { width: height, height: width } : { width, height };
  if (canvas.width !== size.width || canvas.height !== size.height) Object.assign(canvas, size);
  const context = canvas.getContext('2d')!;
  context.setTransform(1, 0, 0, 1, size.width / 2, size.height / 2);
  context.rotate((turned * Math.PI) / 180);
  context.translate(-width / 2, -height / 2);
  context.drawImage(photo, 0, 0);
  for (const { ink, width, points } of strokes) {
    // The whole line is drawn at once: else a translucent one would be darker at each point.
    context.beginPath();
    for (const [x, y] of points) context.lineTo(x, y);
    const opaque = ink.endsWith('ff');
    Object.assign(context, {
      strokeStyle: ink,
      lineWidth: width,
      lineJoin: 'round',
      lineCap: opaque ? 'round' : 'butt',
    });
    context.stroke();
  }
}
/** Where on the photo a finger is. */
export function pointAt(canvas: HTMLCanvasElement, { clientX, clientY }: { clientX: number; clientY: number }) {
  const place = canvas.getBoundingClientRect();
  const x = ((clientX - place.left) / place.width) * canvas.width;
  const y = ((clientY - place.top) / place.height) * canvas.height;
  const point = canvas.getContext('2d')!.getTransform().inverse().transformPoint({ x, y });
  return [point.x, point.y] as const;
}
