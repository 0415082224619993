/** What the server does to open a thread of 50 messages, and how much of it travels. */
import { gzipSync } from 'node:zlib';
import { chatService } from '../../contract/services/chat.ts';
import { encodeRequest } from '../../contract/wire.ts';
import { answerRequest } from '../../server/remoting.ts';
import { store } from '../../server/store/store.ts';
import { actAs, openDemo } from '../../server/testing.ts';

export async function bench(): Promise<[name: string, value: number, unit: string][]> {
  const print = console.log;
  await openDemo();
  console.log = print;
  const { sender, service } = actAs('9000000002', ({ type }) => type === 'S');
  const chat = service(chatService);
  const group = (await chat.groups()).groups.find(({ name }) => name === 'Staff')!;
  const each = <T>(value: T) => Array.from({ length: 50 }, () => value);
  const none = each('');
  const lists = { senders: none, senderNames: none, roles: none, files: none, devices: none, localIds: none };
  const msg = none.map((_, at) => `Message ${at + 1} has a few words, as most of them do`);
  await chat.sendMessages({
    ...lists,
    texts: msg,
    groups: each(group.id),
    groupName: '',
    addressees: none,
    addresseeNames: none,
  });

  const call = { service: chatService.name, method: 'getMsg', args: [group.key, '', ''] };
  const open = () => answerRequest(encodeRequest([call], { batchId: 0 }), 'Orvell', sender, () => '');
  const reply = await open();
  if (!reply.includes('Message 50')) throw new Error('The thread was not opened.');
  const start = performance.now();
  let threads = 0;
  for (; performance.now() < start + 2000; threads++) await open();
  store.close();
  return [
    ['threads of 50 messages opened by one process', threads / 2, 'per second'],
    ['reply with a thread of 50 messages', gzipSync(reply, { level: 1 }).length / 1024, 'KB compressed'],
  ];
}
