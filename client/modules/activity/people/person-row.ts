/** Somebody in a list: a tap on the name opens, the phone calls. */
import { avatar } from '../../../kit/avatar.ts';
import { previewAddress } from '../../../kit/files/addresses.ts';
import { dial, recordRow } from '../../../kit/records.ts';

interface Somebody {
  name: string;
  phone: string;
  photo?: string | null;
  /** "1" for who has left. */
  ended?: string | null;
}
export const personRow = ({ name, phone, photo, ended }: Somebody, open: () => unknown) =>
  recordRow({
    // Who was registered by number alone gives a name at the first sign-in.
    title: name || phone,
    note: name ? phone : undefined,
    struck: ended === '1',
    start: avatar(name, photo && previewAddress(photo)),
    end: dial(name || phone, phone),
    open,
  });
