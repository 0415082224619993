/** What is being written in each group; it is still there when the person comes back. */
import { kept } from '../../device/kept.ts';
import { account } from '../../frame/session.ts';
import { thread } from './state.ts';

const key = `chtdraft${account.accountid}`;
const texts = kept.read<Record<string, string>>(key) ?? {};
let saving: ReturnType<typeof setTimeout> | undefined;

export const drafts = {
  get text() {
    return texts[thread.group?.groupId ?? 0] ?? '';
  },
};
export function write(text: string) {
  const id = thread.group?.groupId ?? 0;
  if (text) texts[id] = text;
  else delete texts[id];
  clearTimeout(saving);
  saving = setTimeout(() => kept.write(key, texts), text ? 300 : 0);
}
