import assert from 'node:assert/strict';
import { test } from 'node:test';
import { commonCodes } from '../../contract/codes.ts';
import { chatService } from '../../contract/services/chat.ts';
import { noticeService } from '../../contract/services/notices.ts';
import { settings } from '../settings.ts';
import { store } from '../store/store.ts';
import { actAs, demoPhones, openDemo } from '../testing.ts';
import { fileOf, isFileUsed } from './files.ts';

/** Adds the row of an uploaded text file, without its bytes. */
const addFile = (id: string, account: string | number) =>
  store.run(
    `insert into file(id, account, organisation, module, name, type, size, preview, time)
     select ?, a.id, b.organisation, 'CHAT', 'a.txt', 'text/plain', 1, 0, 0 from account a join branch b on b.id = a.branch
     where a.id = ?`,
    id,
    account,
  );

test('a file stays while any record uses it, and goes with the last one', async () => {
  await openDemo();
  const asha = actAs(demoPhones.asha);
  const chat = asha.service(chatService);
  const [first, second, third] = ['fa', 'fb', 'fc'] as const;
  for (const id of [first, second, third]) addFile(id, asha.account.id);
  /**
   * The text that names one attached file: its id, its name and the size 1, each followed by "@". The name has the signs
   * at which `watchFiles` splits a list: quotes and a comma.
   */
  const listOf = (id: string) => `${id}@what "is", this%2C.txt@1@,`;

  const group = (await chat.groups()).groups.find(({ name }) => name === 'Staff')!;
  /** What `sendMessages` needs besides the text, the group and the files. This test leaves it all empty. */
  const none = [''];
  const otherFields = {
    senders: none,
    senderNames: none,
    roles: none,
    devices: none,
    localIds: none,
    addressees: none,
    addresseeNames: none,
  };
  const write = (files: string) =>
    chat.sendMessages({ ...otherFields, texts: ['Look'], groups: [group.id], groupName: '', files: [files] });
  await write(listOf(first) + listOf(second));
  await write(listOf(second));
  await asha
    .service(noticeService)
    .addNotice({ title: '', text: '', audience: 'staff', files: listOf(first), website: false, ids: [], names: [] });
  assert.deepEqual(
    [first, second, third].map(id => isFileUsed({ id })),
    [true, true, false],
  );

  // A message can name a file that its sender has removed in the meantime.
  const removed = 'fd';
  await assert.rejects(write(listOf(removed)), { code: commonCodes.withReason, message: /not there any more/ });

  const newest = (await chat.newestMessages({ group: group.key })).messages;
  await chat.deleteMessages({ messages: [newest[0]!.key] });
  assert.ok(fileOf(second), 'another message uses the second file');
  await chat.clearGroup({ group: group.key });
  assert.deepEqual(
    [first, second, third].map(id => !!fileOf(id)),
    [true, false, true],
    'the third file was never used, so it stays for a week',
  );
});

test('the database notes which record uses which file, in every table that names some', {
  // The test reads `sqlite_master`, which only SQLite has.
  skip: !!settings.database,
}, async () => {
  await openDemo();
  const { id, branch } = actAs(demoPhones.asha).account;
  for (const file of ['fa', 'fb', 'fc']) addFile(file, id);
  // The notice also names "fx", which no file has. The material was removed, so it doesn't use its file "fc".
  const notice = store.insert(
    "insert into notice(branch, author, text, files, audience, time) values (?, ?, '', 'fx@x@1@,fa@a@1@,', 'A', 0)",
    branch,
    id,
  );
  store.run(
    `insert into website_part(branch, section, number, texts) values (?, 'album', 4, '{"title":"A, b","files":"fb@b@1@,"}')`,
    branch,
  );
  store.run(
    `insert into material(chapter, kind, title, link, time, removed) select min(id), 'F', 'c', 'fc', 0, 1 from chapter`,
  );
  assert.deepEqual(store.all("select file, record from file_use where file in ('fa', 'fb', 'fc') order by file"), [
    { file: 'fa', record: `notice ${notice}` },
    { file: 'fb', record: `website_part ${branch} album 4` },
  ]);
  // Every table with a column for files needs the triggers of `watchFiles`, such as "notice_files_added".
  const unwatched = store.all(
    `select distinct t.name from sqlite_master t, pragma_table_info(t.name) c
     where t.type = 'table' and c.name in ('file', 'files', 'photo', 'pictures') and t.name <> 'file_use'
       and not exists (select 1 from sqlite_master where name = t.name || '_files_added')`,
  );
  assert.deepEqual(unwatched, [], 'tables without the triggers');
});
