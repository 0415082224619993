/** Somebody in a list: a tap on the name opens, the phone calls. */
import { html } from 'lit-html';
import { avatar } from '../../../kit/avatar.ts';
import { previewAddress } from '../../../kit/files/addresses.ts';
import { dial, recordRow } from '../../../kit/records.ts';

interface Somebody {
  name: string;
  phone: string;
  other?: string | null;
  mail?: string | null;
  photo?: string | null;
  /** Who has left. */
  ended?: boolean | null;
}
export const personRow = ({ name, phone, photo, ended }: Somebody, open: () => unknown, current = false) =>
  recordRow({
    current,
    // Who was registered by number alone gives a name at the first sign-in.
    title: name || phone,
    note: name ? phone : undefined,
    struck: !!ended,
    start: avatar(name, photo && previewAddress(photo)),
    end: dial(name || phone, phone),
    open,
  });

/** People in a table, at a desk. */
export const contacts = {
  Name: ({ name, phone, photo }: Somebody) => html`${avatar(name, photo && previewAddress(photo))}${name || phone}`,
  Phone: ({ phone, other }: Somebody) => [phone, other].filter(Boolean).join(', '),
  // A long address goes on under its beginning, so that the other columns keep their room.
  Email: ({ mail }: Somebody) => mail?.split('@').map((part, at) => (at ? html`<wbr>@${part}` : part)),
};
