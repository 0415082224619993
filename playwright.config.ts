import { existsSync } from 'node:fs';
import { defineConfig } from '@playwright/test';

const folders = (process.env.PATH ?? '').split(':');
// The shell without windows needs half the time of the whole browser.
const installed = ['chromium-headless-shell', 'chromium', 'chromium-browser', 'google-chrome']
  .flatMap(name => folders.map(folder => `${folder}/${name}`))
  .find(existsSync);

export default defineConfig({
  testDir: 'test',
  testMatch: '*.test.ts',
  outputDir: 'test-results',
  fullyParallel: true,
  workers: process.env.CI ? 4 : 3,
  // A test that fails now and then has found something: no retry hides it.
  retries: 0,
  // These limits only end what hangs. A busy machine may need many times as long for everything.
  timeout: 900_000,
  expect: { timeout: 30_000 },
  reporter: [['list']],
  use: {
    viewport: { width: 400, height: 800 },
    hasTouch: true,
    // Two screens are on view while one slides over the other.
    contextOptions: { reducedMotion: 'reduce' },
    actionTimeout: 60_000,
    screenshot: 'only-on-failure',
    launchOptions: { executablePath: process.env.CHROMIUM || installed },
  },
});
