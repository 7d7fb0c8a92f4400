import { posix } from 'node:path'
import type { Plugin } from 'vite'

/** Counts failures by script, once for the page: whoever asks after a success gets that same module. */
const IMPORT_ANEW = `function importAnew(name) {
  const failures = (globalThis.failedImports ??= new Map())
  const address = new URL(name, import.meta.url).href
  const count = failures.get(address) ?? 0
  return import(count ? address + '?again=' + count : address).catch((error) => {
    failures.set(address, count + 1)
    throw error
  })
}`

/**
 * A browser never asks again for a script whose import has failed, and Safari does not even tell which one it was.
 * Only the build knows the addresses, so it has every `import()` ask under a new one after a failure.
 */
export function freshImports(): Plugin {
  return {
    name: 'fresh-imports',
    renderChunk(code, { fileName, dynamicImports }) {
      const names = dynamicImports.map((file) => `./${posix.relative(posix.dirname(fileName), file)}`)
      const rewritten = code.replace(/\bimport\((["'`])(.+?)\1\)/g, (call, _quote, name: string) =>
        names.includes(name) ? `importAnew(${JSON.stringify(name)})` : call,
      )
      return rewritten === code ? null : { code: `${rewritten}\n${IMPORT_ANEW}`, map: null }
    },
  }
}
