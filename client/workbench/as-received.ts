/**
 * The workbench shows each sent file as other devices do, which have to download it. This device would find its own copy
 * by the file's id, so the id gets the prefix "le-", which the server ignores.
 */
import type { Attachment } from '../../contract/attachments.ts';

export const asReceived = ({ id, name, size, duration }: Attachment): Attachment => ({
  id: `le-${id}`,
  name,
  size,
  duration,
});
