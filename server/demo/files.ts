/** Stores the demo's documents and pictures as real files, so that every phone can open them. */
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { dirname } from 'node:path';
import type { Attachment } from '../../contract/attachments.ts';
import { now } from '../domain/clock.ts';
import { newFileId, pathOf, previewPathOf } from '../domain/files.ts';
import { store } from '../store/store.ts';

/** Makes the bytes of a PDF with one page. The first line is its heading. Only ASCII letters are shown right. */
function makePdf(lines: readonly string[]) {
  // "Tf" sets the font and its size, "Td" moves down to the next line, and "Tj" writes a text.
  const text = lines.map((line, index) => {
    const escaped = line.replace(/[\\()]/g, sign => `\\${sign}`);
    const isHeading = index === 0;
    return `/F1 ${isHeading ? 20 : 12} Tf 0 ${isHeading ? 0 : -22} Td (${escaped}) Tj`;
  });
  // The text begins near the top left corner of a page of 595 x 842 points, which is A4.
  const content = `BT 60 770 Td ${text.join('\n')} ET`;
  const objects = [
    '<< /Type /Catalog /Pages 2 0 R >>',
    '<< /Type /Pages /Kids [3 0 R] /Count 1 >>',
    '<< /Type /Page /Parent 2 0 R /MediaBox [0 0 595 842] /Contents 4 0 R /Resources << /Font << /F1 5 0 R >> >> >>',
    `<< /Length ${content.length} >>\nstream\n${content}\nendstream`,
    '<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica >>',
  ];
  let file = '%PDF-1.4\n';
  // A PDF ends with a table that says at which byte each object begins.
  const tableRows = objects.map((object, index) => {
    const offset = file.length;
    file += `${index + 1} 0 obj\n${object}\nendobj\n`;
    return `${String(offset).padStart(10, '0')} 00000 n \n`;
  });
  // Every such table begins with the same row, which stands for no object.
  const firstRow = '0000000000 65535 f \n';
  const rowCount = tableRows.length + 1;
  const table = `xref\n0 ${rowCount}\n${firstRow}${tableRows.join('')}`;
  return Buffer.from(
    `${file}${table}trailer\n<< /Size ${rowCount} /Root 1 0 R >>\nstartxref\n${file.length}\n%%EOF\n`,
    'latin1',
  );
}

interface DemoFile {
  name: string;
  type: string;
  bytes: Buffer;
  /** True for pictures: those of the demo are so small that they need no smaller preview. */
  isOwnPreview?: boolean;
}
/**
 * Stores a file as if the account had uploaded it. `module` is the name under which the app uploads files of this kind,
 * such as "NOTICE".
 */
function storeFile(account: number, module: string, { name, type, bytes, isOwnPreview = false }: DemoFile): Attachment {
  const id = newFileId();
  mkdirSync(dirname(pathOf(id)), { recursive: true });
  writeFileSync(pathOf(id), bytes, { mode: 0o600 });
  if (isOwnPreview) writeFileSync(previewPathOf(id), bytes, { mode: 0o600 });
  store.run(
    `insert into file(id, account, organisation, module, name, type, size, preview, time)
     select :id, a.id, b.organisation, :module, :name, :type, :size, :preview, :time
     from account a join branch b on b.id = a.branch where a.id = :account`,
    { id, account, module, name, type, size: bytes.length, preview: Number(isOwnPreview), time: now() },
  );
  return { id, name, size: bytes.length, duration: '' };
}
/** Stores a PDF with these lines. */
export const addDocument = (account: number, module: string, name: string, lines: readonly string[]) =>
  storeFile(account, module, { name, type: 'application/pdf', bytes: makePdf(lines) });
/** Stores a picture of the folder `pictures` beside this file. */
export const addPicture = (account: number, module: string, name: string) =>
  storeFile(account, module, {
    name,
    type: 'image/jpeg',
    bytes: readFileSync(new URL(`pictures/${name}`, import.meta.url)),
    isOwnPreview: true,
  });
