/**
 * Returns a sent file as other devices get it. This device has a copy of each file that it has sent, and would show the
 * copy. With the prefix "le-", which the ids of files have in feeds, it finds no copy and downloads the file.
 */
import type { Attachment } from '../../contract/attachments.ts';

export const asReceived = ({ id, name, size, duration }: Attachment): Attachment => ({
  id: `le-${id}`,
  name,
  size,
  duration,
});
