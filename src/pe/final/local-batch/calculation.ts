/*
 * Works out the figures for each project and, when every project holds usable scores, the totals
 * of a phone-only batch. Readiness is decided first; without it the analysis is null and one issue
 * says why, though the project figures are still given. The figures and the totals both judge a
 * value through `validScore`, so a value counted as invalid cannot enter a total. Nothing is
 * written back to the batch.
 */
import { entryOf, isBlank } from '../../../kit/plain-data.ts'
import { analyze, type FinalAnalysis } from '../scoring/analysis.ts'
import { isInRange, weighsHundred } from '../scoring/item.ts'
import { parseRaw } from '../scoring/raw-result.ts'
import { validateItems } from '../scoring/validate-items.ts'
import { meanOf, sumOf } from '../scoring/values.ts'
import { isWeighted, type LocalFinalBatch, type LocalProject, type LocalStudent } from './batch.ts'

export interface LocalFinalCalculation {
  /** Whether there can be totals at all. */
  ready: boolean
  /** Of the projects whose values are scores. */
  weight: number
  itemStats: LocalItemStat[]
  analysis: FinalAnalysis | null
  issues: string[]
}

export interface LocalItemStat {
  name: string
  /** The values are scores; raw results get no figures on the phone. */
  configured: boolean
  count: number
  /** Values that do not read, or lie outside 0 to full marks. */
  invalid: number
  average: number | null
}

/** Figures and totals of a batch. A student with a missing or invalid value stays pending, never 0. */
export function calculateLocalBatch(batch: LocalFinalBatch): LocalFinalCalculation {
  // Also catches a batch that is null or has lost its lists, before anything is read from it.
  if (!Array.isArray(batch?.projects) || !Array.isArray(batch.students)) throw new Error('本机批次结构无效')
  const { projects, students, scheme } = batch
  const configured = projects.filter(isConfigured)
  const weighted = isWeighted(scheme)
  // Under a weighted scheme 60 and 30 make 90 and block the totals, while 60 and 40 let them
  // through. A batch without a scheme counts as weighted.
  const ready =
    projects.length > 0 && configured.length === projects.length && (!weighted || weighsHundred(configured))
  const unready = `项目满分或判分规则尚未全部确认${weighted ? '，或权重合计不为 100%' : ''}；暂不计算总评`
  return {
    ready,
    weight: sumOf(configured.map(({ weight }) => weight)),
    itemStats: projects.map((project) => statOf(project, students)),
    analysis: ready ? analysisOf(batch) : null,
    issues: ready ? [] : [unready],
  }
}

function isConfigured({ sourceKind, mode }: LocalProject): boolean {
  return sourceKind === 'score' && mode === 'direct'
}

function statOf(project: LocalProject, students: readonly LocalStudent[]): LocalItemStat {
  const configured = isConfigured(project)
  // Blank cells are left out here, so they count neither as scores nor as invalid. A project that
  // is not configured has nothing entered and shows zero counts.
  const entered = configured ? students.filter(({ raws }) => !isBlank(entryOf(raws, project.name))) : []
  const scores = entered.map((student) => validScore(student, project)).filter((score) => score !== null)
  return {
    name: project.name,
    configured,
    count: scores.length,
    invalid: entered.length - scores.length,
    average: meanOf(scores),
  }
}

function analysisOf({ projects, students, scheme }: LocalFinalBatch): FinalAnalysis {
  const items = validateItems(projects, { allowPartialWeights: !isWeighted(scheme) })
  // Invalid scores are omitted from the record instead of being set to 0, which is what leaves the
  // student's total pending.
  const scored = students.map((student) => {
    const scores = projects.map((project) => [project.name, validScore(student, project)] as const)
    return {
      name: student.name,
      className: student.className,
      scores: Object.fromEntries(scores.filter(([, score]) => score !== null)),
    }
  })
  return analyze(items, scored, null, scheme)
}

function validScore({ raws }: LocalStudent, project: LocalProject): number | null {
  const score = parseRaw(entryOf(raws, project.name), '')
  // A score outside the range is treated like one that does not read; it is not clamped to full
  // marks.
  return score !== null && isInRange(score, project) ? score : null
}
