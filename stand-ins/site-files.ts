import { readFile } from 'node:fs/promises'
import { extname, resolve, sep } from 'node:path'

export interface SiteFile {
  status: 200
  /** Value for the `Content-Type` header. */
  type: string
  body: Buffer
}

/**
 * Reads files of a built site by the path of a request (`/pe/m/index.html`, query already cut off).
 * A path that ends with a slash gives the folder's `index.html`. Nothing outside `root` is ever read;
 * whatever cannot be served gives undefined.
 */
export function siteFiles(root: string): (path: string) => Promise<SiteFile | undefined> {
  const base = resolve(root)
  return async (path) => {
    const file = locate(base, path)
    if (file === undefined) return undefined
    try {
      return {
        status: 200,
        type: TYPES[extname(file)] ?? 'application/octet-stream',
        body: await readFile(file),
      }
    } catch {
      return undefined
    }
  }
}

function locate(base: string, path: string): string | undefined {
  let name: string
  try {
    name = decodeURIComponent(path)
  } catch {
    return undefined
  }
  if (name.includes('\0')) return undefined
  const file = resolve(base, `.${sep}${name.endsWith('/') ? `${name}index.html` : name}`)
  return file.startsWith(base + sep) ? file : undefined
}

const TYPES: Record<string, string> = {
  '.css': 'text/css; charset=utf-8',
  '.glb': 'model/gltf-binary',
  '.html': 'text/html; charset=utf-8',
  '.ico': 'image/x-icon',
  '.jpg': 'image/jpeg',
  '.js': 'text/javascript; charset=utf-8',
  '.json': 'application/json; charset=utf-8',
  '.map': 'application/json; charset=utf-8',
  '.m4a': 'audio/mp4',
  '.mp3': 'audio/mpeg',
  '.png': 'image/png',
  '.svg': 'image/svg+xml',
  '.txt': 'text/plain; charset=utf-8',
  '.wasm': 'application/wasm',
  '.wav': 'audio/wav',
  '.webp': 'image/webp',
  '.woff2': 'font/woff2',
}
