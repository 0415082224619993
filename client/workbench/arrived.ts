/** A sent file as it comes to others: under the name that feeds give it, this device knows no copy and fetches it. */
import type { Attachment } from '../../contract/attachments.ts';

export const arrived = ({ id, name, size, duration }: Attachment): Attachment => ({
  id: `le-${id}`,
  name,
  size,
  duration,
});
