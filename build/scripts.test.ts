/*
 * Runs the real `buildScript` on a tiny module in a temporary folder, which is source root and
 * output folder at once, then runs the result in fresh contexts that have no globals but those
 * given.
 */
import { mkdir, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { createContext, runInContext } from 'node:vm'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { buildScript } from './scripts.ts'

const jump = { address: 'pe/jump-core.js', module: 'pe/jump/jump-core.ts', name: 'JumpCore' }
let root: string

beforeAll(async () => {
  root = await mkdtemp(join(tmpdir(), 'scripts-'))
  await mkdir(join(root, 'pe/jump'), { recursive: true })
  await writeFile(
    join(root, 'pe/jump/jump-core.ts'),
    `export const JumpCore = { far: (cm?: number) => cm ?? '立定跳远' }`,
  )
})

afterAll(() => rm(root, { recursive: true }))

test('gives a page its module object, and a module loader the same one without touching the page', async () => {
  await buildScript(root, jump, root)
  const script = await readFile(join(root, 'pe/jump-core.js'), 'utf8')

  const page = createContext({})
  runInContext(script, page)
  // The bundle's own variable `script` must not show up here: the function around it keeps it in.
  expect(Object.keys(page)).toEqual(['JumpCore'])
  expect(runInContext('JumpCore.far()', page)).toBe('立定跳远')

  // An object at `module.exports` is what the footer looks for before it falls back to a global.
  const loader = createContext({ module: { exports: {} } })
  runInContext(script, loader)
  expect(Object.keys(loader)).toEqual(['module'])
  expect(runInContext('module.exports.far(210)', loader)).toBe(210)
})

test('refuses a script whose module lacks the object', async () => {
  // The failure must name the missing export, so that the wrong row can be found.
  await expect(buildScript(root, { ...jump, name: 'RunCore' }, root)).rejects.toThrow('RunCore')
})
