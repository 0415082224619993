/** A person in a list: a tap on the name opens the person, a tap on the phone calls. */
import { html } from 'lit-html';
import { avatar } from '../../../kit/avatar.ts';
import { previewAddress } from '../../../kit/files/addresses.ts';
import { dial, recordRow } from '../../../kit/records.ts';

interface ListedPerson {
  name: string;
  phone: string;
  /** The second phone number. */
  other?: string | null;
  mail?: string | null;
  photo?: string | null;
  /** True for people who have left. */
  ended?: boolean | null;
}
/**
 * `open` is undefined for a person whose details the caller can't open. `isOpenBeside` tells whether the person's screen
 * is open beside the list, as in a wide window.
 */
export const personRow = (
  { name, phone, photo, ended }: ListedPerson,
  open: (() => unknown) | undefined,
  isOpenBeside = false,
) =>
  recordRow({
    isMarked: isOpenBeside,
    // Somebody who was registered by number alone has no name until the first sign-in.
    title: name || phone,
    note: name ? phone : undefined,
    isCrossedOut: !!ended,
    beforeTitle: avatar(name, photo && previewAddress(photo)),
    afterTitle: dial(name || phone, phone),
    open,
  });

/** The columns of a table of people, which a wide window shows in place of the rows. */
export const contactColumns = {
  Name: ({ name, phone, photo }: ListedPerson) => html`${avatar(name, photo && previewAddress(photo))}${name || phone}`,
  Phone: ({ phone, other }: ListedPerson) => [phone, other].filter(Boolean).join(', '),
  // A long address may break before its "@", so that the other columns keep their room.
  Email: ({ mail }: ListedPerson) => mail?.split('@').map((part, index) => (index > 0 ? html`<wbr>@${part}` : part)),
};
