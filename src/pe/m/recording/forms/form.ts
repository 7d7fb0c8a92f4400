import { computed, type ReadonlySignal, signal } from '@preact/signals'
import type { Env } from '../../../../kit/env/env.ts'
import { fieldsOf, isMap, type Fields as Stored, textOf } from '../../../../kit/plain-data.ts'
import { errorText } from '../../../../kit/text/error-text.ts'
import { localDate } from '../../../../kit/time/local-date.ts'
import type { MHub } from '../../hub/mhub-api.ts'
import type {
  MessageType,
  ResubmitOptions,
  SubmissionBinding,
  SubmitMeta,
  SubmitResult,
} from '../../hub/records.ts'
import type { FormDrafts } from '../../shell/drafts/store.ts'
import { followDay } from '../day.ts'
import { onReturn } from '../on-return.ts'
import { PageEnded, type PageLife } from '../page-life.ts'
import { createHandOver, type HandOver } from '../sending/hand-over.ts'
import { openTypedDraft } from './typed-draft.ts'
import { moveUnpairedDraft, unpairedScope } from './unpaired-draft.ts'

/** How long the keys rest before a draft with photos is written. */
export const PHOTO_DRAFT_REST_MS = 300

export interface FormDeps {
  env: Env
  hub: Pick<MHub, 'submit' | 'receipt' | 'refreshReceipts' | 'queuedText' | 'localRoster'>
  drafts: FormDrafts
  life: PageLife
}

export interface FormPlan<Fields> {
  /** The kind of its draft and the type of its record. */
  type: MessageType
  id: string
  /** The ids under which the draft may lie on a phone without a computer, if not its own; see `unpairedNames`. */
  unpairedIds?: readonly string[]
  /** The draft's id on the same page without a class, which nothing opens once there are classes. */
  classlessId?: string
  restMs?: number
  /** The fields of a stored draft, or of an empty one, as they stand today. They are stored as they are. */
  read(draft: Stored): Fields
  /** Whether there is anything to go on with. What was only chosen is nothing. */
  isBegun(fields: Fields): boolean
  /** `day` is that of the press, however much later the record is handed over. */
  payload(fields: Fields, day: string): object
  meta?(fields: Fields): SubmitMeta
  /** For what must be in place before the outbox has the record, and undone when it does not take it. */
  around?(fields: Fields, give: () => Promise<SubmitResult>): Promise<SubmitResult>
  /** The outbox has the record, and the form is locked until the page says `release` or `finish`. */
  given(reply: SubmitResult, fields: Fields): void
  /** The record is nowhere, and the form is open again. */
  notGiven(reason: string): void
}

/** A form that becomes one record: once, wherever the app dies. */
export interface Form<Fields> {
  readonly fields: ReadonlySignal<Fields>
  /** Number, time and binding, from the press on. */
  readonly sent: ReadonlySignal<ResubmitOptions | undefined>
  readonly busy: ReadonlySignal<boolean>
  readonly locked: ReadonlySignal<boolean>
  /** Why the draft could not be kept. */
  readonly trouble: ReadonlySignal<string>
  /** Something was typed on this page while no class was chosen, and not sent. */
  readonly leftClassless: ReadonlySignal<boolean>
  type(typed: Partial<Fields>): void
  keep(changed: Partial<Fields>): void
  /** Locks the form, with these last changes, and hands it over. False: the draft could not be kept. */
  send(last?: Partial<Fields>): boolean
  /** Call it when the page is ready to hear of it: goes on with a send that the last visit began. */
  resume(): void
  /** Forgets the record; the draft goes on with these changes. */
  release(changed?: Partial<Fields>): void
  /** Removes the draft. With `next` the form is open again; without, it stays as it was sent. */
  finish(next?: Fields): void
}

interface State<Fields> {
  fields: Fields
  sent?: ResubmitOptions | undefined
}

export function openForm<Fields extends object>(deps: FormDeps, plan: FormPlan<Fields>): Form<Fields> {
  const { env, hub, drafts, life } = deps
  const handOver = createHandOver(env, { hub, life })
  const place = { kind: plan.type, id: plan.id, scope: life.binding.formScope }
  const { unpairedIds = [plan.id], classlessId = plan.id } = plan
  const isBegun = (stored: unknown) => plan.isBegun(plan.read(fieldsOf(stored)))
  const isSent = (stored: unknown) => textOf(fieldsOf(stored)['qid']) !== ''
  for (const id of unpairedIds) {
    moveUnpairedDraft(drafts, place, id, (stored) => isBegun(stored) || isSent(stored))
  }
  const lookForClassless = () =>
    classlessId !== plan.id &&
    [place.scope, unpairedScope(place.scope)]
      .map((scope) => drafts.read(plan.type, classlessId, scope))
      .some((stored) => isBegun(stored) && !isSent(stored))
  const leftClassless = signal(lookForClassless())
  onReturn(env.page, life, () => {
    leftClassless.value = lookForClassless()
  })
  const draft = openTypedDraft<State<Fields>>(
    env,
    drafts,
    {
      ...place,
      fresh: { fields: plan.read({}) },
      read: (stored) =>
        isMap(stored) ? { fields: plan.read(stored), sent: readSent(stored, handOver) } : undefined,
      write: ({ fields, sent }) => ({ ...fields, qid: '', ...sent }),
    },
    plan.restMs,
  )
  const busy = signal(false)
  const sent = computed(() => draft.now.value.sent)
  const locked = computed(() => sent.value !== undefined || life.ended.value !== '')
  const changed = (change?: Partial<Fields>) => ({ fields: { ...draft.now.peek().fields, ...change } })

  async function deliver(): Promise<void> {
    const { fields, sent: number } = draft.now.peek()
    if (!number) return
    const record = { ...number, payload: plan.payload(fields, localDate(env.clock, number.at)) }
    const give = () => handOver.give(plan.type, record, plan.meta && { meta: plan.meta(fields) })
    busy.value = true
    let reply: SubmitResult
    try {
      reply = await (plan.around && !handOver.has(record) ? plan.around(fields, give) : give())
    } catch (error) {
      if (error instanceof PageEnded) return
      draft.keep({ fields })
      return plan.notGiven(errorText(error, '请稍后重试'))
    } finally {
      busy.value = false
    }
    plan.given(reply, fields)
  }

  // An empty form is of the day on which it is filled in. A date that was chosen today survives a glance at another app.
  followDay({ clock: env.clock, page: env.page, life }, () => {
    if (!locked.peek()) draft.show({ fields: plan.read(fieldsOf(draft.now.peek().fields)) })
  })

  return {
    fields: computed(() => draft.now.value.fields),
    sent,
    busy,
    locked,
    trouble: draft.trouble,
    leftClassless,
    type(typed) {
      if (!locked.peek()) draft.type(changed(typed))
    },
    keep(change) {
      if (!locked.peek()) draft.keep(changed(change))
    },
    send(last) {
      if (locked.peek() || !life.holds()) return false
      if (!draft.change({ ...changed(last), sent: handOver.number() })) return false
      void deliver()
      return true
    },
    resume: () => void deliver(),
    release: (change) => draft.keep(changed(change)),
    finish: (next) => draft.finish(next ? { fields: next } : draft.now.peek()),
  }
}

function readSent(stored: Stored, handOver: HandOver): ResubmitOptions | undefined {
  const [qid, at, binding] = [textOf(stored['qid']), textOf(stored['at']), stored['binding']]
  if (!qid) return undefined
  // The outbox holds the binding against its own before it takes the record.
  if (at && isMap(binding)) return { qid, at, binding: binding as unknown as SubmissionBinding }
  // Earlier versions noted the number alone, once the outbox had the record.
  return handOver.has({ qid }) ? { ...handOver.number(), qid } : undefined
}
