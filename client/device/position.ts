/** Finds out where the device is, and how far that is from another place. */

/** A place on earth, in degrees. */
export interface Position {
  latitude: number;
  longitude: number;
}

/** The exact position. Undefined when the person doesn't allow it, or the device can't find out in ten seconds. */
export const findPosition = () =>
  new Promise<Position | undefined>(done => {
    // Only pages with a secure address (https) have `geolocation`.
    if (!navigator.geolocation) return done(undefined);
    navigator.geolocation.getCurrentPosition(
      ({ coords }) => done({ latitude: coords.latitude, longitude: coords.longitude }),
      () => done(undefined),
      { enableHighAccuracy: true, maximumAge: 0, timeout: 10_000 },
    );
  });

const radiansPerDegree = Math.PI / 180;
const earthDiameterMetres = 12_742_000;
/** Metres between two places, as the crow flies. */
export function distance(from: Position, to: Position) {
  const cosine = (degrees: number) => Math.cos(degrees * radiansPerDegree);
  const haversine =
    0.5 -
    cosine(to.latitude - from.latitude) / 2 +
    (cosine(from.latitude) * cosine(to.latitude) * (1 - cosine(to.longitude - from.longitude))) / 2;
  return earthDiameterMetres * Math.asin(Math.sqrt(haversine));
}
