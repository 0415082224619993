/** Where the device is. */
export interface Position {
  latitude: number;
  longitude: number;
}

/** One exact reading; nothing when the person or the device doesn't tell. */
export const position = () =>
  new Promise<Position | undefined>(done => {
    // Pages that are not secure have no position.
    if (!navigator.geolocation) return done(undefined);
    navigator.geolocation.getCurrentPosition(
      ({ coords }) => done({ latitude: coords.latitude, longitude: coords.longitude }),
      () => done(undefined),
      { enableHighAccuracy: true, maximumAge: 0, timeout: 10_000 },
    );
  });

const radian = Math.PI / 180;
const earthDiameter = 12_742_000;
/** Metres between two places, as the crow flies. */
export function distance(from: Position, to: Position) {
  const cosine = (degrees: number) => Math.cos(degrees * radian);
  const a =
    0.5 -
    cosine(to.latitude - from.latitude) / 2 +
    (cosine(from.latitude) * cosine(to.latitude) * (1 - cosine(to.longitude - from.longitude))) / 2;
  return earthDiameter * Math.asin(Math.sqrt(a));
}
