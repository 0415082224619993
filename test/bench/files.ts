/** Measures the speed of large uploads and downloads, and the memory that the server needs for 20 downloads at once. */
import { randomBytes } from 'node:crypto';
import { readFileSync, writeFileSync } from 'node:fs';
import { get } from 'node:http';
import { chromium } from '@playwright/test';
import config from '../../playwright.config.ts';
import { Person, people, startServer } from '../fixture.ts';

const megabytes = 24;

export async function bench(): Promise<[name: string, value: number, unit: string][]> {
  const server = await startServer();
  const browser = await chromium.launch(config.use?.launchOptions);
  const ravi = new Person(await browser.newPage(), server);
  await ravi.signIn(people.ravi.number);
  await ravi.open('Greenfield');
  const cookies = await ravi.page.context().cookies();
  await browser.close();
  // The calls below are made without the browser, but with Ravi's sign-in.
  const headers = { cookie: cookies.map(({ name, value }) => `${name}=${value}`).join('; ') };

  const form = new FormData();
  form.append('file', new File([randomBytes(megabytes * 2 ** 20)], 'large.dat'));
  /** Runs an upload or download and returns its speed in MB per second. */
  const speed = async (work: () => Promise<unknown>) => {
    const start = performance.now();
    await work();
    return (megabytes * 1000) / (performance.now() - start);
  };
  let fileId = '';
  const uploadSpeed = await speed(async () => {
    const answer = await fetch(`${server.url}/Upload/AppUpload`, { method: 'POST', body: form, headers });
    // The reply has a list with the ids of the uploaded files.
    [fileId] = (await answer.json()).fileIdListBean;
  });
  /** Downloads the file over a connection of its own, and doesn't keep what arrives. */
  const download = () =>
    new Promise<void>((done, fail) => {
      const call = get(`${server.url}/Upload/download/${fileId}`, { headers, agent: false });
      call.on('response', answer => answer.resume().on('end', done)).on('error', fail);
    });
  const downloadSpeed = await speed(download);

  // Resets the highest memory use that the system has noted, so that only the downloads below count.
  writeFileSync(`/proc/${server.pid}/clear_refs`, '5');
  await Promise.all(Array.from({ length: 20 }, download));
  const [, peakKilobytes] = /VmHWM:\s+(\d+)/.exec(readFileSync(`/proc/${server.pid}/status`, 'utf8'))!;
  await server.remove();
  return [
    [`upload of ${megabytes} MB`, uploadSpeed, 'MB/s'],
    [`download of ${megabytes} MB`, downloadSpeed, 'MB/s'],
    ['peak memory of the server while it serves 20 of them', Number(peakKilobytes) / 1024, 'MB'],
  ];
}
