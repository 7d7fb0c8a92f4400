/*
 * Pins down how a standard is identified and how stored copies of it are found again. One small
 * standard with a single run is the base of nearly every case, and each test changes a copy of it.
 * The fingerprint tests say which changes make another standard, and the snapshot tests build on
 * that, since snapshots are filed under keys that begin with the fingerprint.
 */
import { describe, expect, test } from 'vitest'
import type { EntranceProject, EntranceStandard } from '../standard.ts'
import { aProject, aStandard, builtIn, TAIZHOU } from '../testing/standards.ts'
import { standardFingerprint, standardSnapshotKey } from './identity.ts'
import { bindStandardSnapshot, resolveStandardSnapshot, type Snapshots } from './snapshots.ts'

const run = aProject('a', {
  name: 'n',
  gender: '男',
  group_id: 'g',
  unit: '秒',
  direction: 'lower_is_better',
  thresholds: [
    [220, 10],
    [225, 9.5],
  ],
})
const standard = aStandard({ standard_id: 't', max_score: 10, projects: [run] })
/**
 * Written out rather than calculated, because stored records hold this text: if it changes, they
 * no longer find their standard.
 */
const FINGERPRINT = 'fp2:igal66:7z'

const withRun = (change: Partial<EntranceProject>) => ({ projects: [{ ...run, ...change }] })

describe('the fingerprint', () => {
  test('is the text that stored records carry', () => {
    // A key can be made without any standard, with "unknown" as its status.
    expect(standardSnapshotKey()).toBe('fp2:ax1wnb:20|identity|unknown|')
    expect(standardFingerprint(standard)).toBe(FINGERPRINT)
    expect(standardSnapshotKey({ ...standard, is_custom: true })).toBe(`${FINGERPRINT}|identity|custom|`)
    expect(standardSnapshotKey(builtIn(TAIZHOU, 2027))).toMatch(/\|identity\|pending_release\|2026$/)
  })

  // The boolean says whether the fingerprint must differ from the pinned one.
  test.each<[string, Partial<EntranceStandard>, boolean]>([
    ['status and rounding', { verification_status: 'conflict', total_rounding: { mode: 'floor' } }, false],
    ['remarks on a row', withRun({ estimated: true, interpolate: true, note: 'x', source: '表1' }), false],
    [
      'a rung',
      withRun({
        thresholds: [
          [221, 10],
          [225, 9.5],
        ],
      }),
      true,
    ],
    [
      'the order of rungs',
      withRun({
        thresholds: [
          [225, 9.5],
          [220, 10],
        ],
      }),
      true,
    ],
    ['a row taken out', withRun({ active: false }), true],
  ])('after a change of %s', (_, change, differs) => {
    expect(standardFingerprint({ ...standard, ...change }) !== FINGERPRINT).toBe(differs)
  })

  // With calculation_pending set the prefix is fp3 and a row's source counts, while the same
  // change leaves an fp2 fingerprint as it was.
  test('of formal rules also covers where a row comes from', () => {
    const formal = { ...standard, calculation_pending: true }
    expect(standardFingerprint(formal)).toMatch(/^fp3:/)
    expect(standardFingerprint({ ...formal, ...withRun({ source: '表1' }) })).not.toBe(
      standardFingerprint(formal),
    )
  })
})

describe('snapshots', () => {
  test('the first of an identity stays; a damaged one is refused, not replaced', () => {
    const snapshots: Snapshots = {}
    const key = bindStandardSnapshot(snapshots, standard, { now: () => 0 })
    // total_cap is not part of the identity, so this second standard gets the same key, and the
    // copy taken at time 0 stays without it.
    expect(bindStandardSnapshot(snapshots, { ...standard, total_cap: true }, { now: () => 5 })).toBe(key)
    expect(snapshots).toEqual({ [key]: { ...standard, snapshot_at: '1970-01-01T00:00:00.000Z' } })

    // The content no longer fits its key, as max_score is 11 instead of 10. Binding throws and
    // leaves the entry untouched.
    const damaged = { [key]: { ...standard, max_score: 11 } }
    expect(() => bindStandardSnapshot(damaged, standard, Date)).toThrow('标准身份快照损坏，请核对原账')
    expect(damaged[key]?.max_score).toBe(11)
  })

  test('only a record without a key falls back to the slot of its fingerprint', () => {
    // Both slots are bare fingerprints, without the "|identity|" part of a full key.
    const snapshots = { [FINGERPRINT]: standard, 'fp1:old': standard }
    const records = [
      { standard_fingerprint: 'fp1:old' },
      { standard_fingerprint: FINGERPRINT, standard_snapshot_key: null },
      { standard_fingerprint: FINGERPRINT, standard_snapshot_key: FINGERPRINT },
      { standard_fingerprint: 'constructor' },
    ]
    // Only the first record resolves. The next two have a key member, even if it is null or names
    // an existing slot, and "constructor" must not find the property that plain objects inherit.
    expect(records.map((record) => resolveStandardSnapshot(record, snapshots))).toEqual([
      standard,
      null,
      null,
      null,
    ])
  })
})
