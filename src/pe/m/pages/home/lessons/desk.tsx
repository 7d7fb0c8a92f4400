/*
 * Decides what happens when a lesson is tapped or begins. Taps on enter, and on the lesson that is
 * on, first go through askFirst, which compares the timetable with the computer's; then the class
 * is taken or a prompt shown. Prompts that come unasked start from a config message instead and
 * pass the checks in tellOfLesson. Both ways share one layer signal, so a new sheet replaces the
 * one before, and one set of reminders, which remembers what was told or put off.
 */
import { type ReadonlySignal, signal } from '@preact/signals'
import type { ComponentChild } from 'preact'
import type { Stop } from '../../../../../kit/env/env.ts'
import { textOf } from '../../../../../kit/plain-data.ts'
import { hasOpenLayer } from '../../../../../kit/ui/layers/open-layers.ts'
import type { HubConfig } from '../../../hub/records.ts'
import { type EffectiveLesson, effectiveLessons, timetableOf } from '../../../shell/schedule/days.ts'
import { currentOf, lessonPromptKey } from '../../../shell/schedule/now.ts'
import type { UnitPlanState } from '../../../shell/schedule/units.ts'
import type { HomeContext } from '../context.ts'
import { configVersion } from '../start/config-version.ts'
import { unitOf, unitPlans } from './class.ts'
import { readClock } from './day-clock.ts'
import { askTimetable, takeLessonClass } from './entry.ts'
import { LessonPrompt } from './prompt.tsx'
import type { PromptAction } from './prompt-view.ts'
import { createLessonReminders, dueLesson } from './reminders.ts'
import { lessonDetail, lessonTitle } from './rows.ts'
import { UnitPlanList, UnitPlanSheet } from './unit-plan-sheet.tsx'
import { WeekSheet } from './week-sheet.tsx'
import './desk.css'

/** What can be done with the day's lessons. */
export interface LessonDesk {
  /** The sheet or prompt that is open. */
  layer: ReadonlySignal<ComponentChild>
  /** The lesson for which the computer is being asked. */
  asking: ReadonlySignal<EffectiveLesson | undefined>
  /** Turns the page to the lesson, once the computer has confirmed that it takes place. */
  enter(lesson: EffectiveLesson): Promise<void>
  /** Says more about a lesson; of the one that is on, what can be done in it. */
  look(lesson: EffectiveLesson): Promise<void>
  showWeek(): void
  showPlans(): void
  /** Tells of lessons as they begin. */
  follow(): Stop
}

/** A teacher who opens the page for something else gets there before a prompt does. */
const CALM_MS = 1000

/**
 * The actions that open a scene once the class is taken. The other two, plan and class, are dealt
 * with before this table is read.
 */
const SCENES: Partial<Record<PromptAction, string>> = {
  rollcall: 'go-rollcall',
  fitness: 'go-fitness',
  test: 'go-class',
}

export function createLessonDesk(home: HomeContext): LessonDesk {
  const { env, hub, config } = home
  const layer = signal<ComponentChild>(null)
  const asking = signal<EffectiveLesson | undefined>(undefined)
  const reminders = createLessonReminders(home)

  const close = () => {
    layer.value = null
  }

  // True only when the timetable is unchanged. A second tap during a question is dropped.
  // askTimetable answers 'unknown' instead of throwing, so asking is cleared after a failure too.
  // On 'changed' the page reloads and the caller must go no further, since its lesson was drawn
  // from the old timetable.
  async function askFirst(lesson: EffectiveLesson): Promise<boolean> {
    if (asking.peek()) return false
    asking.value = lesson
    const timetable = await askTimetable(home)
    asking.value = undefined
    if (timetable === 'unknown') tell(lesson, '请连接电脑核对课表')
    if (timetable === 'changed') home.reload()
    return timetable === 'same'
  }

  function tell(lesson: EffectiveLesson, more?: string): void {
    const hint = [lessonDetail(lesson), more].filter(Boolean).join(' · ')
    void hub.sheet(lessonTitle(lesson), [{ k: 'known', label: '知道了', hint }])
  }

  function showPlan(className: string, unit: UnitPlanState): void {
    layer.value = <UnitPlanSheet className={className} unit={unit} onClose={close} />
  }

  function prompt(lesson: EffectiveLesson, key: string): void {
    // Builds a handler that records the key and then closes. Told silences the prompt for the day;
    // hold silences it for ten minutes.
    const end = (mark: (key: string) => void) => () => {
      mark(key)
      close()
    }
    const told = end(reminders.markTold)
    // The prompt must close before the action runs: close empties the layer, so the other order
    // would wipe out the plan that showPlanOf has just put there.
    const pick = (action: PromptAction) => {
      told()
      if (action === 'class') home.chooseClass()
      else if (action === 'plan') showPlanOf(lesson)
      else if (takeLessonClass(home, lesson)) home.openScene(SCENES[action] ?? '')
    }
    layer.value = (
      <LessonPrompt home={home} lesson={lesson} onPick={pick} onLater={end(reminders.hold)} onClose={told} />
    )
  }

  // Answers whether a plan was opened, so that look can fall back to the plain details.
  function showPlanOf(lesson: EffectiveLesson): boolean {
    const unit = unitOf(config, lesson)
    if (unit) showPlan(textOf(lesson.className), unit)
    return unit !== undefined
  }

  function currentLesson(): { lesson: EffectiveLesson | undefined; date: string } {
    const { date, clock } = readClock(home)
    return { lesson: currentOf(effectiveLessons(timetableOf(config), date), clock), date }
  }

  /** Only the computer's own word brings a prompt, and none comes over what the teacher is doing. */
  function tellOfLesson(read: HubConfig): void {
    // A prompt that is turned away here is not marked as told, so a later config message within
    // the lesson can still bring it.
    const free = home.panel.peek() === 'home' && env.page.visible() && !asking.peek() && !hasOpenLayer()
    if (!free || hub.connection().mode !== 'connected') return
    // dueLesson reads the config that the page was drawn from. If the message carries another
    // version, that page is out of date and must not announce a lesson.
    if (configVersion(read) !== configVersion(config)) return
    const due = dueLesson(home, reminders, readClock(home))
    if (due) prompt(due.lesson, due.key)
  }

  function listen(): Stop {
    // The computer may have been heard before anybody listened here.
    const known = hub.cachedConfig()
    if (known) tellOfLesson(known)
    return env.page.listen('pe-m-config', (detail) => tellOfLesson((detail as { config: HubConfig }).config))
  }

  return {
    layer,
    asking,
    async enter(lesson) {
      // The class is taken before the tab turns. If takeLessonClass refuses, it has told the
      // teacher already and the page stays where it is.
      if ((await askFirst(lesson)) && takeLessonClass(home, lesson)) home.setTab('register')
    },
    async look(lesson) {
      // A lesson that is not on needs no word from the computer: its plan is shown, or else its
      // details.
      if (textOf(lesson.id) !== textOf(currentLesson().lesson?.id)) {
        if (!showPlanOf(lesson)) tell(lesson)
        return
      }
      if (!(await askFirst(lesson))) return
      // The question takes time and the lesson may have ended meanwhile, so the current one is
      // worked out again. A lesson tapped at 10:49 that ends at 10:50 may get its details instead
      // of a prompt.
      const { lesson: current, date } = currentLesson()
      const key = lessonPromptKey(date, lesson)
      if (current && key && key === lessonPromptKey(date, current)) prompt(current, key)
      else tell(lesson)
    },
    showWeek() {
      layer.value = <WeekSheet home={home} onClose={close} />
    },
    showPlans() {
      const plans = unitPlans(home)
      // Exactly one plan opens at once; none or several go to the list.
      const [only, another] = plans
      if (only && !another) showPlan(only.className, only.unit)
      else layer.value = <UnitPlanList classes={plans} onPick={showPlan} onClose={close} />
    },
    follow() {
      // At first stop cancels the timer; after a second it ends the listening. The returned
      // function looks it up when called, so it ends whichever of the two is running.
      let stop = env.clock.after(CALM_MS, () => {
        stop = listen()
      })
      return () => stop()
    },
  }
}
