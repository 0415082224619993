/** How many pictures stand together: up to four; of more, the first four and then groups of changing size. */
export function groupSizes(count: number, seed: string): number[] {
  if (count < 5) return count ? [count] : [];
  const sizes = [4];
  let left = count - 4;
  let drawn = 0;
  // Every drawing of the same pictures gives the same groups.
  let dice = [...seed].reduce((sum, sign) => (sum * 31 + sign.charCodeAt(0)) >>> 0, 7);
  while (left > 4) {
    dice = (dice * 1_103_515_245 + 12_345) >>> 0;
    let size = 2 + ((dice >>> 16) % 3);
    if (size === drawn) size = size === 4 ? 3 : size + 1;
    sizes.push(size);
    drawn = size;
    left -= size;
  }
  if (left) sizes.push(left);
  return sizes;
}
