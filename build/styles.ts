/**
 * Puts the styles of a screen into the screen's own script, which adds them to the page when it is loaded. The style
 * sheets that a page's first file imports become a file of their own instead, which the page links.
 */
import { relative } from 'node:path';
import { build, type Plugin } from 'esbuild';

const secondCall = 'second call';

/** `firstFiles` are the files that pages start from. */
export const screenStyles = (firstFiles: readonly string[]): Plugin => ({
  name: 'screen styles',
  setup(bundle) {
    bundle.onResolve({ filter: /\.css$/ }, async ({ path, importer, resolveDir, kind, pluginData }) => {
      const isImportedByScreen = kind === 'import-statement' && !firstFiles.includes(relative('.', importer));
      if (!isImportedByScreen) return undefined;
      // `resolve` below asks this function again. Now esbuild itself has to find the file.
      if (pluginData === secondCall) return undefined;
      const resolved = await bundle.resolve(path, { importer, resolveDir, kind, pluginData: secondCall });
      return { ...resolved, namespace: 'screen styles', sideEffects: true };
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
