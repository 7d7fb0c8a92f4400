import { join } from 'node:path'
import { build } from 'esbuild'
import { builtTextInScripts } from './built-text.ts'
import type { PlainScript } from './plain-scripts.ts'
import { browserTargets } from './targets.ts'

/** Builds a script that puts its one object on the page, or hands it to the module loader where there is one. */
export async function buildScript(
  root: string,
  script: PlainScript,
  outDir: string,
  cloudApi?: string,
): Promise<void> {
  const { address, module, name } = script
  await build({
    stdin: { contents: `export { ${name} } from './${module}'`, resolveDir: root },
    outfile: join(outDir, address),
    bundle: true,
    minify: true,
    charset: 'utf8',
    logLevel: 'silent',
    target: browserTargets,
    define: { 'import.meta.env': JSON.stringify({ VITE_CLOUD_API: cloudApi }) },
    plugins: [builtTextInScripts],
    format: 'iife',
    globalName: 'script',
    banner: { js: '(() => {' },
    footer: {
      js: `if (typeof module === 'object' && module.exports) module.exports = script.${name}
else globalThis.${name} = script.${name}
})()`,
    },
  })
}
