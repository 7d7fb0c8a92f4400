/*
 * Books results of meets straight into the school's meet tasks. resultOf brings three kinds of
 * message into one shape, and taskOf finds the one task they mean. objection compares old values,
 * while enter overwrites them without that check, so the order is to ask first and enter
 * afterwards.
 */
import type { MeetTask } from '../school/meets.ts'
import type { School } from '../school/school.ts'
import type { Message } from './messages.ts'

/** What a message says of one object of a meet. */
interface Result {
  tasks: MeetTask[]
  ids: Record<string, string>
  expected: Record<string, unknown>
  values: Record<string, unknown>
  revision: string
}

/** Results of meets: one is booked only against the values that stand, and raises their revision. */
export function createMeetBook(school: School) {
  function resultOf({ type, data }: Message): Result | undefined {
    const { teamScores, perfResults, santiaoResults } = school.meetTasks
    if (type === 'meet_score') {
      // Whatever is not named here is written to the task as a value, so a member added to the
      // form is booked as well.
      const { league_id, fixture_id, expected, ...values } = data
      return {
        tasks: teamScores,
        ids: { league_id, fixture_id },
        expected,
        values,
        revision: 'score_revision',
      }
    }
    if (type === 'perf_result') {
      // Here the remainder identifies the task instead, so each remaining member must match it.
      const { expected, value, ...ids } = data
      return { tasks: perfResults, ids, expected, values: { value }, revision: 'revision' }
    }
    if (type !== 'santiao_result') return undefined
    const { expected, values, ...ids } = data
    return { tasks: santiaoResults, ids, expected, values, revision: 'revision' }
  }

  return {
    objection(message: Message): string | undefined {
      const result = resultOf(message)
      if (!result) return undefined
      const task = taskOf(result)
      if (!task) return '电脑里没有这个赛事对象，或者不止一个'
      // Names from both sides are compared, so a member that only the task or only the phone knows
      // about counts as a change.
      const names = Object.keys({ ...task.expected, ...result.expected })
      return names.every((name) => task.expected[name] === result.expected[name])
        ? undefined
        : '电脑上的旧值或修订号已经变化'
    },
    enter(message: Message) {
      const result = resultOf(message)
      const task = result && taskOf(result)
      if (!result || !task) return
      // The revision comes last and is reckoned from the old one: 3 becomes 4.
      Object.assign(task.expected, result.values, {
        [result.revision]: Number(task.expected[result.revision]) + 1,
      })
    },
  }
}

function taskOf({ tasks, ids }: Result): MeetTask | undefined {
  // A second match makes the target unclear, so it counts as none.
  const [task, twin] = tasks.filter((one) => Object.entries(ids).every(([name, id]) => one[name] === id))
  return twin ? undefined : task
}
