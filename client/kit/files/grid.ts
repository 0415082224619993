/**
 * Divides the pictures of a message into groups, and returns the size of each group, such as [4, 3, 3] for ten. Up
 * to four pictures are one group. Of more pictures, the first four are one group, and the last group has those that are
 * left. The groups between these two have two to four pictures, and neighbours among them differ in size.
 */
export function groupSizes(count: number, seed: string): number[] {
  if (count < 5) return count ? [count] : [];
  const sizes = [4];
  let left = count - 4;
  let previous = 0;
  // The sizes look random but follow from the seed. So the pictures keep their places when the screen is drawn again.
  let random = [...seed].reduce((sum, letter) => (sum * 31 + letter.charCodeAt(0)) >>> 0, 7);
  // More than four pictures are left here, and a group takes at most four. So the last group has at least one.
  while (left > 4) {
    random = (random * 1_103_515_245 + 12_345) >>> 0;
    let size = 2 + ((random >>> 16) % 3);
    if (size === previous) size = size === 4 ? 3 : size + 1;
    sizes.push(size);
    previous = size;
    left -= size;
  }
  return [...sizes, left];
}
