/** Amounts as people read them: `amount('1250.5')` in the way of the device, `shortAmount('1234567')` "12.35 L". */
let format: Intl.NumberFormat | undefined;
const inDigits = (number: number) => {
  // Made when it is needed: a page that shows no amount starts sooner.
  format ??= new Intl.NumberFormat(undefined, {
    minimumFractionDigits: 2,
    maximumFractionDigits: 2,
    trailingZeroDisplay: 'stripIfInteger',
  });
  return format.format(number);
};
/** A text that is no number stays as it came. */
export function amount(value: string | number | null | undefined) {
  const number = Number(value);
  return Number.isNaN(number) ? String(value ?? '') : inDigits(number);
}

const units: [number, string][] = [
  [10_000_000, 'Cr'],
  [100_000, 'L'],
  [1000, 'K'],
];
/** The unit is chosen before rounding: 99999 reads "100 K". */
export function shortAmount(text: string | number) {
  const value = Number(text);
  const [size, unit] = units.find(([size]) => value >= size) ?? [];
  return size ? `${Number((value / size).toFixed(2))} ${unit}` : String(text);
}
