/*
 * Sends batches through create and assemble and checks the round trip, the exact text and the
 * refusals on both sides. Refusals of create start from the shared batch with one member changed
 * in a copy. For assemble, either a single part is altered, or partsOf wraps a changed text in
 * matching digests so that it gets past the damage checks and reaches those on the content.
 */
import { createHash } from 'node:crypto'
import { expect, onTestFinished, test, vi } from 'vitest'
import { cutIntoParts } from '../../../kit/bytes/digested-parts.ts'
import { updateLocalCell } from '../local-batch/changes.ts'
import { PE_M_FINAL_BATCH_TRANSFER } from '../published/batch-transfer.ts'
import { AS_SCORES, BATCH, batchOf, SCORES } from '../testing/sample-batch.ts'

const { create, assemble } = PE_M_FINAL_BATCH_TRANSFER
const owner = { accountId: 'a1', workspaceId: 's1' }
const sha256 = (data: Uint8Array | string) => createHash('sha256').update(data).digest('hex')
const batch = batchOf([SCORES], { settings: AS_SCORES })

/** Parts with true digests around any text at all. */
async function partsOf(text: string) {
  const { revision, parts } = await cutIntoParts(new TextEncoder().encode(text), async (bytes) =>
    sha256(bytes),
  )
  const head = { version: 1, owner, batchId: BATCH, revision, transferId: `${BATCH}:${revision}` }
  return parts.map((part) => ({ ...head, ...part }))
}

test('a batch travels although its file had line breaks in cells, and a tab was pasted into a value', async () => {
  // member-rules refuses control characters in texts, so the line breaks and the tab have to be
  // turned into spaces before create sees the batch.
  const broken = batchOf([['姓名,跳绳\n(次),50米', '张\r\n三,150\n补测,8.6']])
  const corrected = updateLocalCell(broken, `${BATCH}-r1`, '50米', '8.5\t8.4')
  expect(corrected.students).toMatchObject([{ name: '张 三', raws: { 跳绳: '150 补测', '50米': '8.5 8.4' } }])
  expect((await create(corrected, owner)).parts).toHaveLength(1)
})

test('the text that travels, with the platform’s digests and without', async () => {
  const project = (name: string) =>
    `{"key":"${name}","name":"${name}","sourceKind":"raw","mode":"pending","maxScore":null,"weight":null}`
  // Written out by hand to pin the member order and the defaults. Projects keep the order of their
  // columns, while raws are sorted, with the integer-like names 9 and 10 in front.
  const text = [
    '{"version":1,"owner":{"accountId":"a1","workspaceId":"s1"},',
    `"batch":{"id":"${BATCH}","name":"期末","date":"2026-01-09","source":"手机逐人录入","createdAt":"",`,
    `"projects":[${['跳绳', '10', '9', '仰卧'].map(project)}],`,
    `"students":[{"localRowId":"${BATCH}-r1","name":"张三","className":"五年级3班","fileNumber":"","fileUid":"",`,
    '"gender":"","raws":{"9":"c","10":"b","仰卧":"d","跳绳":"a"},"source":{"table":"表格1","row":2}}],',
    '"scheme":{"mode":"sum","maxTotal":null,"bands":null}}}',
  ].join('')
  const small = batchOf([['姓名,跳绳,10,9,仰卧', '张三,a,b,c,d']])
  const expected = JSON.stringify(await partsOf(text))
  expect(JSON.stringify((await create(small, owner)).parts)).toBe(expected)
  // An empty `crypto` offers no digests of the platform, so the second run has to get them another
  // way and still produce identical parts.
  vi.stubGlobal('crypto', {})
  // Registered as a callback so that the global comes back even when the expectation below fails.
  onTestFinished(() => void vi.unstubAllGlobals())
  expect(JSON.stringify((await create(small, owner)).parts)).toBe(expected)
})

test('a sum of scores arrives with its full score, and a correction is a new revision', async () => {
  const { snapshot, revision, parts } = await create(batch, owner)
  // Both projects are scored directly, so the sum is known: 10 + 20 = 30.
  expect(snapshot.batch.scheme?.maxTotal).toBe(30)
  expect(await assemble(parts, owner)).toEqual(snapshot)
  expect(Object.isFrozen(snapshot.batch.students[0]?.raws)).toBe(true)
  // The second student had no value for 运球, so filling it in changes the text and therefore its
  // digest.
  expect((await create(updateLocalCell(batch, `${BATCH}-r2`, '运球', '9'), owner)).revision).not.toBe(
    revision,
  )
})

/**
 * Only the row at place 0 gets the change; the others are passed on as they are.
 */
const withFirst = (list: 'projects' | 'students', change: object) => ({
  [list]: batch[list].map((row, place) => (place ? row : { ...row, ...change })),
})
const lines = (bands: object) => ({ scheme: { mode: 'sum', bands } })
const at = (value: number, op = 'gte') => ({ value, op })

// Each change must bring just one fault, because normalize stops at the first. A line above 30
// cannot be reached when the full score is 30, and the copied row id is noticed only at the second
// student, who then repeats it.
test.each<[message: string, change: object]>([
  ['批次含未知字段：note', { note: '' }],
  ['本机批次标识或状态无效', { computerStatus: 'sent' }],
  ['学生数量须为 1～5000', { students: [] }],
  ['批次名无效', { name: '期\n末' }],
  ['项目权重无效', { scheme: null }],
  ['等级线顺序无效', lines({ good: at(20), pass: at(20) })],
  ['等级线须在总评满分范围内', lines({ excellent: at(30, 'gt') })],
  ['与系统字段冲突', withFirst('projects', { key: 'constructor', name: 'constructor' })],
  ['待配置项目不能携带满分或权重', withFirst('projects', { mode: 'pending' })],
  ['项目满分无效', withFirst('projects', { maxScore: '10' })],
  ['本机学生行编号无效或重复', withFirst('students', { localRowId: `${BATCH}-r2` })],
  ['成绩含未知字段：铅球', withFirst('students', { raws: { 铅球: '1' } })],
  ['原始成绩含公式样式文本', withFirst('students', { raws: { 跳绳: '@1' } })],
])('not sent: %s', (message, change) =>
  expect(create({ ...batch, ...change }, owner)).rejects.toThrow(message),
)

test('many parts are joined in any order, but only when all are there and unchanged', async () => {
  // Enough rows to fill three parts; the guard below fails the test if the chunk size ever makes
  // it another number.
  const rows = Array.from({ length: 3000 }, (_, i) => `${i},学生${i},${i}`)
  const { snapshot, parts } = await create(batchOf([['学号,姓名,跳绳', ...rows]]), owner)
  const [first, second, last] = parts
  if (!first || !second || !last || parts.length !== 3) throw new Error('three parts were expected')
  expect(await assemble([last, first, second], owner)).toEqual(snapshot)

  // The eight characters cut from the end are replaced by eight others, so the length and the
  // padding still suit a full chunk and only the digest can tell the damage.
  const data = `A${second.data.slice(1, -8)}AAAAAA==`
  // The cases follow the order of the checks, each getting one step further. The last one carries
  // a correct digest for its altered bytes, so only the digest of the whole refuses it.
  const refusals: [message: string, second: object][] = [
    ['分片重复或冲突', first],
    ['分片来自不同批次或版本', { ...second, totalBytes: 5 }],
    ['分片编码无效', { ...second, data: 'QQ=' }],
    ['分片编码不规范', { ...second, data: 'QR==' }],
    ['分片字节长度不符', { ...second, data: 'QQ==' }],
    ['分片内容损坏', { ...second, data }],
    ['批次内容损坏或版本不符', { ...second, data, partDigest: sha256(Buffer.from(data, 'base64')) }],
  ]
  for (const [message, part] of refusals)
    await expect(assemble([first, part, last], owner)).rejects.toThrow(message)
})

// A string pattern replaces only its first occurrence. Removing `fileUid` fails because normalize
// puts it back as an empty text, and a total of 31 fails because the sum is worked out again as
// 30.
test.each<[message: string, from: string, to: string]>([
  ['批次文本编码无效', '{', '['],
  ['批次含未知字段：computerStatus', '"projects"', '"computerStatus":"local-only","projects"'],
  ['快照归属或批次编号不符', '"s1"', '"s2"'],
  ['快照字段或顺序不规范', '"fileUid":"",', ''],
  ['快照字段或顺序不规范', '"maxTotal":30', '"maxTotal":31'],
])('undamaged, but not made by a phone: %s (%#)', async (message, from, to) => {
  const text = JSON.stringify((await create(batch, owner)).snapshot).replace(from, to)
  await expect(assemble(await partsOf(text), owner)).rejects.toThrow(message)
})
