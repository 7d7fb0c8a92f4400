import type { GroupChoice, RunRosterAdapter } from '../../timing/run-roster/adapter.ts'
import { type RoundKeeper, type RoundRoster, roundRoster } from '../run/round-roster.ts'

/** How an exam page keeps its round, and the groups that the class runs in. */
interface HeatKeeper extends RoundKeeper {
  /** Read from its signal with `.value`. */
  group(): Partial<GroupChoice> | null | undefined
  /** As `keep`. */
  keepGroup(choice: GroupChoice, notKept: string): boolean
}

export type HeatRoster = RoundRoster & Pick<RunRosterAdapter, 'localGroup' | 'doneHint'>

/** Below this share of full marks a score is marked. */
const ENOUGH = 0.6

/** All that the run roster does to the heat of an exam. The page adds its students, its unit and its scores. */
export function heatRoster(keeper: HeatKeeper): HeatRoster {
  return {
    ...roundRoster(keeper),
    localGroup: {
      get: keeper.group,
      save: (choice) => keeper.keepGroup(choice, '分组没存到手机，请重试'),
      isTiming: () => !keeper.mayClear(),
    },
    doneHint: '点「提交本轮」发到电脑',
  }
}

export const isLowScore = (score: number, fullMarks: number): boolean => score < fullMarks * ENOUGH

export const submitText = (bound: number): string => `提交本轮 ${bound} 人到电脑`

/** Why no new timing may start. */
export const lapsLeftText = (left: number): string =>
  `上一轮还有 ${left} 条成绩没提交，请先提交或清除本轮计时`
