/** Measures how many threads of 50 messages the server can open in a second, and how large each reply is. */
import { gzipSync } from 'node:zlib';
import { orgTypes } from '../../contract/records.ts';
import { chatService } from '../../contract/services/chat.ts';
import { encodeRequest } from '../../contract/wire.ts';
import { answerRequest } from '../../server/remoting.ts';
import { store } from '../../server/store/store.ts';
import { actAs, demoPhones, noSignIn, openDemo } from '../../server/testing.ts';

export async function bench(): Promise<[name: string, value: number, unit: string][]> {
  // `openDemo` silences the console, but the figures of the bench have to be printed.
  const print = console.log;
  await openDemo();
  console.log = print;
  const { sender, service } = actAs(demoPhones.ravi, ({ type }) => type === orgTypes.school);
  const chat = service(chatService);
  const group = (await chat.groups()).groups.find(({ name }) => name === 'Staff')!;
  // The call has a list for each part of a message. Parts that this bench doesn't need are empty.
  const fiftyTimes = <T>(value: T) => Array.from({ length: 50 }, () => value);
  const empty = fiftyTimes('');
  await chat.sendMessages({
    texts: empty.map((_, index) => `Message ${index + 1} has a few words, as most of them do`),
    groups: fiftyTimes(group.id),
    groupName: '',
    senders: empty,
    senderNames: empty,
    roles: empty,
    files: empty,
    devices: empty,
    localIds: empty,
    addressees: empty,
    addresseeNames: empty,
  });

  // This is the call `newestMessages`, as it travels. It takes the key of the group, and `sendMessages` the id. The
  // role and the account are empty, because the server takes them from the session.
  const call = { service: chatService.name, method: 'getMsg', args: [group.key, '', ''] };
  const openThread = () => answerRequest(encodeRequest([call], { batchId: 0 }), chatService.context, sender, noSignIn);
  const reply = await openThread();
  if (!reply.includes('Message 50')) throw new Error('The thread was not opened.');
  const seconds = 2;
  const end = performance.now() + seconds * 1000;
  let opened = 0;
  while (performance.now() < end) {
    await openThread();
    opened++;
  }
  store.close();
  // The server compresses its replies at level 1 too.
  return [
    ['threads of 50 messages opened by one process', opened / seconds, 'per second'],
    ['reply with a thread of 50 messages', gzipSync(reply, { level: 1 }).length / 1024, 'KB compressed'],
  ];
}
