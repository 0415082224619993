/** Amounts on tiles: 1234567 reads "12.35 L". */
const units: [number, string][] = [
  [10_000_000, 'Cr'],
  [100_000, 'L'],
  [1000, 'K'],
];
/** The unit is chosen before rounding: 99999 reads "100 K". */
export function amount(text: string | undefined) {
  const value = Number(text);
  const [size, unit] = units.find(([size]) => value >= size) ?? [];
  return size ? `${Number((value / size).toFixed(2))} ${unit}` : text;
}
