import { type ReadonlySignal, signal } from '@preact/signals'
import type { MHub } from '../../../hub/mhub-api.ts'
import type { PairOperation } from '../../../hub/records.ts'
import type { Transfer } from './review-and-send.ts'

type Summary = Awaited<ReturnType<MHub['scoreRecoveryIdentitySummary']>>

/** By which the teacher compares, on both screens, the computer that is paired with those of the old scores. */
export interface ScoreIdentity {
  /** The fingerprints, or why there are none yet. */
  readonly shown: ReadonlySignal<Summary | string>
  /** Shows the list of old scores, and soon the fingerprints with it. */
  look(): Promise<void>
  /** Hides both when they belong to another teacher, computer or list by now. */
  check(): void
  hide(): void
}

type Deps = Pick<MHub, 'pairOperationSnapshot' | 'pairOperationCurrent' | 'scoreRecoveryIdentitySummary'>

export function createScoreIdentity(hub: Deps, scores: Transfer): ScoreIdentity {
  const shown = signal<Summary | string>('')
  let operation: PairOperation | undefined

  const hide = () => {
    operation = undefined
    if (scores.review.value) scores.close('指纹已隐藏，请重新查看旧成绩。')
  }
  const check = () => {
    if (operation && !(hub.pairOperationCurrent(operation) && scores.isAsSeen())) hide()
  }

  return {
    shown,
    check,
    hide,
    async look() {
      operation = undefined
      await scores.look()
      if (!scores.review.value?.offer) return
      const mine = hub.pairOperationSnapshot()
      operation = mine
      shown.value = '正在计算只读身份指纹…'
      const summary = await hub.scoreRecoveryIdentitySummary().catch(() => undefined)
      if (operation !== mine) return
      shown.value = summary ?? '无法核验，请重新确认教师账号、学校和原记录。'
      check()
    },
  }
}
