import { computed, type ReadonlySignal } from '@preact/signals'
import type { Desk } from '../desk.ts'
import type { Groups } from '../groups/groups.ts'
import { type Pupil, studentIdentityError } from '../opening/pupils.ts'
import type { ItemWork } from '../work/item.ts'

export const LANES = [1, 2, 3, 4, 5, 6, 7, 8]

/** Why a student cannot run in a lane. */
export type Obstacle = 'identity' | 'item' | 'round' | 'done'

/**
 * Who runs where. A group's table is frozen from its first start until group or plan change; the whole class has no next
 * group, and its table only while a timing is open.
 */
export interface Lanes {
  readonly frozen: ReadonlySignal<boolean>
  runner(lane: number): Pupil | undefined
  obstacle(pupil: Pupil): Obstacle | undefined
  /** The lane's student, while a time may be given to him. */
  waiting(lane: number): Pupil | undefined
  /** An empty key frees the lane. */
  bind(lane: number, key: string): boolean
  /** Whether a tap on the lane takes a time now; if not, the teacher is told why. */
  mayCapture(lane: number): boolean
}

const NOT_BOUND = {
  item: '该学生不适用当前项目，未绑定跑道',
  round: '该学生不在当前测试组，未绑定跑道',
  done: '该学生本项目已有成绩，不能重复绑定',
}

const NOT_CAPTURED: Readonly<Record<Obstacle, string>> = {
  item: '该跑道学生不适用当前项目，请重新分道',
  round: '该跑道学生不在当前测试组，请重新分道',
  identity: '该跑道学生本项目已有成绩，请选其他学生',
  done: '该跑道学生本项目已有成绩，请选其他学生',
}

export function createLanes({ timing, refuse }: Desk, { sheet, standing }: ItemWork, groups: Groups): Lanes {
  const table = computed(() => sheet.work.value.lanes)
  const runner = (lane: number) => sheet.pupil(table.value[lane] ?? '')

  function obstacle(pupil: Pupil): Obstacle | undefined {
    if (pupil.issue) return 'identity'
    if (!sheet.eligible.includes(pupil)) return 'item'
    if (!groups.inRound(pupil)) return 'round'
    return standing.completion(pupil.key) ? 'done' : undefined
  }

  return {
    frozen: computed(
      () => timing.value !== undefined || (groups.chosen.value !== undefined && sheet.work.value.lanesFrozen),
    ),
    runner,
    obstacle,
    waiting(lane) {
      const pupil = runner(lane)
      return pupil && !obstacle(pupil) ? pupil : undefined
    },
    bind(lane, key) {
      const pupil = sheet.pupil(key)
      const why = pupil && obstacle(pupil)
      if (why) return refuse(why === 'identity' ? studentIdentityError(pupil) : NOT_BOUND[why])
      const { [lane]: _, ...others } = table.peek()
      if (Object.values(others).includes(key)) return refuse('每名学生只能绑定一条跑道')
      return sheet.change(
        { lanes: pupil ? { ...others, [lane]: key } : others },
        '没存到手机，这次没有记上，请重试',
      )
    },
    mayCapture(lane) {
      if (!timing.peek()?.running) return refuse('请先打开当前项目和考试的秒表，再点冲线跑道')
      const pupil = runner(lane)
      if (!pupil) return refuse('该跑道未绑定学生')
      const why = obstacle(pupil)
      return !why || refuse(NOT_CAPTURED[why])
    },
  }
}
