/*
 * Lays out how two fitness batches compare: a verdict, the students side by side and the records
 * of each batch. The verdict has figures only if the comparison brings a summary; otherwise it
 * gives the reason. The long tables sit in folds, and the two batches are analysed only when
 * theirs is opened.
 */
import type { FitnessBatchAnalysis } from '../../../../analysis/rules/fitness/analysis.ts'
import type { ComparisonRow, FitnessComparison } from '../../../../analysis/rules/fitness/comparison.ts'
import {
  type Block,
  type Cell,
  change,
  entries,
  fold,
  nameOf,
  type Section,
  shares,
  shown,
  signed,
  table,
} from '../findings.ts'
import { recordsOf, recordsTable } from './people.ts'

/**
 * `analyze` is a function so that its cost falls on opening the fold, not on drawing the section.
 */
interface Side {
  label: string
  analyze(): FitnessBatchAnalysis
}

/** Two batches side by side. A trend stands here only where the rules give one. */
export function comparisonSection(comparison: FitnessComparison, earlier: Side, later: Side): Section {
  const rows = comparison._comparisonRows ?? []
  const sides: Block = {
    kind: 'fold',
    title: '两批各自的记录',
    // Not from the rows: those lack whoever has no id, and are none at all under different rules.
    sections: () =>
      [earlier, later].map(({ label, analyze }) => ({
        title: label,
        blocks: [recordsTable(recordsOf(analyze()))],
      })),
  }
  const students = fold('逐人对照', () => studentsTable(comparison, rows))
  return {
    title: '两批对比',
    note: `${earlier.label} → ${later.label}`,
    blocks: [...verdict(comparison), ...(rows.length > 0 ? [students] : []), sides],
  }
}

function verdict({ summary, reason, bySegment = [] }: FitnessComparison): Block[] {
  if (!summary) return [entries([{ title: '只能对照，不判断进退', text: reason, tone: 'warn' }])]
  // Shown only for two or more stages, as a single one would repeat the overall average.
  const stages = bySegment.map(({ label, n, avgDelta }) => [label, String(n), change(avgDelta)])
  return [
    entries([{ title: `${summary.n} 人可比，总分平均变化 ${signed(summary.avgDelta)} 分`, text: reason }]),
    shares('总分变化（相差 0.5 分以内算持平）', [
      ['进步', summary.improved, 'good'],
      ['持平', summary.same, 'neutral'],
      ['退步', summary.declined, 'bad'],
    ]),
    ...(stages.length > 1 ? [table(['学段', '可比人数', '平均变化'], stages)] : []),
  ]
}

function studentsTable({ pairs }: FitnessComparison, rows: readonly ComparisonRow[]): Block {
  // Without `pairs` the map is empty, and every student is shown without a change.
  const deltas = new Map(pairs?.map(({ uid, delta }) => [uid, delta]))
  const rowOf = ({ uid = '', from = [], to = [], basis }: ComparisonRow): Cell[] => {
    // A change of 0 is a real result, so the test below is for undefined and not for falsy. A
    // delta of 3 shows as +3, and 0 as 0; a missing one shows a dash with the reason, or says that
    // too few students are comparable.
    const delta = deltas.get(uid)
    const cells = [nameOf(to[0] ?? from[0] ?? {}), shown(basis.before), shown(basis.after)]
    return delta === undefined
      ? [...cells, '—', basis.comparable ? '可比人数不足，仅对照' : basis.reason]
      : [...cells, change(delta), '可比']
  }
  return table(['姓名', '前一批', '后一批', '变化', '依据'], rows.map(rowOf))
}
