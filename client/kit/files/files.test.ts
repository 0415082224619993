import assert from 'node:assert/strict';
import { test } from 'node:test';
import { readFeedList, readRowList, readStoredList } from '../../../contract/attachments.ts';
import { durationOf, durationText, fileKind, sizeText } from '../../../contract/files.ts';
import { isRefused } from '../../../contract/uploads.ts';
import { withExtension } from '../../device/capture.ts';
import { withoutMarks } from '../emoji.ts';
import { fileAddress, previewAddress } from './addresses.ts';
import { groupSizes } from './grid.ts';

test('names and numbers of files read as people know them', () => {
  for (const [size, text] of [
    [99, '99 B'],
    [100, '0.10 KB'],
    [1_048_575, '1024.00 KB'],
    [1_048_576, '1.00 MB'],
    [1_073_741_824, '1.00 GB'],
    ['111 B', '111 B'],
    ['', ''],
    [0, ''],
  ] as const)
    assert.equal(sizeText(size), text);
  assert.deepEqual([5, 60, 3600].map(durationText), ['00:05', '01:00', '60:00']);
  assert.deepEqual(['01:30', '', 'null'].map(durationOf), [90, undefined, undefined]);
  assert.deepEqual(['RUN.EXE', 'run.exe .', 'apk', 'run.exe?1', 'a.exe.pdf'].map(isRefused), [
    true,
    true,
    true,
    true,
    false,
  ]);
  assert.deepEqual(['A.JPG', 'a.png?12', 'a.m4a', 'a.mp4', 'Why?.pdf'].map(fileKind), [
    'image',
    'image',
    'audio',
    'video',
    'file',
  ]);
});

test('a picked file without an ending gets that of its type', () => {
  for (const [name, type, named] of [
    ['Plan', 'application/pdf', 'Plan.pdf'],
    ['Plan', 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet', 'Plan.xlsx'],
    ['Plan', 'application/vnd.ms-excel', 'Plan.xls'],
    ['Plan', 'text/plain', 'Plan.txt'],
    ['Plan.md', 'text/plain', 'Plan.md'],
    ['Plan', 'application/octet-stream', 'Plan'],
    ['Plan', '', 'Plan'],
  ] as const)
    assert.equal(withExtension(new File(['At four.'], name, { type })).name, named);
});

test('an id in a text leads to a file or nowhere', () => {
  const odd = '../RemoveFile/f1';
  assert.deepEqual(
    readStoredList(`${odd}@a.png@5,Shw-f1@b.png@5`).map(({ id }) => id),
    ['Shw-f1'],
  );
  assert.deepEqual([...readFeedList(`${odd}kq@ova.png`), ...readRowList(`${odd}@@a.pngkq@ov5`)], []);
  Object.assign(globalThis, { window: { OVConfig: { fs: 'fs/' }, getFileServer: () => 'fs' } });
  assert.deepEqual([previewAddress(odd), fileAddress(odd)], ['fs/thumbnail/none', 'fs/download/none']);
  assert.equal(fileAddress('1-f1'), 'fs/download/1-f1');
});

test('pictures stand in groups of changing size', () => {
  assert.deepEqual(
    [0, 1, 4, 5, 8].map(count => groupSizes(count, 'a')),
    [[], [1], [4], [4, 1], [4, 4]],
  );
  for (let count = 9; count < 60; count++) {
    const sizes = groupSizes(count, `f${count}`);
    assert.equal(
      sizes.reduce((sum, size) => sum + size),
      count,
    );
    const drawn = sizes.slice(1, -1);
    assert.ok(
      drawn.every((size, at) => size >= 2 && size <= 4 && size !== drawn[at - 1]),
      String(sizes),
    );
  }
});

test('marks of older posts are read or left out', () => {
  for (const [text, shown] of [
    ['Hi~i|i7|~ there', 'Hi there'],
    ['a~i|i0|~b|~c', 'a\nb|~c'],
    ['~i|iab|~c~i|i12x|~d', 'abcd'],
    ['12 plain', '12 plain'],
  ] as const)
    assert.equal(withoutMarks(text), shown);
});
