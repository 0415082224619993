/** Sends a chat message to one member of a group, from a screen outside the chat. */
import { chatService } from '../../contract/services/chat.ts';
import { device } from '../device/device.ts';
import { serviceOf } from '../frame/server.ts';
import { account, ownName } from '../frame/session.ts';
import type { Written } from '../remote/client.ts';

const chat = serviceOf(chatService);

export interface Addressee {
  /** The id by which the server finds the person in the group. */
  id: string;
  name: string;
  /** The id of a chat group to which both people belong. */
  group: string;
}
/** The call can send several messages at once, so most of its arguments are lists. Here each has a single item. */
export const writeTo = (to: Addressee, text: string, written: Written, files: string | null = null) =>
  chat.sendMessages(
    {
      senders: [account.member],
      senderNames: [ownName],
      roles: [account.role],
      devices: [device.info.uuid],
      texts: [text],
      groups: [to.group],
      files: [files],
      // Only messages from the chat's outbox have a local id.
      localIds: [null],
      groupName: null,
      addressees: [to.id],
      addresseeNames: [to.name],
    },
    written,
  );
