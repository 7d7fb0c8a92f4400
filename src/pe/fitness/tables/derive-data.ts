import { publish } from '../../../kit/publish.ts'
import type { BmiWord, ItemKey, Scheme } from '../items.ts'
import derive from './data/fitness-derive.json'

interface BuiltinDerivation extends Derivation {
  readonly universityBmiVersion: string
  /** Apart from `bmiZones`, which rule packages copy and which ends with grade 12. */
  readonly bmiZonesUniversity: Derivation['bmiZones']
}

/** BMI zones, bonus rules, weights and grade bands of the national standard and the district's template. */
export const PE_DERIVE = publish('PE_DERIVE', derive as unknown as BuiltinDerivation)

/** Lower bound, score and word, bounds rising from 0. */
export type BmiZone = readonly [bound: number, score: number, word: BmiWord]

/** One bonus point for each threshold that the excess over the 100-point line reaches. */
export interface BonusRule {
  /** `count`: repetitions above the line. `time_s`: whole seconds faster than it. */
  readonly kind: 'count' | 'time_s'
  readonly thresholds: readonly number[]
}

export type Weights = Readonly<Partial<Record<ItemKey, number>>>

export type SchemeWeights = Weights | { readonly male: Weights; readonly female: Weights }

type BySexAndGrade<T> = Readonly<Record<1 | 2, Readonly<Record<number, T>>>>

/** What turns item scores into BMI words, bonus points and totals: the live data or a rule package's copy. */
export interface Derivation {
  readonly version: string
  readonly jhBonus2014: Readonly<Record<1 | 2, Readonly<Partial<Record<ItemKey, BonusRule>>>>>
  readonly bmiZones: BySexAndGrade<readonly BmiZone[]>
  /** The rope skips of the 100-point line. */
  readonly ropeFullLine: BySexAndGrade<number>
  /** Skips above the line for one step of the bonus, the points of a step, and the most that it gives. */
  readonly bonusPer: number
  readonly bonusPoint: number
  readonly bonusCap: number
  readonly weights: Readonly<Record<number, Readonly<Partial<Record<Scheme, SchemeWeights>>>>>
  /** The lowest scores of 优, 良 and 及. */
  readonly itemGradeBands: readonly number[]
  readonly totalGradeBands: readonly number[]
}
