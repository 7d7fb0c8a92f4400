import { randomUUID } from 'node:crypto'
import { expect, test } from 'vitest'
import { registrationQueue } from '../../../../stand-ins/phone-app/registration-queue.ts'
import { project } from './project.ts'

const teacher = { accountId: 'a1', workspaceId: 's1' }
const queue = await registrationQueue({
  ...teacher,
  sourceDeviceId: randomUUID(),
  targetDeviceId: randomUUID(),
})
const clock = {
  now: () => 0,
  after(_: number, run: () => void) {
    run()
    return () => {}
  },
}
const projected = (snapshot: unknown) => project(snapshot, { ...teacher, check: () => true }, clock)

test('each registration has its status, and only those that count are scored', async () => {
  const { feed, summary } = await projected(queue)
  const statuses = feed.nativeQueue.records.map(({ status }) => status)
  expect(statuses).toEqual(['committed', 'superseded', 'rejected', 'invalid', 'pending', 'received'])
  // The valid ones are the `committed`, the `pending` and the `received` registration.
  expect(summary).toMatchObject({ totalRecords: 6, validRecords: 3 })
  const records = feed.fitness.batches[0]?.records
  expect(records).toMatchObject([
    { total: { single: { status: 'incomplete' } } },
    { items: { run_50m_s: { raw: 9.4, score: 100 } } },
    { _itemReview: { run_50m_s: 'unknown' } },
    { _itemReview: { run_50m_s: 'pending' } },
  ])
  expect(records?.[1]?._comparison_window?.end).toBe(queue.batches[0]?.records[1]?.takenAt)
  // The window could be read directly above, but being non-enumerable it must not reach the JSON
  // text.
  expect(JSON.stringify(feed)).not.toContain('_comparison_window')
})

test('two corrections of one result, or one of itself, leave the item unscored', async () => {
  // The first registration returns as a correction of itself, and the fifth gets a twin with a new
  // id. The four conflicts are that first one, the twins and the result that both correct.
  const [first, , , , correction] = queue.batches[0]?.records ?? []
  const records = [
    ...(queue.batches[0]?.records ?? []).slice(1),
    { ...correction, recordId: randomUUID() },
    { ...first, revisionOf: first?.recordId },
  ]
  const { summary } = await projected({ ...queue, batches: [{ ...queue.batches[0], records }] })
  expect(summary).toMatchObject({ conflict: 4, validRecords: 1 })
})

test.each([
  ['二年级1班', '二年级2班', '本机任务摘要不一致'],
  ['"workspaceId":"s1"', '"workspaceId":"s2"', '本机资料的账号、学校或来源无效'],
  ['林一诺', '林二诺', '本机登记资料无法核对'],
  ['"revision":1', '"revision":0', '入账回执与原记录不一致'],
  ['algorithm@3', 'algorithm@2', 'canonical'],
])('%s changed to %s refuses it whole', async (was, now, message) => {
  // With a string pattern, `replace` changes the first occurrence only.
  await expect(projected(JSON.parse(JSON.stringify(queue).replace(was, now)))).rejects.toThrow(message)
})
