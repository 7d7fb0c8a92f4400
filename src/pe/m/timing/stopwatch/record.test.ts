/*
 * Checks that readRecord builds a timer from a record whose timing fields lie beside the label,
 * and gives nothing for broken JSON.
 */
import { expect, test } from 'vitest'
import { readRecord } from './record.ts'

test('a record from before it had a timer of its own goes on, with its warning', () => {
  const earlier = {
    label: '800米跑',
    key: 'fitness:run_800m_ms',
    laps: [{ kind: 'lap', ms: 900 }],
    resumes: 1,
    elapsedMs: 1200,
    running: true,
    clockWarning: { reason: 'x' },
    lastWall: 5000,
  }
  // The current time, 9000, must not appear: lastWall is tried first, so the checkpoint is 5000.
  expect(readRecord(JSON.stringify(earlier), 9000)).toMatchObject({
    label: '800米跑',
    owner: '',
    roundId: '',
    laps: [{ ms: 900 }],
    resumes: 1,
    timer: {
      mode: 'stopwatch',
      elapsedMs: 1200,
      running: true,
      checkpointWallMs: 5000,
      needsReview: true,
      reviewReasons: ['legacyWallClock'],
    },
  })
  expect(readRecord('{', 0)).toBeUndefined()
})
