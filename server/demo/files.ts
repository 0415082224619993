/** Files of the demo with real bytes: short documents and pictures that every phone can open. */
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { dirname } from 'node:path';
import type { Attachment } from '../../contract/attachments.ts';
import { now } from '../domain/clock.ts';
import { newFileId, pathOf } from '../domain/files.ts';
import { store } from '../store/store.ts';

/** A document of one page: a heading and lines under it, in plain letters. */
function document(lines: readonly string[]) {
  const text = lines.map((line, at) => {
    const shown = line.replace(/[\\()]/g, sign => `\\${sign}`);
    return `/F1 ${at ? 12 : 20} Tf 0 ${at ? -22 : 0} Td (${shown}) Tj`;
  });
  const content = `BT 60 770 Td ${text.join('\n')} ET`;
  const parts = [
    '<< /Type /Catalog /Pages 2 0 R >>',
    '<< /Type /Pages /Kids [3 0 R] /Count 1 >>',
    '<< /Type /Page /Parent 2 0 R /MediaBox [0 0 595 842] /Contents 4 0 R /Resources << /Font << /F1 5 0 R >> >> >>',
    `<< /Length ${content.length} >>\nstream\n${content}\nendstream`,
    '<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica >>',
  ];
  let file = '%PDF-1.4\n';
  const places = parts.map((part, at) => {
    const place = file.length;
    file += `${at + 1} 0 obj\n${part}\nendobj\n`;
    return `${String(place).padStart(10, '0')} 00000 n \n`;
  });
  const size = parts.length + 1;
  const table = `xref\n0 ${size}\n0000000000 65535 f \n${places.join('')}`;
  return Buffer.from(
    `${file}${table}trailer\n<< /Size ${size} /Root 1 0 R >>\nstartxref\n${file.length}\n%%EOF\n`,
    'latin1',
  );
}

interface DemoFile {
  name: string;
  type: string;
  bytes: Buffer;
  /** Small enough to stand for itself before it is fetched. */
  preview?: boolean;
}
/** Stores a file as if the account had uploaded it. */
function add(account: number, module: string, { name, type, bytes, preview = false }: DemoFile): Attachment {
  const id = newFileId();
  mkdirSync(dirname(pathOf(id)), { recursive: true });
  for (const path of [pathOf(id), ...(preview ? [pathOf(id, true)] : [])]) writeFileSync(path, bytes, { mode: 0o600 });
  store.run(
    `insert into file(id, account, organisation, module, name, type, size, preview, time)
     select ?, a.id, b.organisation, ?, ?, ?, ?, ?, ? from account a join branch b on b.id = a.branch where a.id = ?`,
    id,
    module,
    name,
    type,
    bytes.length,
    Number(preview),
    now(),
    account,
  );
  return { id, name, size: bytes.length, duration: '' };
}
export const addDocument = (account: number, module: string, name: string, lines: readonly string[]) =>
  add(account, module, { name, type: 'application/pdf', bytes: document(lines) });
/** One of the pictures beside this file. */
export const addPicture = (account: number, module: string, name: string) =>
  add(account, module, {
    name,
    type: 'image/jpeg',
    bytes: readFileSync(new URL(`pictures/${name}`, import.meta.url)),
    preview: true,
  });
