import { type ReadonlySignal, signal } from '@preact/signals'
import type { PageWorld } from '../../../../../kit/env/env.ts'
import type { MHub } from '../../../hub/mhub-api.ts'
import type { HubConfig } from '../../../hub/records.ts'
import { watchClass } from '../../../recording/class/watch.ts'
import { checkLesson } from '../../../recording/lesson-check.ts'
import type { Message } from '../../../recording/messages.ts'
import type { PageLife } from '../../../recording/page-life.ts'
import { sameBinding } from '../../../recording/sending/same-binding.ts'
import type { Shelf } from '../drafts/shelf.ts'
import type { OpenClass } from './opening.ts'
import { groupsOf, type Roster } from './roster.ts'

/** Looks after what the page was opened for: teacher, computer, lesson and roster. */
export interface Guard {
  /** Why the last tap, or the next one, is refused. */
  readonly refusal: ReadonlySignal<Message | undefined>
  /** The screen shows an earlier roster. */
  readonly stale: ReadonlySignal<Message | undefined>
  /** Ask it before everything that a tap changes. */
  editingLocked(): boolean
}

interface Deps {
  page: PageWorld
  hub: Pick<MHub, 'accountGeneration' | 'submissionBinding' | 'cachedConfig' | 'localDate'>
  life: PageLife
  opened: OpenClass
  roster: Pick<Roster, 'update'>
  shelf: Pick<Shelf, 'read'>
  draftId: string
  /** Nothing is entered or under way. */
  untouched(): boolean
}

const STALE = {
  roster: '电脑名单已更新；原积分草稿和记录已保留，请刷新名单核对后再提交新积分',
  computer: '教师账号或电脑连接已变化，请刷新后重新核对名单',
}

export function startGuard({ page, hub, life, opened, roster, shelf, draftId, untouched }: Deps): Guard {
  const { place, lesson } = opened
  const refusal = signal<Message | undefined>(undefined)
  const stale = signal<Message | undefined>(undefined)
  const action = { label: '刷新', press: () => page.reload() }

  const lessonLost = (config: HubConfig | null): Message | undefined => {
    const now = checkLesson(config, page.address().search, { ...place, date: hub.localDate() })
    return now.ok ? undefined : { tone: 'warn', text: `${now.reason}；原积分草稿已保留，请回今日课重新选择` }
  }
  const rebound = () => {
    try {
      return !sameBinding(hub.submissionBinding(), life.binding)
    } catch {
      // The app has not said yet who is back.
      return false
    }
  }
  const draftIsOurs = () => {
    try {
      const { journal } = shelf.read(draftId)
      return !journal || sameBinding(journal.binding, life.binding)
    } catch {
      return false
    }
  }
  const objection = (): Message | undefined => {
    const lost = lesson.ok ? lessonLost(hub.cachedConfig()) : undefined
    if (lost) return lost
    if (!lesson.ok && !lesson.absent)
      return { tone: 'warn', text: '本节课身份或日期已变化，请回今日课重新进入' }
    if (rebound())
      return { tone: 'warn', text: '电脑地址或教师账号已变化，请刷新页面核对迁移后的积分草稿', action }
    return draftIsOurs() ? undefined : { tone: 'bad', text: '积分草稿无法核对，请保留原件并刷新核对', action }
  }

  watchClass({ page, hub, life }, place, {
    read(config) {
      roster.update(config)
      if (!lesson.ok) return true
      refusal.value = lessonLost(config)
      return !refusal.peek()
    },
    more: (config) => groupsOf(config, place.classId),
    untouched,
    stale(why) {
      stale.value = { tone: 'warn', text: STALE[why], action }
    },
  })

  let reloading = false
  const comeBack = () => {
    if (reloading || !page.visible() || !(life.holds() || life.ended.peek()) || !rebound()) return
    reloading = true
    page.reload()
  }
  page.on('focus', comeBack)
  page.on('visibilitychange', comeBack)

  return {
    refusal,
    stale,
    editingLocked() {
      if (!life.holds()) return true
      refusal.value = objection()
      return refusal.peek() !== undefined || opened.problem !== '' || opened.zeroRoster
    },
  }
}
