import { computed, type ReadonlySignal, type Signal, signal } from '@preact/signals'
import type { Env } from '../../../../kit/env/env.ts'
import { cloudDay } from '../../../../kit/time/cloud-days.ts'
import { localDate } from '../../../../kit/time/local-date.ts'
import type { MHub } from '../../hub/mhub-api.ts'
import { CHANGED_ELSEWHERE } from '../../recording/drafted-state.ts'
import { createMessages, type Message, type Say } from '../../recording/messages.ts'
import type { PageLife } from '../../recording/page-life.ts'
import type { FormDrafts } from '../../shell/drafts/store.ts'
import { isSessionGone } from './attendance/sessions.ts'
import type { Channel } from './channel.ts'
import type { Member } from './opening/teams.ts'
import { type Stopwatch, timedEvent } from './scores/race.ts'
import { withoutSentMarks, withSentMarks } from './work/sent-calls.ts'
import type { Sheet } from './work/sheet.ts'
import type { TeamWork } from './work/state.ts'

const REFUSAL_MS = 2400
const AS_SENT_MS = 6000
const SESSION_GONE = '原训练课次已取消或删除，草稿已保留；请在电脑端恢复课次后刷新，或在上方改选课次'

export interface DeskDeps {
  env: Env
  hub: Pick<MHub, 'sheet'>
  drafts: FormDrafts
  life: PageLife
  channel: Channel
  stopwatch: Stopwatch
}

/** What all parts of the page work with. */
export interface Desk extends DeskDeps {
  sheet: Signal<Sheet>
  work: ReadonlySignal<TeamWork>
  /** When the page was last looked at. */
  seen: Signal<number>
  /** The day then, as the channel counts it. */
  today: ReadonlySignal<string>
  /** A tap has found work that keeps the page on its day, since the page was last shown or has sent. */
  held: Signal<boolean>
  submitting: Signal<boolean>
  /** The event that is being timed for the shown team. */
  timedEvent(): string | undefined
  /** Whose leave is being entered. */
  leaveOf: Signal<Member | undefined>
  /** What was found about the work. It stands until that is sent, or the teacher turns to other work. */
  found: Signal<string>
  /** The same, or that the session is gone. */
  notice: ReadonlySignal<string>
  message: ReadonlySignal<Message | undefined>
  say: Say
  /** Takes away what was said. */
  hush(): void
  /** Whether a tap may change anything now. It may turn the page to another day first: look at the work after it. */
  ready(): boolean
  /** Shows the change, and says `unsaved` when it could not be kept. */
  edit(next: TeamWork, unsaved?: string): void
  /**
   * The same for marks, which begin with those that the computer was sent for this day and session. `from`: the work to
   * change, where that is not the shown one.
   */
  editMarks(change: (work: TeamWork) => TeamWork, from?: TeamWork): void
  /** Says why something was not done. */
  showBlocked(text: string): void
}

export function createDesk(deps: DeskDeps, first: Sheet): Desk {
  const sheet = signal(first)
  const work = computed(() => sheet.value.work.value)
  const seen = signal(deps.env.clock.now())
  const found = signal(first.notice || deps.channel.notice)
  const submitting = signal(false)
  const { message, say, hush } = createMessages(deps.env.clock)
  const showBlocked = (text: string) => say('bad', text, { ms: REFUSAL_MS })
  const edit: Desk['edit'] = (next, unsaved = '本机草稿保存失败，请勿关闭页面。') => {
    const { show, trouble } = sheet.peek()
    const hadTrouble = trouble.peek() !== ''
    if (!show(next)) {
      say('bad', trouble.peek() === CHANGED_ELSEWHERE ? `训练队草稿${CHANGED_ELSEWHERE}` : unsaved)
    } else if (hadTrouble) hush()
  }
  return {
    ...deps,
    sheet,
    work,
    seen,
    today: computed(() =>
      deps.channel.byHalfDay ? cloudDay(seen.value) : localDate({ now: () => seen.value }),
    ),
    held: signal(false),
    submitting,
    timedEvent: () => timedEvent(deps, sheet.peek()),
    leaveOf: signal(),
    found,
    notice: computed(() => found.value || (isSessionGone(sheet.value.team, work.value) ? SESSION_GONE : '')),
    message,
    say,
    hush,
    showBlocked,
    ready: () => !submitting.peek() && deps.life.holds(),
    edit,
    editMarks(change, from = sheet.peek().work.peek()) {
      const { team, trouble } = sheet.peek()
      const begun = withSentMarks(from, team)
      const broughtIn = begun.marks.size - from.marks.size
      const changed = change(begun)
      // The mark that brings the others in is shown in any case: its tap would seem lost.
      const next = begun === from ? withoutSentMarks(changed, team) : changed
      edit(next)
      if (trouble.peek()) return
      if (broughtIn > 0) say('warn', `已带入刚才提交的 ${broughtIn} 人，请核对`)
      if (next !== changed) say('ok', '和刚才提交的一样，不用再提交', { ms: AS_SENT_MS })
    },
  }
}
