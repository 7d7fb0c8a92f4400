import { mkdir, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { createContext, runInContext } from 'node:vm'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { buildScript } from './scripts.ts'

let root: string

beforeAll(async () => {
  root = await mkdtemp(join(tmpdir(), 'scripts-'))
  await mkdir(join(root, 'pe/jump'), { recursive: true })
  await writeFile(
    join(root, 'pe/jump/jump-core.ts'),
    `export const JumpCore = { far: (cm?: number) => cm ?? '立定跳远' }`,
  )
  await writeFile(join(root, 'pe/jump-core.script.ts'), `export { JumpCore } from './jump/jump-core.ts'`)
  await writeFile(join(root, 'pe/two.script.ts'), 'export const A = {}, B = {}')
})

afterAll(() => rm(root, { recursive: true }))

test('gives a page its module object, and a module loader the same one without touching the page', async () => {
  await buildScript(root, 'pe/jump-core.script.ts', root)
  const script = await readFile(join(root, 'pe/jump-core.js'), 'utf8')

  const page = createContext({})
  runInContext(script, page)
  expect(Object.keys(page)).toEqual(['JumpCore'])
  expect(runInContext('JumpCore.far()', page)).toBe('立定跳远')

  const loader = createContext({ module: { exports: {} } })
  runInContext(script, loader)
  expect(Object.keys(loader)).toEqual(['module'])
  expect(runInContext('module.exports.far(210)', loader)).toBe(210)
})

test('refuses a script with more than one object', async () => {
  await expect(buildScript(root, 'pe/two.script.ts', root)).rejects.toThrow('must export one object')
})
