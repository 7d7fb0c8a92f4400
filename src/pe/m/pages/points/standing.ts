import { computed, type ReadonlySignal } from '@preact/signals'
import type { PointsFate } from '../../recording/sending/points-undo.ts'
import type { Roster } from './class/roster.ts'
import type { Fates } from './drafts/fates.ts'
import { type PointsDraft, type PointsPendingOp, tapsOf } from './drafts/format.ts'
import type { Shelf } from './drafts/shelf.ts'
import type { Work } from './drafts/work.ts'
import { latestUndoText } from './words.ts'

/** A later word wins over an earlier one. */
const WORDS = ['', '未确认', '未发出', '发送失败', '撤销失败'] as const

export type StatusWord = (typeof WORDS)[number]

/** How the points of the day on the screen stand. The functions read signals. */
export interface Standing {
  /** Only what the computer has confirmed. */
  scoreOf(uid: string): number
  statusOf(uid: string): StatusWord
  /** Taps of the class that the outbox does not have yet. */
  readonly waiting: ReadonlySignal<number>
  /** Those that stay on the phone until their student or group fits again. */
  readonly held: ReadonlySignal<readonly PointsPendingOp[]>
  readonly latestUndo: ReadonlySignal<string>
}

interface Deps {
  shelf: Pick<Shelf, 'drafts'>
  work: Pick<Work, 'id' | 'draft'>
  fates: Fates
  fits: Roster['fits']
  date: ReadonlySignal<string>
}

interface Tally {
  score: number
  status: StatusWord
}

export function followStanding({ shelf, work, fates, fits, date }: Deps): Standing {
  /** Each lesson has its own, and a day may have several. */
  const drafts = computed(() => [
    work.draft.value,
    ...[...shelf.drafts.value].flatMap(([id, draft]) => (id === work.id ? [] : draft)),
  ])
  // Each on its own: a tap changes none of these, and so does not count the day again.
  const displayOps = steady(() => drafts.value.map((draft) => draft.displayOps))
  const undoIntents = steady(() => drafts.value.map((draft) => draft.undoIntents))
  const inFlight = steady(() => drafts.value.map(({ journal }) => journal?.qid))
  const tallies = computed(() => {
    fates.news.value
    inFlight.value
    const day = { displayOps: displayOps.value.flat(), undoIntents: undoIntents.value.flat() }
    return tally(day, date.value, fates)
  })
  const pending = computed(() => drafts.value.flatMap((draft) => draft.pending))
  const unsent = computed(
    () => new Set(pending.value.flatMap((op) => (!op.scope && op.date === date.value ? op.student_uid : []))),
  )

  return {
    scoreOf: (uid) => tallies.value.get(uid)?.score ?? 0,
    statusOf: (uid) => graver(tallies.value.get(uid)?.status ?? '', unsent.value.has(uid) ? '未发出' : ''),
    waiting: computed(() => countTaps(pending.value.filter(fits.value))),
    held: computed(() => pending.value.filter((op) => !fits.value(op))),
    latestUndo: computed(() => {
      fates.news.value
      const intent = work.draft.value.undoIntents.at(-1)
      return intent ? latestUndoText(intent, fates.of(intent)) : ''
    }),
  }
}

/** The same list for as long as its entries are the same. */
function steady<T>(list: () => readonly T[]): ReadonlySignal<readonly T[]> {
  let known: readonly T[] = []
  return computed(() => {
    const now = list()
    if (now.length !== known.length || now.some((entry, at) => entry !== known[at])) known = now
    return known
  })
}

export function countTaps(ops: readonly PointsPendingOp[]): number {
  return ops.reduce((sum, op) => sum + tapsOf(op), 0)
}

function tally(
  { displayOps, undoIntents }: Pick<PointsDraft, 'displayOps' | 'undoIntents'>,
  date: string,
  fates: Pick<Fates, 'of'>,
): Map<string, Tally> {
  const undos = new Map(undoIntents.map((intent) => [intent.opId, intent]))
  const tallies = new Map<string, Tally>()
  for (const shown of displayOps) {
    const { op } = shown
    if (op.scope || shown.date !== date) continue
    const fate = fates.of(shown)
    if (fate === 'foreign') continue
    const undo = undos.get(op.pending_id ?? '')
    const undoFate = undo && fates.of(undo)
    const counts = fate === 'committed' && !(undoFate === 'committed' && undo?.originalQid === shown.qid)
    const word = fate === 'committed' ? wordFor(undoFate, '撤销失败') : wordFor(fate, '发送失败')
    const { score = 0, status = '' } = tallies.get(op.student_uid) ?? {}
    tallies.set(op.student_uid, {
      score: score + (counts ? op.delta * tapsOf(op) : 0),
      status: graver(status, word),
    })
  }
  return tallies
}

function wordFor(fate: PointsFate | undefined, failed: StatusWord): StatusWord {
  if (!fate || fate === 'committed') return ''
  return fate === 'failed' ? failed : fate === 'sent' ? '未确认' : '未发出'
}

function graver(one: StatusWord, other: StatusWord): StatusWord {
  return WORDS.indexOf(other) > WORDS.indexOf(one) ? other : one
}
