/*
 * Holds what the random tools show as signals, together with the actions that change it. Dealing,
 * picking and both draws go through run, which turns a returned value into the result and a thrown
 * error into a warning. A change of tool, source, range or exclusions goes through endRound,
 * because the picked keys belong to the earlier set of participants. The actions read signals with
 * peek, so calling them subscribes nobody. The tab, the group count, the task category and the
 * activity list also go to preferences, from which the first values here are taken.
 */
import { signal } from '@preact/signals'
import type { Env, Stop } from '../../../../kit/env/env.ts'
import { errorText } from '../../../../kit/text/error-text.ts'
import { ClassToolsCore } from '../../../class-tools/class-tools-core.ts'
import { keyOf, type Participant } from '../../../class-tools/participants.ts'
import type { Message } from '../../recording/messages.ts'
import type { ClassToolsResult, Source } from './message.ts'
import type { Place } from './place.ts'
import type { Preferences } from './preferences.ts'

export const TOOLS = ['group', 'pick', 'timer', 'draw', 'task', 'quiz'] as const
export type Tool = (typeof TOOLS)[number]

export type ToolState = ReturnType<typeof createToolState>

/**
 * Strings, because they are the text of the two range fields.
 */
const FIRST_RANGE = { first: '1', last: '40' }
const ACTIVITIES_REST_MS = 300

/** The random tools: who takes part, the rounds, and the one result with its status line. None of it is saved. */
export function createToolState(
  { clock, random }: Pick<Env, 'clock' | 'random'>,
  place: Place,
  preferences: Preferences,
) {
  const chance = () => random.fraction()
  // A saved tab that is not among TOOLS, or none at all, gives the group tool.
  const tool = signal<Tool>(TOOLS.find((name) => name === preferences.chosen('tab')) ?? 'group')
  // Without students the roster could only refuse, so such a class starts with numbers.
  const source = signal<Source>(place.students.length > 0 ? 'roster' : 'number')
  const range = signal(FIRST_RANGE)
  const excluded = signal<readonly string[]>([])
  const groupCount = signal(String(firstGroupCount(preferences.chosen('groups'), place.students.length)))
  const picked = signal<readonly string[]>([])
  const activities = signal(preferences.activities())
  const taskCategory = signal(
    ClassToolsCore.taskCategoryKeys().find((key) => key === preferences.chosen('taskCat')) ?? 'all',
  )
  const result = signal<ClassToolsResult | undefined>(undefined)
  const status = signal<Message>({ text: '尚未生成' })
  /** Counts the presses on a tool's button, whatever came of them. */
  const runs = signal(0)
  // Ids of the tasks drawn since the category was chosen or the tasks were recycled.
  let tasksDrawn: readonly string[] = []
  // Nothing sets this back, so after one edit holdsWork stays true for the session, even if the
  // edit is undone.
  let edited = false
  // Cancels the waiting write of the activity list.
  let keeping: Stop | undefined

  function clear(text: string): void {
    result.value = undefined
    status.value = { text }
  }

  function endRound(text: string): void {
    picked.value = []
    clear(text)
  }

  /** A refusal leaves the last result as it was. */
  function run(work: () => ClassToolsResult): void {
    try {
      const next = work()
      result.value = next
      status.value = {
        text: next.kind === 'task' ? '运动小任务只在手机显示，不会发送到电脑' : '结果仅在本机，尚未发送',
      }
    } catch (error) {
      status.value = { tone: 'warn', text: errorText(error) }
    }
    runs.value++
  }

  // Throws when everybody is excluded; run catches it and shows its text as the status.
  function participants(): Participant[] {
    // The bounds go in as the typed strings, while drawnRange turns them into numbers for the
    // result.
    if (source.peek() === 'number') return ClassToolsCore.numbers(range.peek().first, range.peek().last)
    const present = place.students.filter(({ student_uid }) => !excluded.peek().includes(student_uid))
    if (present.length === 0) throw new Error('当前班级没有可参加的学生')
    return present
  }

  // Made to be spread into a result: the first range gives { range: { first: 1, last: 40 } }, and
  // the roster adds nothing.
  function drawnRange() {
    const { first, last } = range.peek()
    return source.peek() === 'number' ? { range: { first: Number(first), last: Number(last) } } : {}
  }

  return {
    tool,
    source,
    range,
    excluded,
    groupCount,
    picked,
    activities,
    taskCategory,
    result,
    status,
    runs,
    /** Whether a reload would end anything that the teacher has done. */
    holdsWork: () => edited || result.peek() !== undefined || picked.peek().length + tasksDrawn.length > 0,
    chooseTool(next: Tool) {
      // Pressing the tool that is already open must not end its round.
      if (next === tool.peek()) return
      tool.value = next
      // The range falls back to 1 to 40 with each change of tool, while the source and the
      // exclusions stay.
      range.value = FIRST_RANGE
      preferences.choose({ tab: next })
      endRound('已切换工具，本轮结果已重置')
    },
    chooseSource(next: Source) {
      if (next === source.peek()) return
      source.value = next
      endRound('模式已切换，本机结果已重置')
    },
    // Takes one bound and keeps the other: { first: '5' } on 1 to 40 gives 5 to 40.
    setRange(bound: Partial<typeof FIRST_RANGE>) {
      edited = true
      range.value = { ...range.peek(), ...bound }
      endRound('数字范围已变化，本轮结果已重置')
    },
    exclude(uid: string, out: boolean) {
      edited = true
      // Taking the uid out first keeps it in the list at most once, however often it is excluded.
      const others = excluded.peek().filter((each) => each !== uid)
      excluded.value = out ? [...others, uid] : others
      endRound('参加名单已变化，本轮结果已重置')
    },
    setGroupCount(text: string) {
      edited = true
      groupCount.value = text
    },
    deal: () =>
      run(() => {
        const groups = ClassToolsCore.groups(participants(), groupCount.peek(), chance)
        // Reached only when groups has not thrown, and keeps the number of groups dealt rather
        // than the typed text.
        preferences.choose({ groups: groups.length })
        return { kind: 'group', mode: source.peek(), groups, ...drawnRange() }
      }),
    pick: () =>
      run(() => {
        const next = ClassToolsCore.pick(participants(), picked.peek(), chance)
        // Thrown before picked is written, so the last person drawn stays on the screen until the
        // round is reset.
        if (!next) throw new Error('本轮全部抽完，请点击重置本轮')
        picked.value = [...picked.peek(), keyOf(next)]
        return { kind: 'pick', mode: source.peek(), picked: next, ...drawnRange() }
      }),
    resetRound: () => endRound('本轮已重置'),
    setActivities(text: string) {
      edited = true
      activities.value = text
      // Each change cancels the waiting write and starts a new one, so the list is written 300 ms
      // after the last change and not with every key.
      keeping?.()
      keeping = clock.after(ACTIVITIES_REST_MS, () => preferences.keepActivities(text))
    },
    drawActivity: () =>
      run(() => {
        // Writes the list at once, since the delayed write may still be waiting.
        preferences.keepActivities(activities.peek())
        return {
          kind: 'draw',
          mode: 'activity',
          activity: ClassToolsCore.draw(activities.peek().split('\n'), chance),
        }
      }),
    // Has no early return for the same category, so choosing it again also forgets the drawn tasks
    // and the result.
    chooseTaskCategory(key: string) {
      taskCategory.value = key
      tasksDrawn = []
      preferences.choose({ taskCat: key })
      clear('已换类别')
    },
    drawTask: () =>
      run(() => {
        const { task, recycled } = ClassToolsCore.task(taskCategory.peek(), tasksDrawn, chance)
        // After a and b, drawing c gives a, b, c; a recycled draw of a starts the list again with
        // a alone.
        tasksDrawn = [...(recycled ? [] : tasksDrawn), task.id]
        const categoryName = ClassToolsCore.TASK_CATEGORIES.find(({ key }) => key === task.cat)?.name ?? ''
        return { kind: 'task', mode: 'activity', task, categoryName, recycled }
      }),
  }
}

/**
 * Takes a saved whole number from 2 to 20, else 4, and caps it at the class size when there are at
 * least two students. A saved 6 becomes 5 in a class of five, and stays 6 without a roster, where
 * numbers are used instead.
 */
function firstGroupCount(saved: unknown, classSize: number): number {
  const count = typeof saved === 'number' && Number.isInteger(saved) && saved >= 2 && saved <= 20 ? saved : 4
  return classSize >= 2 ? Math.min(count, classSize) : count
}
