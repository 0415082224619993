/**
 * Builds the modules of the app. The page of a module starts with one script, which has everything for the module's
 * first screen. Each other screen is a script of its own, which also contains the screen's styles. It imports the code
 * that the first script already has.
 */
import { rmSync } from 'node:fs';
import { dirname, relative, resolve } from 'node:path';
import { type BuildOptions, build, type Plugin } from 'esbuild';
import { type Page, writePage } from './pages.ts';
import { screenStyles } from './styles.ts';

const secondCall = 'second call';
/**
 * Keeps the first script in one piece. The bundler splits off every group of files that several scripts share, so the
 * first script would fall into a dozen small files. With this plugin every later screen imports the whole first file,
 * so the bundler finds no part of it that only some scripts share. The chat's "marks.ts", for example, is loaded by way
 * of a file with the lines `import "chat/index.ts"; export * from "marks.ts"`.
 */
const laterScreens = (firstFile: string): Plugin => ({
  name: 'later screens',
  setup(bundle) {
    bundle.onResolve({ filter: /./ }, async ({ path, importer, resolveDir, kind, pluginData }) => {
      const isLaterScreen = kind === 'dynamic-import';
      // `resolve` below asks this function again. Now esbuild itself has to find the file.
      if (!isLaterScreen || pluginData === secondCall) return undefined;
      const resolved = await bundle.resolve(path, { importer, resolveDir, kind, pluginData: secondCall });
      return { ...resolved, namespace: 'later screens' };
    });
    bundle.onLoad({ filter: /./, namespace: 'later screens' }, ({ path }) => ({
      contents: `import ${JSON.stringify(resolve(firstFile))}; export * from ${JSON.stringify(path)};`,
      resolveDir: dirname(path),
    }));
  },
});

/** Builds the scripts, styles and pages of a module into the folder `root`. */
export async function buildModule(options: BuildOptions, root: string, pages: readonly Page[]) {
  /**
   * The path of each script, by the file that it is built from. Pages with the same file share the script of the first
   * page, which comes last here and so replaces the paths of the others.
   */
  const scriptPaths = new Map([...pages].reverse().map(({ entry, path }) => [entry, path]));
  const firstPage = pages[0]!;
  // Where pages start with different scripts, there is no script that a later screen could always import.
  const firstScriptPlugins = scriptPaths.size === 1 ? [laterScreens(firstPage.entry)] : [];
  const { metafile } = await build({
    ...options,
    format: 'esm',
    splitting: true,
    metafile: true,
    plugins: [...firstScriptPlugins, screenStyles([...scriptPaths.keys()])],
    outdir: root,
    chunkNames: `${dirname(firstPage.path)}/part-[hash]`,
    entryPoints: Array.from(scriptPaths, ([file, path]) => ({ in: file, out: path })),
  });
  // Later screens import the first script, so the bundler writes the first script's styles once more for each of them.
  // The page links these styles already.
  for (const file of Object.keys(metafile.outputs)) {
    if (/part-\w+\.css$/.test(file)) rmSync(file);
  }

  for (const page of pages) {
    const scriptPath = scriptPaths.get(page.entry)!;
    const { imports, inputs } = metafile.outputs[`${root}/${scriptPath}.js`]!;
    const importedScripts = imports.filter(({ kind }) => kind === 'import-statement');
    const scripts = importedScripts.map(({ path }) => relative(root, path));
    // When later screens share everything in the page's own script, the bundler moves all code from there into a
    // "part-..." script. The page doesn't load the empty script that is left.
    if (Object.keys(inputs).length) scripts.push(`${scriptPath}.js`);
    writePage(root, page, { scripts, styles: `${scriptPath}.css` });
  }
}
