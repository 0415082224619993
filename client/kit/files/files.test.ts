import assert from 'node:assert/strict';
import { test } from 'node:test';
import { readFeedList, readRowList, readStoredList } from '../../../contract/attachments.ts';
import { durationText, fileKind, secondsOf, sizeText } from '../../../contract/files.ts';
import { isRefused } from '../../../contract/uploads.ts';
import { withExtension } from '../../device/capture.ts';
import { withoutMarks } from '../emoji.ts';
import { fileAddress, previewAddress } from './addresses.ts';
import { groupSizes } from './grid.ts';

test('sizes and durations are written as people know them, and programs are refused', () => {
  for (const [size, text] of [
    [99, '99 B'],
    // Sizes are written in KB from 100 bytes on.
    [100, '0.10 KB'],
    [1_048_575, '1024.00 KB'],
    [1_048_576, '1.00 MB'],
    [1_073_741_824, '1.00 GB'],
    // A text that has a unit already stays as it is, and an unknown size has no text.
    ['111 B', '111 B'],
    ['', ''],
    [0, ''],
  ] as const)
    assert.equal(sizeText(size), text);
  // Durations have no hours, and a text that is no duration has no seconds.
  assert.deepEqual([5, 60, 3600].map(durationText), ['00:05', '01:00', '60:00']);
  assert.deepEqual(['01:30', '', 'null'].map(secondsOf), [90, undefined, undefined]);
  // Capitals, a dot at the end or the "?1" of a web address don't hide a program. A name without a dot counts as an
  // extension, so "apk" is refused too.
  for (const program of ['RUN.EXE', 'run.exe .', 'apk', 'run.exe?1']) assert.ok(isRefused(program), program);
  assert.equal(isRefused('a.exe.pdf'), false);
  for (const [name, kind] of [
    ['A.JPG', 'image'],
    // Names can be web addresses, as in old records: their "?12" is not a part of the extension.
    ['a.png?12', 'image'],
    ['a.m4a', 'audio'],
    ['a.mp4', 'video'],
    ['Why?.pdf', 'file'],
  ] as const)
    assert.equal(fileKind(name), kind);
});

test('a picked file without an extension gets the one of its type', () => {
  for (const [name, type, expected] of [
    ['Plan', 'application/pdf', 'Plan.pdf'],
    ['Plan', 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet', 'Plan.xlsx'],
    ['Plan', 'application/vnd.ms-excel', 'Plan.xls'],
    ['Plan', 'text/plain', 'Plan.txt'],
    ['Plan.md', 'text/plain', 'Plan.md'],
    // These types don't say what the file is.
    ['Plan', 'application/octet-stream', 'Plan'],
    ['Plan', '', 'Plan'],
  ] as const)
    assert.equal(withExtension(new File(['At four.'], name, { type })).name, expected);
});

test('a malformed file id in a text leads to no address on the server', () => {
  const malformed = '../RemoveFile/f1';
  // In lists of files "@", "@@" or "kq@ov" stands between the id, the name and the size.
  assert.deepEqual(
    readStoredList(`${malformed}@a.png@5,Shw-f1@b.png@5`).map(({ id }) => id),
    ['Shw-f1'],
  );
  const feedEntry = [malformed, 'a.png'].join('kq@ov');
  const rowEntry = [`${malformed}@@a.png`, '5'].join('kq@ov');
  assert.deepEqual([...readFeedList(feedEntry), ...readRowList(rowEntry)], []);
  Object.assign(globalThis, { window: { OVConfig: { fs: 'fs/' }, getFileServer: () => 'fs' } });
  assert.deepEqual([previewAddress(malformed), fileAddress(malformed)], ['fs/thumbnail/none', 'fs/download/none']);
  // The ids of some files begin with the number of their server.
  assert.equal(fileAddress('1-f1'), 'fs/download/1-f1');
});

test("a file that is hidden in another one's entry is found, so that the server checks whose it is", () => {
  // An entry has the id, name, size and duration of one file, and ends at a comma. So "Shw-f2", which somebody has put
  // behind the entry of "mine.jpg", counts as a file too.
  const entries = ['Shw-f1@mine.jpg@1@0,Shw-f2', 'Shw-f3@plan.pdf@2@,'];
  assert.deepEqual(
    readStoredList(entries).map(({ id }) => id),
    ['Shw-f1', 'Shw-f2', 'Shw-f3'],
  );
});

test('pictures are drawn in groups of up to four, whose sizes vary', () => {
  // From nine pictures on, the sizes also depend on the seed. Up to eight, any seed gives the same.
  const anySeed = 'a';
  assert.deepEqual(
    [0, 1, 4, 5, 8].map(count => groupSizes(count, anySeed)),
    [[], [1], [4], [4, 1], [4, 4]],
  );
  for (let count = 9; count < 60; count++) {
    const seed = `f${count}`;
    const sizes = groupSizes(count, seed);
    assert.equal(
      sizes.reduce((sum, size) => sum + size),
      count,
    );
    // The first group always has four pictures, and the last one has those that are left. Between them, no group is as
    // large as the one before.
    const middle = sizes.slice(1, -1);
    assert.ok(
      middle.every((size, index) => size >= 2 && size <= 4 && size !== middle[index - 1]),
      String(sizes),
    );
  }
});

test('the marks in older posts become line breaks or are left out', () => {
  /** In a post, a mark stands between these signs. */
  const mark = (content: string) => `~i|i${content}|~`;
  for (const [text, shown] of [
    [`one${mark('0')}two`, 'one\ntwo'],
    // Other marks that begin with a digit were pictures.
    [`Hi${mark('7')} there${mark('12x')}!`, 'Hi there!'],
    [`${mark('any other text')} stays`, 'any other text stays'],
    ['an end |~ without a beginning', 'an end |~ without a beginning'],
    ['12 plain', '12 plain'],
  ] as const)
    assert.equal(withoutMarks(text), shown);
});
