import { readFile } from 'node:fs/promises'
import { fileURLToPath } from 'node:url'
import { build } from 'esbuild'
import type { Answer } from '../common/server.ts'

/** A file of one of the computer's own pages. */
export async function pageFile(file: URL, type: string): Promise<Answer> {
  return { status: 200, type, body: await readFile(file) }
}

/** The script of one of the computer's own pages, bundled when it is asked for. */
export async function pageScript(entry: URL): Promise<Answer> {
  const { outputFiles } = await build({
    entryPoints: [fileURLToPath(entry)],
    bundle: true,
    write: false,
    format: 'esm',
    jsx: 'automatic',
    jsxImportSource: 'preact',
  })
  const body = outputFiles[0]?.contents ?? new Uint8Array()
  return { status: 200, type: 'text/javascript; charset=utf-8', body }
}
