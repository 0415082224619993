/**
 * The styles of a screen travel with it: a style sheet that a page's first script imports is linked, one that any other
 * file imports joins the page when that file is loaded.
 */
import { relative } from 'node:path';
import { build, type Plugin } from 'esbuild';

export const screenStyles = (entries: readonly string[]): Plugin => ({
  name: 'screen styles',
  setup(bundle) {
    bundle.onResolve({ filter: /\.css$/ }, async ({ path, importer, resolveDir, kind, pluginData }) => {
      if (kind !== 'import-statement' || pluginData || entries.includes(relative('.', importer))) return undefined;
      const found = await bundle.resolve(path, { importer, resolveDir, kind, pluginData: true });
      return { ...found, namespace: 'screen styles', sideEffects: true };
    });
    bundle.onLoad({ filter: /./, namespace: 'screen styles' }, async ({ path }) => {
      const { outputFiles } = await build({ entryPoints: [path], bundle: true, minify: true, write: false });
      return {
        contents: `const sheet = new CSSStyleSheet();
          sheet.replaceSync(${JSON.stringify(outputFiles[0]!.text)});
          document.adoptedStyleSheets.push(sheet);`,
        watchFiles: [path],
      };
    });
  },
});
