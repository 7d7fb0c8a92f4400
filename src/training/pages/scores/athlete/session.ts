import { signal } from '@preact/signals'
import { isBlank } from '../../../../kit/plain-data.ts'
import { EVENT_LABELS, EventOrder } from '../../../catalogue/sports.ts'
import { getSubEvents, type SubEvent } from '../../../catalogue/sub-events.ts'
import type { Current } from '../../../identity/people.ts'
import type { PageServices } from '../../../page-kit/services.ts'
import type { IsAnotherTest } from '../../../records/score-attempts.ts'
import type { Changes } from '../../../vault/contents.ts'
import { type BatchFailure, type BatchServices, sendBatch } from '../batch-road.ts'
import { createRecordDay } from '../record-day.ts'
import { type SentForm, withTyped } from '../sent-form.ts'
import { type Inputs, inputOf, scoreRows } from '../typed-scores.ts'
import { ATHLETE_DRAFT, itemField, readAthleteDraft } from './draft.ts'

/** With only another day or only another score, what was sent is corrected. */
const isAnotherTest: IsAnotherTest = (sent, row) =>
  row.score !== sent.score && (row.date ?? 0) > (sent.date ?? 0)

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
  const key = navigation.trainingScopedKey('draft', ATHLETE_DRAFT + athleteId)
  const day = createRecordDay(env.clock, 'for good')
  const { date } = day
  const inputs = signal<Inputs>({})
  const failure = signal<BatchFailure>()
  let attempts = createScoreAttempts()
  /** The stored draft as this page last read or wrote it. */
  let known: string | null = null

  const holdsResults = () => !Object.values(inputs.peek()).every(isBlank)

  function take(form: SentForm): void {
    attempts = createScoreAttempts(form.attempts)
    inputs.value = form.inputs
  }

  /** Why nothing can be saved; empty once the draft is read. */
  function readDraft(): string {
    if (!key || !vault.trainingStorageReady()) return '正在读取本机待确认成绩，请稍候再保存'
    try {
      known = vault.trainingStorage.getItem(key)
      if (known === null) return ''
      const draft = readAthleteDraft(known)
      take(draft)
      // What a finished test has left behind must not put the next one on its day.
      if (holdsResults()) date.value = draft.date
      return ''
    } catch {
      return '未确认成绩无法读取，原本机资料保留；请勿重新提交'
    }
  }
  const obstacle = readDraft()

  /** What was booked or saved elsewhere meanwhile leaves the page too; what is typed here stays. */
  function takeChanges(): void {
    if (!key || obstacle || !vault.trainingStorageReady()) return
    const text = vault.trainingStorage.getItem(key)
    if (text === null || text === known) return
    const wrote = known === null ? {} : readAthleteDraft(known).inputs
    const own = { inputs: inputs.peek(), attempts: attempts.snapshot() }
    take(withTyped(readAthleteDraft(text), own, wrote, itemField))
    known = text
  }

  function write(draft: SentForm, more: Changes = {}): void {
    if (!key) return
    const text = JSON.stringify({ date: date.peek(), ...draft })
    vault.trainingStorage.setItems({ ...more, [key]: text })
    known = text
  }

  /** True when all is booked and nothing is left on the page. Fails, with nothing sent, for an input that is no score. */
  async function save(live: Current): Promise<boolean> {
    if (!key || obstacle) return false
    const fields = testSections()
      .flatMap(({ items }) => items)
      .map((item) => ({ athleteId, item, name: item.label, text: inputOf(inputs.peek(), item.key) }))
    const rows = scoreRows(fields, date.peek())
    failure.value = undefined
    const outcome = await sendBatch(services, {
      rows,
      attempts,
      isAnotherTest,
      live,
      ownsDraft: live,
      athleteId,
      typed: () => [inputs.peek(), date.peek()],
      writeDraft: (more) => write({ inputs: inputs.peek(), attempts: attempts.snapshot() }, more),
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
    chooseDate: day.pick,
    showAgain(): void {
      takeChanges()
      if (!holdsResults()) failure.value = undefined
      day.follow(holdsResults)
    },
    type(itemKey: string, text: string): void {
      day.follow(holdsResults)
      inputs.value = { ...inputs.peek(), [itemKey]: text }
    },
  }
}
