/*
 * Checks how a roster and records are packed into envelopes and parts, with real SHA-256 digests
 * and no storage or network. Joined parts must give back the envelope's exact bytes, batches must
 * keep the order of the records and stay within the size limit, and bad rosters, records or owners
 * must be refused. The builders at the top give a valid student, record and origin, which the
 * tests then enlarge or spoil.
 */
import { createHash, webcrypto } from 'node:crypto'
import { expect, test } from 'vitest'
import { createDigests } from '../link/proof/text-digest.ts'
import type { TransferSource } from '../mhub-api.ts'
import type { LocalRosterEntry } from '../records.ts'
import { createLocalTransfer, groupBySize } from './envelope.ts'

const { create, createBatches, CHUNK_BYTES, MAX_BYTES } = createLocalTransfer(
  createDigests({ subtle: webcrypto.subtle as SubtleCrypto }),
)

const owner = { accountId: 'a1', workspaceId: 's1' }
const student = (uid = 'stu-1'): LocalRosterEntry => ({ uid, name: '陈小雨', className: '初一(3)班' })
const note = (n = 0, text = ''): TransferSource => ({
  qid: `q-abcdefgh-${n}`,
  type: 'rollcall',
  data: { text },
  at: '2026-09-07T00:00:00.000Z',
})
/**
 * The two fields belong together: the table below refuses a roll call that has the recovery mode
 * but not the original destination.
 */
const back = {
  originalDestination: 'http://192.168.1.20:8765:1a2b',
  recoveryMode: 'manual-original-computer',
} as const

test('the parts put together are the envelope, and equal content is the same transfer', async () => {
  // Packing normalises the roster: the number 0 becomes an empty string, the grade 7 becomes '7',
  // the absent gender is filled in as empty, and the unknown field `note` is dropped.
  const roster = [{ ...student(), number: 0, grade: 7, note: 'x' } as unknown as LocalRosterEntry]
  // Each 场 takes three bytes in UTF-8, so the text alone has 300,000 bytes and the envelope needs
  // a second part.
  const { envelope, parts } = await create(roster, [note(1, '场'.repeat(100_000))], owner)
  const bytes = Buffer.concat(parts.map(({ data }) => Buffer.from(data, 'base64')))
  expect(JSON.parse(bytes.toString())).toEqual(envelope)
  expect(envelope.payload.roster).toEqual([{ ...student(), number: '', gender: '', grade: '7' }])
  expect(parts.map(({ index, count, totalBytes }) => [index, count, totalBytes])).toEqual([
    [0, 2, bytes.length],
    [1, 2, bytes.length],
  ])
  // Each part carries the hash of the whole envelope's bytes, not of its own piece.
  expect(parts[1]?.revision).toBe(createHash('sha256').update(bytes).digest('hex'))
  expect(Buffer.from(parts[0]?.data ?? '', 'base64')).toHaveLength(CHUNK_BYTES)

  // Digests made without `subtle` must agree exactly, because the transfer number is cut from a
  // digest and equal content has to keep its number.
  const inSoftware = createLocalTransfer(createDigests({ subtle: undefined }))
  expect((await inSoftware.create(roster, [note(1, '场'.repeat(100_000))], owner)).parts).toEqual(parts)
})

test('many records go in several envelopes, none too large, in their order', async () => {
  // One record more than a group may hold: the last one gets an envelope of its own, which repeats
  // the whole roster.
  const counted = await createBatches(
    [student()],
    Array.from({ length: 5001 }, (_, n) => note(n)),
    owner,
  )
  expect(counted.map(({ envelope }) => envelope.payload.entries.length)).toEqual([5000, 1])
  expect(counted.every(({ envelope }) => envelope.payload.roster.length === 1)).toBe(true)

  const emptyBytes = 1000
  // This mirrors the limit in `groupBySize`: what is left for records once the reserve of 1024
  // bytes and the empty envelope are taken off.
  const room = MAX_BYTES - 1024 - emptyBytes
  // The record is plain ASCII, so each x adds one byte and the record fills `room` exactly. It
  // cannot share a group, not even with a small neighbour, while records 3 and 4 fit together.
  const largest = note(2, 'x'.repeat(room - JSON.stringify(note(2)).length))
  const groups = groupBySize([note(1), largest, note(3), note(4)], emptyBytes)
  expect(groups.map((group) => group.map(({ qid }) => qid.at(-1)))).toEqual([['1'], ['2'], ['3', '4']])
  // One byte more around the same record puts it over the limit, and it is refused rather than
  // cut.
  expect(() => groupBySize([largest], emptyBytes + 1)).toThrow('单条本机登记超过单批容量')
})

test.each<[string, unknown[], unknown[], string]>([
  ['nothing', [], [], '没有可送到电脑核对的本机名单或登记'],
  ['too many students', Array.from({ length: 2001 }, (_, n) => student(`s${n}`)), [], '超出单次传输上限'],
  ['one uid twice', [student(), student()], [], '无效或重复学生'],
  ['one record twice', [], [note(), note()], '无法核对的记录'],
  ['a list as payload', [], [{ ...note(), data: [] }], '无法核对的记录'],
  ['points without their computer', [], [{ ...note(), type: 'points' }], '原积分目的地或恢复确认无法核验'],
  ['a roll call half on its way back', [], [{ ...note(), recoveryMode: back.recoveryMode }], '原点名目的地'],
  [
    'nine digits',
    [],
    [{ ...note(), ...back, originalDestination: 'http://10.0.0.1:123456789' }],
    '原点名目的地',
  ],
  [
    'term-end results on the wrong road',
    [],
    [{ ...note(), type: 'final' }],
    '期末成绩只能经原电脑核对恢复送达',
  ],
])('refuses %s', async (_, roster, entries, message) => {
  const pack = createBatches(roster as LocalRosterEntry[], entries as TransferSource[], owner)
  await expect(pack).rejects.toThrow(message)
})

test('only records that may go back carry where they came from', async () => {
  // Both records name their origin, but only the term-end results keep it in the envelope; the
  // class test loses both fields.
  const entries = [
    { ...note(1), type: 'classscore', ...back },
    { ...note(2), type: 'final', ...back },
  ]
  const { envelope } = await create([], entries, owner)
  expect(envelope.payload.entries).toEqual([{ ...note(1), type: 'classscore' }, entries[1]])
  await expect(create([], entries, { ...owner, accountId: 'a/1' })).rejects.toThrow('账号或学校归属无效')
})
