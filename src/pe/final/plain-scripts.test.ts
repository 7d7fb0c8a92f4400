/*
 * Builds the plain scripts and tests the built files, not their sources: the sources give only
 * types here, which vanish at run time. Each test loads the core it needs through `load` and runs
 * a whole path through it, such as standards to rows and back, or a batch to parts and back. The
 * tests therefore also fail if bundling breaks a core.
 */
import { mkdtemp, rm } from 'node:fs/promises'
import { createRequire } from 'node:module'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { plainScripts } from '../../../build/plain-scripts.ts'
import { buildScript } from '../../../build/scripts.ts'
import type { PE_FINAL_APP_UTILS } from './published/app-utils.ts'
import type { PE_M_FINAL_BATCH_TRANSFER } from './published/batch-transfer.ts'
import type { PE_FINAL_SCORE } from './published/score.ts'
import { batchOf, SCORES } from './testing/sample-batch.ts'

/** A core as the teacher's computer gets it: one built file, and nothing beside it. */
async function load<Core>(name: string): Promise<Core> {
  const script = plainScripts.find((row) => row.name === name)
  if (!script) throw new Error(`${name} is no plain script`)
  // A new folder for each call also gives the script a new path, so `require` cannot answer with
  // an earlier build from its cache.
  const folder = await mkdtemp(join(tmpdir(), 'final-scripts-'))
  // Registered before the build, so the folder goes even if the build fails. It needs a running
  // test, so `load` cannot be called at the top of the file.
  onTestFinished(() => rm(folder, { recursive: true }))
  await buildScript('src', script, folder)
  // The built file is loaded with `require`, which an ES module has to create for itself.
  return createRequire(import.meta.url)(join(folder, script.address))
}

/**
 * Three kinds of item: a timed one with a ladder for girls, one with grades for everybody, and one
 * without a table whose value is the score. Their weights add up to 100.
 */
const items = [
  {
    name: '200米',
    unit: 'minsec',
    maxScore: 100,
    weight: 40,
    table: {
      女: [
        [45.5, 100],
        [68.21, 60],
      ],
    },
  },
  {
    name: '运球',
    criterion: 'graded',
    maxScore: 10,
    weight: 30,
    table: {
      '': [
        ['优秀', 10],
        ['B', 8],
      ],
    },
  },
  { name: '笔记', maxScore: 20, weight: 30 },
]

test('standards written to rows and read back keep their fingerprint', async () => {
  const engine = await load<typeof PE_FINAL_SCORE>('PE_FINAL_SCORE')
  const national = engine.nationalPrefill('1000米', 9, '男')
  const standards = [...items, { name: '1000米', unit: national?.unit, table: { 男: national?.ladder } }]
  const { meta, tableRows } = engine.standardsToRows(standards)
  // Pairs each header with the cell in its place, as reading a sheet would. The headers must
  // therefore stand in the order of the columns that `standardsToRows` writes.
  const under = (headers: string[], rows: unknown[][]) =>
    rows.map((row) => Object.fromEntries(headers.map((header, column) => [header, row[column]])))
  const read = engine.standardsFromRows(
    under(['项目名称', '类型', '单位', '方向', '满分', '权重（%）'], meta),
    under(['项目名称', '性别', '成绩', '得分'], tableRows),
  )
  // The items above hold just four table entries, so more than 20 rows show that the national
  // ladder was really found and written.
  expect(tableRows.length).toBeGreaterThan(20)
  expect(read.warnings).toEqual([])
  expect(engine.itemsFingerprint(read.items)).toBe(engine.itemsFingerprint(standards))
})

test('report and prompt name classes and items, never a student', async () => {
  const engine = await load<typeof PE_FINAL_SCORE>('PE_FINAL_SCORE')
  const students = [
    {
      name: '王雨桐',
      student_uid: 'stu-1',
      className: '五3班',
      gender: '女',
      raws: { '200米': '50秒', 运球: '优', 笔记: 20 },
    },
    { name: '李欣怡', student_uid: 'stu-2', className: '五3班', gender: '女', raws: { '200米': '3:99' } },
  ]
  const analysis = engine.analyze(items, engine.rejudge(items, students).next)
  // 50 seconds misses 45.5 but makes 68.21, so it earns 60 of 100, or 24 of the weight 40. 优
  // counts as 优秀 and 20 is full marks, adding 30 each: 84. The time 3:99 does not read, so the
  // second total is null.
  expect(analysis.students).toMatchObject([{ name: '王雨桐', total: 84 }, { total: null }])
  for (const text of [JSON.stringify(engine.buildSnapshot(analysis)), engine.aiPrompt(analysis)]) {
    // The class and item must be found as well, or an empty text would pass the check for names.
    expect(text).toMatch(/五3班.*运球/)
    expect(text).not.toMatch(/王雨桐|李欣怡|stu-/)
  }
})

test('the receiving end refuses a changed byte, a missing part and another school', async () => {
  const { create, assemble } = await load<typeof PE_M_FINAL_BATCH_TRANSFER>('PE_M_FINAL_BATCH_TRANSFER')
  const owner = { accountId: 'a1', workspaceId: 's1' }
  // Each added row has its own number and name, since a batch refuses repeated numbers in a class.
  const rows = Array.from({ length: 2000 }, (_, i) => `${i + 4},学生${i},8,18`)
  const { snapshot, parts } = await create(batchOf([[...SCORES, ...rows]]), owner)
  expect(await assemble(parts, owner)).toEqual(snapshot)
  // Changes the first character of the first part alone and keeps its length, so the content
  // itself has to be checked to notice it.
  const changed = parts.map((part) => (part.index ? part : { ...part, data: `A${part.data.slice(1)}` }))
  await expect(assemble(changed, owner)).rejects.toThrow('分片内容损坏')
  await expect(assemble(parts.slice(0, -1), owner)).rejects.toThrow('分片归属或元数据不一致')
  await expect(assemble(parts, { ...owner, workspaceId: 's2' })).rejects.toThrow('分片归属或元数据不一致')
})

test('the shared functions find a student however the class is spelt', async () => {
  const { matchIngestRow } = await load<typeof PE_FINAL_APP_UTILS>('PE_FINAL_APP_UTILS')
  const student = { name: '张三', className: '初一(3)班' }
  // 初一 and 7年级 are the same grade, and 3 and 03 the same class, so the student is found by name
  // although neither side has a uid.
  expect(matchIngestRow([student], { name: '张三' }, '7年级03班')).toEqual({ hit: student })
})
