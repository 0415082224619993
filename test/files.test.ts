import { readFileSync } from 'node:fs';
import type { Frame } from '@playwright/test';
import { build } from 'esbuild';
import { expect, type Person, test } from './fixture.ts';

let script = '';
test.beforeAll(async () => {
  const { outputFiles } = await build({
    entryPoints: ['test/files-page.ts'],
    bundle: true,
    write: false,
    format: 'iife',
    outdir: 'none',
    define: { UPDATE_KEY: '""', 'import.meta.url': 'self.location.href' },
  });
  script = outputFiles.find(({ path }) => path.endsWith('.js'))!.text;
});

/** Opens an account with the page of this test in the place of "Share". */
async function openFiles(person: Person, number: string, account: string | RegExp): Promise<Frame> {
  await person.signIn(number);
  await person.open(account);
  await person.module('Share').locator('#app').first().waitFor();
  const frame = person.frame('/wall/');
  await frame.evaluate(script);
  await frame.getByRole('heading', { name: 'Files' }).waitFor();
  return frame;
}

test('a document travels with its name and bytes', async ({ person }) => {
  const asha = await person();
  const frame = await openFiles(asha, '9000000001', 'Asha Rao');
  await frame.getByRole('button', { name: 'Attach' }).click();
  const chooser = asha.page.waitForEvent('filechooser');
  await frame.getByRole('button', { name: 'Document' }).click();
  const name = 'a@b, "ср" 100%.bin2';
  await (await chooser).setFiles({ name, mimeType: 'application/octet-stream', buffer: readFileSync('package.json') });
  await expect(frame.getByText(name)).toBeVisible();
  await frame.getByRole('button', { name: 'Remove' }).waitFor();
  await frame.getByRole('button', { name: 'Send' }).click();
  await expect(frame.getByRole('article')).toContainText(name);
});
