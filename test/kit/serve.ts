/** Serves the page that shows the kit. The scripts are built again whenever the page is loaded. */
import { context } from 'esbuild';

export async function serveKit(port = 0) {
  const build = await context({
    entryPoints: ['test/kit/page.ts'],
    outdir: 'test/kit',
    write: false,
    bundle: true,
    format: 'iife',
    // The constants that `build/build.ts` sets in the app.
    define: { UPDATE_KEY: '""', WEB: 'false' },
    logLevel: 'warning',
  });
  const server = await build.serve({ servedir: 'test/kit', port, host: '127.0.0.1' });
  return { url: `http://127.0.0.1:${server.port}/`, end: () => build.dispose() };
}
// For `npm run kit`.
if (process.argv.includes('--open')) console.log(`The kit is at ${(await serveKit(8070)).url}`);
