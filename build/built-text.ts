import { resolve } from 'node:path'
import { build, type Plugin as ScriptPlugin } from 'esbuild'
import type { Plugin } from 'vite'
import { browserTargets } from './targets.ts'

const MARK = /\?built-text$/

/**
 * `import text from './main.ts?built-text'` gives a script or a style, bundled and lowered, as text: for
 * documents that carry their own. A script's exports stand in the variable `built`.
 */
export const builtText = (): Plugin => ({
  name: 'built-text',
  enforce: 'pre',
  resolveId: {
    filter: { id: MARK },
    // The ending keeps the plugins for styles and TypeScript away from what is plain script by then.
    handler: (id, importer = '') => `\0${resolve(importer, '..', id.replace(MARK, ''))}.built-text`,
  },
  load: {
    filter: { id: /\.built-text$/ },
    handler: (id) => moduleOf(id.slice(1, -'.built-text'.length)),
  },
})

/** The same for the plain scripts. */
export const builtTextInScripts: ScriptPlugin = {
  name: 'built-text',
  setup({ onResolve, onLoad }) {
    onResolve({ filter: MARK }, ({ path, resolveDir }) => ({
      path: resolve(resolveDir, path.replace(MARK, '')),
      namespace: 'built-text',
    }))
    onLoad({ filter: /./, namespace: 'built-text' }, async ({ path }) => ({ contents: await moduleOf(path) }))
  },
}

async function moduleOf(file: string): Promise<string> {
  const { outputFiles } = await build({
    entryPoints: [file],
    bundle: true,
    minify: true,
    write: false,
    charset: 'utf8',
    target: browserTargets,
    format: 'iife',
    globalName: 'built',
  })
  return `export default ${JSON.stringify(outputFiles.map(({ text }) => text).join(''))}`
}
