/** Amounts as people read them: `amount('1250.5')` is "1,250.50", `shortAmount('1234567')` is "12.35 L". */
let format: Intl.NumberFormat | undefined;
const formatNumber = (number: number) => {
  // Creating a format takes long, so it is created only when a page shows its first amount.
  format ??= new Intl.NumberFormat(undefined, {
    minimumFractionDigits: 2,
    maximumFractionDigits: 2,
    trailingZeroDisplay: 'stripIfInteger',
  });
  return format.format(number);
};
/** "1,250.50" for "1250.5". A text that is no number is returned unchanged. */
export function amount(value: string | number) {
  const number = Number(value);
  return Number.isNaN(number) ? String(value) : formatNumber(number);
}

const units: [number, string][] = [
  [10_000_000, 'Cr'],
  [100_000, 'L'],
  [1000, 'K'],
];
/** "12.35 L" for "1234567". The unit is chosen before rounding, so 99999 is "100 K" and not "1 L". */
export function shortAmount(text: string | number) {
  const value = Number(text);
  const [size, unit] = units.find(([size]) => value >= size) ?? [];
  return size ? `${Number((value / size).toFixed(2))} ${unit}` : String(text);
}
