import { batch, signal } from '@preact/signals'
import { fieldsOf, parseJson } from '../../../../kit/plain-data.ts'
import { EVENT_LABELS, EventOrder } from '../../../catalogue/sports.ts'
import { getSubEvents, type SubEvent } from '../../../catalogue/sub-events.ts'
import { todayStrUtc8 } from '../../../catalogue/utc8-dates.ts'
import type { Current } from '../../../identity/people.ts'
import type { PageServices } from '../../../page-kit/services.ts'
import type { ScoreAttemptSnapshot } from '../../../records/score-attempts.ts'
import { type BatchFailure, type BatchServices, sendBatch } from '../batch-road.ts'
import { isDateText } from '../record-date.ts'
import { type Inputs, inputOf, isInputs, scoreRows } from '../typed-scores.ts'

interface AthleteScoreDraft {
  date: string
  inputs: Inputs
  attempts: ScoreAttemptSnapshot
}

type Services = BatchServices & Pick<PageServices, 'env' | 'navigation' | 'createScoreAttempts'>

export type AthleteTest = ReturnType<typeof createAthleteTest>

/** Every item once, under the first event that has it. */
export function testSections(): { label: string; items: SubEvent[] }[] {
  const seen = new Set<string>()
  return EventOrder.map((event) => {
    const items = getSubEvents(event).filter(({ key }) => !seen.has(key))
    for (const { key } of items) seen.add(key)
    return { label: EVENT_LABELS[event], items }
  })
}

/** One athlete's test. Its draft is read now, and written by saving only. */
export function createAthleteTest(services: Services, athleteId: string) {
  const { env, vault, navigation, createScoreAttempts } = services
  const key = navigation.trainingScopedKey('draft', `athlete-score:${athleteId}`)
  const date = signal(todayStrUtc8(env.clock.now()))
  const inputs = signal<Inputs>({})
  const failure = signal<BatchFailure>()
  let attempts = createScoreAttempts()

  function takeDraft(text: string): void {
    const stored = fieldsOf(parseJson(text))
    const { date: day, inputs: typed } = stored
    if (!isDateText(day) || !isInputs(typed)) throw new Error('草稿格式无法核对')
    attempts = createScoreAttempts(stored['attempts'])
    // What a finished test has left behind must not put the next one on its day.
    if (attempts.pending() === 0 && Object.values(typed).every((value) => value === '')) return
    batch(() => {
      date.value = day
      inputs.value = typed
    })
  }

  /** Why nothing can be saved; empty once the draft is read. */
  function readDraft(): string {
    if (!key || !vault.trainingStorageReady()) return '正在读取本机待确认成绩，请稍候再保存'
    try {
      const text = vault.trainingStorage.getItem(key)
      if (text !== null) takeDraft(text)
      return ''
    } catch {
      return '未确认成绩无法读取，原本机资料保留；请勿重新提交'
    }
  }
  const obstacle = readDraft()

  /** True when all is booked and nothing is left on the page. Fails, with nothing sent, for an input that is no score. */
  async function save(live: Current): Promise<boolean> {
    if (!key || obstacle) return false
    const fields = testSections()
      .flatMap(({ items }) => items)
      .map((item) => ({ athleteId, item, name: item.label, text: inputOf(inputs.peek(), item.key) }))
    const rows = scoreRows(fields, date.peek())
    const write = (draft: Omit<AthleteScoreDraft, 'date'>) =>
      vault.trainingStorage.setItem(key, JSON.stringify({ date: date.peek(), ...draft }))

    failure.value = undefined
    const outcome = await sendBatch(services, {
      rows,
      attempts,
      live,
      athleteId,
      typed: () => [inputs.peek(), date.peek()],
      writeDraft: () => write({ inputs: inputs.peek(), attempts: attempts.snapshot() }),
      writeEmptied: (unsent) => write({ inputs: {}, attempts: unsent }),
      onEmptied() {
        inputs.value = {}
      },
      savedText: (booked, skipped) =>
        `已录入 ${booked} 项成绩${skipped > 0 ? `（其中 ${skipped} 项此前已保存，未重复）` : ''}`,
    })
    if (outcome?.failure) failure.value = outcome.failure
    return outcome !== undefined && Object.keys(inputs.peek()).length === 0
  }

  return {
    date,
    inputs,
    failure,
    obstacle,
    save,
    chooseDate(day: string): void {
      date.value = day
    },
    type(itemKey: string, text: string): void {
      inputs.value = { ...inputs.peek(), [itemKey]: text }
    },
  }
}
