/** The emoji that people can put into a text, in groups. Each device draws them with its own font. */

/** Hexadecimal code points. "1F600..1F60A" is a range, and "23-20E3" is one emoji of two code points. */
const groups = {
  Faces: '1F600..1F60A 263A 1F60B..1F640',
  Animals: '1F400..1F43E',
  Gestures: '1F440 1F442..1F492',
  Signs:
    '1F645..1F64F 1F680..1F6C5 203C 2049 2122 2139 2194..2199 21A9..21AA 23-20E3 231A..231B 23E9..23EC 23F0 23F3 24C2 ' +
    '25AA..25AB 25B6 25C0 25FB..25FE 2600..2601 260E 2611 2614..2615 261D 2648..2653 2660 2663 2665..2666 2668 267B ' +
    '267F 2693 26A0..26A1 26AA..26AB 26BD..26BE 26C4..26C5 26CE 26D4 26EA 26F2..26F3 26F5 26FA 26FD 2702 2705 ' +
    '2708..270C 270F 2712 2714 2716 2728 2733..2734 2744 2747 274C 274E 2753..2755 2757 2764 2795..2797 27A1 27B0 27BF ' +
    '2934..2935 2B05..2B07 2B1B..2B1C 2B50 2B55 30-20E3 3030 303D 31-20E3 32-20E3 3297 3299 33-20E3 34-20E3 35-20E3 ' +
    '36-20E3 37-20E3 38-20E3 39-20E3 A9 AE',
  Food: '1F320 1F330..1F335 1F337..1F37C 1F380..1F382',
  Celebration: '1F383..1F393 1F3A0..1F3C4 1F3C6..1F3CA 1F3E0..1F3F0',
  Other:
    '1F004 1F0CF 1F170..1F171 1F17E..1F17F 1F18E 1F191..1F19A 1F1E6..1F1E7 1F1E8-1F1F3 1F1E8 1F1E9-1F1EA 1F1E9 ' +
    '1F1EA-1F1F8 1F1EA 1F1EB-1F1F7 1F1EB 1F1EC-1F1E7 1F1EC..1F1ED 1F1EE-1F1F9 1F1EE 1F1EF-1F1F5 1F1EF 1F1F0-1F1F7 ' +
    '1F1F0..1F1F6 1F1F7-1F1FA 1F1F7..1F1F9 1F1FA-1F1F8 1F1FA..1F1FF 1F201..1F202 1F21A 1F22F 1F232..1F23A ' +
    '1F250..1F251 1F300..1F31F 1F493..1F4F7 1F4F9..1F4FC 1F500..1F53D 1F550..1F567 1F5FB..1F5FF',
  Stickers: '1F910..1F917 1F920..1F92F 1F970 1F973..1F976 1F97A',
};

const toCode = (text: string) => Number.parseInt(text, 16);
/** The mark FE0F behind an old character, such as "☀", makes devices draw it as an emoji and not as a letter. */
function picture(codes: readonly number[]) {
  const [first = 0, ...others] = codes;
  const isOldCharacter = first < 0x1f000;
  return String.fromCodePoint(first, ...(isOldCharacter ? [0xfe0f] : []), ...others);
}
function picturesIn(word: string) {
  const [first = '', last] = word.split('..');
  if (!last) return [picture(first.split('-').map(toCode))];
  return Array.from({ length: toCode(last) - toCode(first) + 1 }, (_, index) => picture([toCode(first) + index]));
}
export const emoji = Object.entries(groups).map(([name, words]) => ({
  name,
  pictures: words.split(' ').flatMap(picturesIn),
}));
