/*
 * Builds batches for tests through the real preview and build steps, with a fixed id, name and
 * date unless the options replace them.
 */
import type { LocalFinalBatch } from '../local-batch/batch.ts'
import { type BatchOptions, buildLocalBatch } from '../local-batch/build.ts'
import { previewSource } from '../score-file/preview-source.ts'

export const BATCH = 'local-final-0123456789abcdef01234567'

export const SCORES = ['学号,姓名,跳绳得分,运球得分', '1,王浩宇,8.5分,18', '2,李梓涵,8,', '3,张子轩,11,abc']

export const AS_SCORES = {
  跳绳: { mode: 'direct', maxScore: '10', weight: '60' },
  运球: { mode: 'direct', maxScore: 20, weight: '' },
}

/** A phone-only batch made of tables whose rows are written with commas. */
export function batchOf(tables: readonly string[][], options: Partial<BatchOptions> = {}): LocalFinalBatch {
  // Lines are cut at commas only, so a line break inside a string stays within its cell.
  const source = { tables: tables.map((lines) => ({ grid: lines.map((line) => line.split(',')) })) }
  const preview = previewSource(source, { className: '五年级3班', localOnly: true })
  // The options are spread last, so they win over the defaults.
  return buildLocalBatch(preview, { id: BATCH, name: '期末', date: '2026-01-09', ...options })
}
