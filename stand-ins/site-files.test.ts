/*
 * Lays out a temporary site with a text file beside it and checks which request paths `siteFiles`
 * answers.
 */
import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { siteFiles } from './site-files.ts'

test('only files inside the site are served', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'site-files-'))
  onTestFinished(() => rm(folder, { recursive: true }))
  await mkdir(join(folder, 'site/m'), { recursive: true })
  await writeFile(join(folder, 'site/m/index.html'), '首页')
  // Its path begins with that of the `site` folder, so comparing prefixes without the separator
  // would let it through.
  await writeFile(join(folder, 'site-secret.txt'), 'secret')
  const file = siteFiles(join(folder, 'site'))
  expect((await file('/m/'))?.body.toString()).toBe('首页')
  // Also covers a folder without its slash, a broken escape and a null character.
  const outside = [
    '/../site-secret.txt',
    '/%2e%2e/site-secret.txt',
    '/..%2fsite-secret.txt',
    '/m',
    '/%',
    '/a%00',
  ]
  expect(await Promise.all(outside.map(file))).toEqual(outside.map(() => undefined))
})
