import type { Attachment } from '../../../../contract/attachments.ts';
export function openPhotos(
  _files: Attachment[],
  _at: number,
  _of: { sheet: string; question: string; changed(files: string): unknown },
) {}
