/*
 * Collects licence texts into one string, a chapter for each shipped library and font. The lock
 * file says which packages count, their installed folders supply the texts, and fonts bring theirs
 * as `.licence.txt` files beside them. The packages must be installed, or reading their folders
 * fails.
 */
import { readdir, readFile } from 'node:fs/promises'
import { basename, join } from 'node:path'
import { fileURLToPath } from 'node:url'

const project = fileURLToPath(new URL('..', import.meta.url))
const FONTS = 'src/kit/ui/fonts'

interface LockedPackage {
  version: string
  /** Comes only with the tools, or only on some machines: no page carries it. */
  dev?: boolean
  devOptional?: boolean
  optional?: boolean
}

/** The licence texts of all that the site ships and others have made. Throws where a library brings none. */
export async function licences(): Promise<string> {
  const lock = JSON.parse(await readFile(join(project, 'package-lock.json'), 'utf8'))
  const packages = Object.entries(lock.packages as Record<string, LockedPackage>)
  // The lock file lists the project itself under an empty folder name, which the test for `folder`
  // leaves out.
  const shipped = packages.filter(
    ([folder, { dev, devOptional, optional }]) => folder && !dev && !devOptional && !optional,
  )
  const libraries = shipped.map(async ([folder, { version }]) => {
    // Cuts after the last `node_modules/`, so `node_modules/a/node_modules/b` gives `b`, and a
    // scoped name keeps its scope.
    const name = folder.slice(folder.lastIndexOf('node_modules/') + 'node_modules/'.length)
    return chapter(`${name} ${version}`, await libraryLicence(join(project, folder)))
  })
  const texts = (await readdir(join(project, FONTS))).filter((file) => file.endsWith('.licence.txt'))
  const fonts = texts.map(async (file) =>
    chapter(basename(file, '.licence.txt'), await readFile(join(project, FONTS, file), 'utf8')),
  )
  // `Promise.all` keeps the order given, libraries before fonts, and a single failure rejects the
  // whole.
  return (await Promise.all([...libraries, ...fonts])).join('\n')
}

const chapter = (title: string, text: string) => `${'='.repeat(80)}\n${title}\n\n${text.trim()}\n`

async function libraryLicence(folder: string): Promise<string> {
  const files = await readdir(folder)
  // Accepts both spellings and any ending, and joins several matches, such as a licence and a
  // notice.
  const own = files.filter((file) => /^(licen[cs]e|copying|notice)\b/i.test(file))
  if (own.length > 0) {
    return (await Promise.all(own.map((file) => readFile(join(folder, file), 'utf8')))).join('\n')
  }
  const readme = files.find((file) => /^readme\b/i.test(file))
  // Without such a file, the text after a readme heading that says just "License" or "Licence" is
  // taken, up to the next such heading or the end.
  const [, text] = readme ? (await readFile(join(folder, readme), 'utf8')).split(/^#+ licen[cs]e$/im) : []
  if (!text) throw new Error(`${folder} has no licence text`)
  return text
}
