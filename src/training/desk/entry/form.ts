import { type ReadonlySignal, signal } from '@preact/signals'
import { failureText } from '../../../kit/text/failure-text.ts'
import { DAY_MS } from '../../../kit/time/cloud-days.ts'
import { todayBucketUtc8 } from '../../catalogue/utc8-dates.ts'
import type { Training } from '../../create-training.ts'
import type { Current } from '../../identity/people.ts'
import { succeeded } from '../../page-kit/replies.ts'
import { createWriteSlot } from '../../page-kit/slots.ts'
import { isRejectedBeforeCommit } from '../../records/record-failure.ts'
import type { ScoreRow } from '../../records/score-attempts.ts'
import { type EntryTeam, type Inputs, readInputs } from './inputs.ts'

export interface EntryState {
  open: boolean
  subEvent: string
  inputs: Inputs
  error: string
  /** What was sent with an unknown outcome. While it is held, the form can only send exactly this again. */
  retained: readonly ScoreRow[] | undefined
}

/** One table of scores in one item, which becomes one batch. It belongs to one team of one link. */
export interface EntryForm {
  readonly state: ReadonlySignal<EntryState>
  readonly saving: ReadonlySignal<boolean>
  /** Empty and on this item, unless something went wrong last time: then as it was left. */
  open(subEvent: string): void
  close(): void
  chooseSubEvent(subEvent: string): void
  type(athleteId: string, text: string): void
  /** Gives up the input. What the outbox holds for it stays there. */
  startOver(): void
  /** How many scores the cloud has confirmed; none unless it has. */
  submit(team: EntryTeam): Promise<number | undefined>
}

type Services = Pick<Training, 'recordsApi' | 'operationIds' | 'env'>

const BLANK = { inputs: new Map<string, string>(), error: '', retained: undefined }

export function createEntryForm(
  { recordsApi, operationIds, env }: Services,
  holds: Current,
  onFailure: (reason: string) => void,
): EntryForm {
  const state = signal<EntryState>({ ...BLANK, open: false, subEvent: '' })
  const write = createWriteSlot(holds)
  /** An athlete's row keeps its id through all attempts, so that the cloud can know it again. */
  const recordIds = new Map<string, string>()

  function change(part: Partial<EntryState>): undefined {
    state.value = { ...state.peek(), ...part }
  }

  function reset(part: Partial<EntryState> = {}): void {
    recordIds.clear()
    change({ ...BLANK, ...part })
  }

  function itemOf({ athleteId, score }: Pick<ScoreRow, 'athleteId' | 'score'>) {
    const clientRecordId = recordIds.get(athleteId) ?? operationIds.newClientRecordId()
    recordIds.set(athleteId, clientRecordId)
    const noon = todayBucketUtc8(env.clock.now()) + DAY_MS / 2
    return { athleteId, score, event: state.peek().subEvent, date: noon, clientRecordId }
  }

  async function send(items: readonly ScoreRow[], isNew: boolean): Promise<number | undefined> {
    const outcome = await write.run(async (current) => {
      change({ error: '' })
      succeeded(
        await recordsApi.batch(items, false, { current, discardRejected: isNew }),
        '成绩提交未被云端确认',
      )
    })
    if (!outcome) return undefined
    if (outcome.ok) {
      reset({ open: false })
      return items.length
    }
    const reason = failureText(outcome.error, '提交没有完成')
    onFailure(reason)
    if (isNew && isRejectedBeforeCommit(outcome.error)) {
      return change({ error: `云端明确拒收，本批未入账。${reason}。输入已保留，可修改后重新保存。` })
    }
    const error = `${reason}。原提交结果待核对，输入已保留。可原样重试，或到同步中心查看本机队列。`
    return change({ retained: items, error })
  }

  return {
    state,
    saving: write.busy,
    open(subEvent) {
      if (!holds()) return
      if (state.peek().error) change({ open: true })
      else reset({ open: true, subEvent })
    },
    close() {
      if (!write.busy.peek()) change({ open: false })
    },
    chooseSubEvent: (subEvent) => change({ subEvent }),
    type: (athleteId, text) => change({ inputs: new Map(state.peek().inputs).set(athleteId, text) }),
    startOver: () => reset(),
    async submit(team) {
      const { retained, subEvent, inputs } = state.peek()
      if (retained) return send(retained, false)
      const read = readInputs(team, subEvent, inputs)
      return 'error' in read ? change(read) : send(read.scores.map(itemOf), true)
    },
  }
}
