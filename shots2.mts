import { execSync } from 'node:child_process';
import { chromium } from '@playwright/test';
import { Person, startServer } from './test/fixture.ts';

const server = await startServer();
const browser = await chromium.launch({ executablePath: process.argv[2], args: process.argv.slice(3) });
const root = execSync(`pgrep -P ${process.pid}`).toString().trim().split('\n');
const cpu = () => {
  const all = execSync('ps -eo pid,ppid,cputimes,args --no-headers')
    .toString()
    .trim()
    .split('\n')
    .map(l => l.trim().split(/\s+/));
  const kids = new Set(root);
  let grew = true;
  while (grew) {
    grew = false;
    for (const [pid, ppid] of all)
      if (kids.has(ppid!) && !kids.has(pid!)) {
        kids.add(pid!);
        grew = true;
      }
  }
  const by: Record<string, number> = {};
  for (const [pid, , t, ...args] of all)
    if (kids.has(pid!)) {
      const type = /--type=([\w-]+)/.exec(args.join(' '))?.[1] ?? args[0]!.split('/').pop()!;
      const sub = /utility-sub-type=([\w.]+)/.exec(args.join(' '))?.[1] ?? '';
      by[type + sub] = (by[type + sub] ?? 0) + Number(t);
    }
  return JSON.stringify(by);
};
const context = await browser.newContext({ viewport: { width: 400, height: 800 } });
const me = new Person(await context.newPage(), server);
console.log('start', cpu());
await me.install();
console.log('installed', cpu());
await me.signIn('9000000008');
console.log('signed in', cpu());
await me.open('Nina Paul');
await me.page.waitForTimeout(3000);
console.log('opened', cpu());
await me.page.waitForTimeout(10000);
console.log('idle 10 s', cpu());
await browser.close();
await server.end();
