/*
 * Describes the demo feeds on offer and ties the entrance demo to a regional standard. The picker
 * takes its regions from here, and sources.ts passes the chosen one to underStandard to get the
 * options for the generator.
 */
import type { DemoOptions } from '../../../../analysis/demo/generate.ts'
import { standardFingerprint, standardSnapshotKey } from '../../../../entrance/scoring/identity.ts'
import { STANDARDS } from '../entrance/standards.ts'

/**
 * The kind goes to the generator and the business becomes madeFor of the selection, so two kinds
 * may share one business.
 */
export const DEMOS = [
  { kind: 'fitness-class-60', business: 'fitness', name: '体测·一个班', note: '60 人，一次测试' },
  { kind: 'fitness-school-1000', business: 'fitness', name: '体测·全校', note: '10 个班，春秋两批，可对比' },
  { kind: 'final', business: 'final', name: '期末·一个班', note: '60 人，四个项目' },
  { kind: 'team', business: 'team', name: '两支训练队', note: '一个月的考勤和成绩' },
  { kind: 'entrance', business: 'entrance', name: '中考·两次模拟', note: '按下面所选地区的标准' },
] as const

export type Demo = (typeof DEMOS)[number]

/** Taizhou: the tables of most regions are not verified yet, and score nothing. */
export const DEMO_REGION = '331000'
/**
 * The region list and the lookup both use this year, so a region is offered for the same cohort
 * that it is scored under.
 */
const DEMO_COHORT = 2026

export const demoRegions = () => STANDARDS.listRegionsWithStandard(DEMO_COHORT)

/** Binds the entrance demo's records to a region's standard. */
export function underStandard(region: string): DemoOptions {
  const standard = STANDARDS.getStandard(region, DEMO_COHORT)
  return {
    region,
    cohort: DEMO_COHORT,
    standard,
    standardFingerprint: standardFingerprint(standard) ?? '',
    standardSnapshotKey: standardSnapshotKey(standard) ?? '',
  }
}
