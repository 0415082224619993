/**
 * Builds the modules. A module's page starts from one script with all that its home needs; each screen that opens later
 * is a script of its own, with its styles, and takes from the first whatever that has already.
 */
import { rmSync } from 'node:fs';
import { dirname, relative, resolve } from 'node:path';
import { type BuildOptions, build, type Plugin } from 'esbuild';
import { type Page, writePage } from './pages.ts';
import { screenStyles } from './styles.ts';

/**
 * The bundler makes a script of the files that the same scripts need. A later screen that needs the module's first
 * script, which is always there, keeps it whole: it would fall into a dozen files, each read on its own.
 */
const laterScreens = (first: string): Plugin => ({
  name: 'later screens',
  setup(bundle) {
    bundle.onResolve({ filter: /./ }, async ({ path, importer, resolveDir, kind, pluginData }) => {
      if (kind !== 'dynamic-import' || pluginData) return undefined;
      const found = await bundle.resolve(path, { importer, resolveDir, kind, pluginData: true });
      return { ...found, namespace: 'later screens' };
    });
    bundle.onLoad({ filter: /./, namespace: 'later screens' }, ({ path }) => ({
      contents: `import ${JSON.stringify(resolve(first))}; export * from ${JSON.stringify(path)};`,
      resolveDir: dirname(path),
    }));
  },
});

export async function buildModule(options: BuildOptions, root: string, pages: readonly Page[]) {
  /** Pages that start from the same file share its script. */
  const entries = new Map([...pages].reverse().map(({ entry, path }) => [entry, path]));
  const first = pages[0]!;
  // Where each page starts from a script of its own, none of them is there on all.
  const later = entries.size === 1 ? [laterScreens(first.entry)] : [];
  const { metafile } = await build({
    ...options,
    format: 'esm',
    splitting: true,
    metafile: true,
    plugins: [...later, screenStyles([...entries.keys()])],
    outdir: root,
    chunkNames: `${dirname(first.path)}/part-[hash]`,
    entryPoints: Array.from(entries, ([file, out]) => ({ in: file, out })),
  });
  const inRoot = (file: string) => relative(root, file);
  // The styles of the first script, which later screens import.
  for (const file of Object.keys(metafile.outputs)) {
    if (/part-\w+\.css$/.test(file)) rmSync(file);
  }

  for (const page of pages) {
    const start = entries.get(page.entry)!;
    const { imports, inputs } = metafile.outputs[`${root}/${start}.js`]!;
    const scripts = imports.filter(({ kind }) => kind === 'import-statement').map(({ path }) => inRoot(path));
    // Where later screens share all of it, the script itself is empty.
    if (Object.keys(inputs).length) scripts.push(`${start}.js`);
    writePage(root, page, { scripts, styles: `${start}.css` });
  }
}
