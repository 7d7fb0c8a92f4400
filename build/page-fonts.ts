import { mkdir, readFile, rename, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import subsetFont from 'subset-font'
import type { Alias } from 'vite'
import { iconNames } from '../src/kit/ui/icon-names.ts'
import { subsetIcons } from './icon-font.ts'

const fonts = fileURLToPath(new URL('../src/kit/ui/fonts', import.meta.url))
const cache = fileURLToPath(new URL('../.cache', import.meta.url))

/** The `unicode-range`s of the figures' font in `base.css`. */
const FIGURES = '%+,-./0123456789:·'

/** Has styles take fonts with only what pages show of them: small enough to stand in the style itself. */
export function pageFonts(): Promise<Alias[]> {
  return Promise.all([
    cutDown('material-icons-outlined.woff2', (font) => subsetIcons(font, iconNames)),
    cutDown('barlow-condensed-600.woff2', (font) => subsetFont(font, FIGURES, { targetFormat: 'woff2' })),
  ])
}

async function cutDown(name: string, subset: (font: Uint8Array) => Promise<Uint8Array>): Promise<Alias> {
  const replacement = join(cache, name)
  // Written aside first: another build may be reading it.
  const aside = `${replacement}.${process.pid}`
  await mkdir(cache, { recursive: true })
  await writeFile(aside, await subset(await readFile(join(fonts, name))))
  await rename(aside, replacement)
  return { find: new RegExp(`^.*/${name}$`), replacement }
}
