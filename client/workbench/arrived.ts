/**
 * A sent file as others get it. This device has a copy of its own files; under the id that feeds give a file it knows none,
 * and fetches it as any other device would.
 */
import type { Attachment } from '../../contract/attachments.ts';

export const arrived = ({ id, name, size, duration }: Attachment): Attachment => ({
  id: `le-${id}`,
  name,
  size,
  duration,
});
