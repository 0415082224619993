/** Settings for the browser stories in `test/`. */
import { existsSync } from 'node:fs';
import { defineConfig } from '@playwright/test';

const programFolders = (process.env.PATH ?? '').split(':');
// The headless shell comes first, because it takes half as long as a complete browser.
const installedBrowser = ['chromium-headless-shell', 'chromium', 'chromium-browser', 'google-chrome']
  .flatMap(name => programFolders.map(folder => `${folder}/${name}`))
  .find(existsSync);

export default defineConfig({
  testDir: 'test',
  testMatch: '*.test.ts',
  outputDir: 'test-results',
  fullyParallel: true,
  workers: process.env.CI ? 4 : 3,
  // A test that fails only sometimes has found a real fault. A retry would hide it.
  retries: 0,
  // The time limits are long, because everything takes many times longer on a busy machine. They only end what hangs.
  timeout: 900_000,
  expect: { timeout: 30_000 },
  reporter: [['list']],
  use: {
    viewport: { width: 400, height: 800 },
    hasTouch: true,
    // Without this, a new screen slides over the old one, and tests would find the things of both.
    contextOptions: { reducedMotion: 'reduce' },
    actionTimeout: 60_000,
    screenshot: 'only-on-failure',
    launchOptions: { executablePath: process.env.CHROMIUM || installedBrowser },
  },
});
