/*
 * Counts repetitions for several athletes at once by tapping, then hands the numbers to the score
 * draft. The `shown` signal is both the open state and the counts: undefined means closed, and
 * each tap replaces the object. Nothing reaches the draft until the hand-back, which fills the
 * inputs, closes the counter and reports how many athletes were filled. The overlay itself only
 * draws the values and calls back.
 */
import type { Signal } from '@preact/signals'
import { entryOf } from '../../../../../kit/plain-data.ts'
import { Button } from '../../../../../kit/ui/controls/button.tsx'
import { Icon } from '../../../../../kit/ui/icon.tsx'
import { EmptyState } from '../../../../../kit/ui/status/empty-state.tsx'
import { classLabel } from '../../../../catalogue/class-labels.ts'
import type { Athlete } from '../../../../store/state.ts'
import { inputOf } from '../../typed-scores.ts'
import type { Entry } from '../session.ts'
import { ToolScreen } from './tool-screen.tsx'

/** By athlete. */
export type Counts = Readonly<Record<string, number>>

interface CountOverlayProps {
  title: string
  unit: string
  roster: readonly Athlete[]
  values: Counts
  onChange: (athleteId: string, step: 1 | -1) => void
  onHandoff: () => void
  onCancel: () => void
  /** The cross, Escape or the way back. */
  onClose: () => void
}

/**
 * An athlete without an entry counts as 0, so a record of counts need not name everybody.
 */
const countOf = (counts: Counts, id: string) => entryOf(counts, id) ?? 0

/** The counter goes on from what is typed for the visible athletes. */
export const typedCounts = ({ roster, draft }: Entry): Counts =>
  Object.fromEntries(
    roster.visible.peek().map(({ id }) => [id, typedCount(inputOf(draft.inputs.peek(), id))]),
  )

/** Whether closing the counter would lose anything: nobody can count a set again. */
export function hasCounted(entry: Entry, counts: Counts = {}): boolean {
  // Compares with what is typed at the time of the call, read by the same rounding as the start.
  // With "12" typed, a count of 12 loses nothing, while 13 or 0 does. An athlete no longer visible
  // is compared with 0.
  const typed = typedCounts(entry)
  return Object.entries(counts).some(([id, count]) => count !== countOf(typed, id))
}

/** Open while there are `shown` counts. It hands them back to the rows. */
export function Counter({ entry, shown }: { entry: Entry; shown: Signal<Counts | undefined> }) {
  const { services, place, draft } = entry
  const counts = shown.value ?? {}
  function stop(): void {
    shown.value = undefined
  }

  function handBack(): void {
    // Zeros are left out of both the fill and the toast: counts of 3 and 0 fill one input with "3"
    // and report one athlete.
    const counted = Object.entries(counts).filter(([, count]) => count > 0)
    draft.fill(Object.fromEntries(counted.map(([id, count]) => [id, String(count)])))
    stop()
    services.overlays.toast(`已回填 ${counted.length} 名队员的次数`, 'success')
  }

  async function close(): Promise<void> {
    const question = {
      title: '放弃这次计数？',
      content: '次数还没有回填到记录，关闭后不会保留。',
      confirmText: '放弃',
      cancelText: '继续计数',
      bad: true,
    }
    // The question is asked only if a count differs from what is typed; declining it leaves the
    // counter open with its counts.
    if (!hasCounted(entry, counts) || (await services.overlays.confirm(question))) stop()
  }

  return (
    <CountOverlay
      title={place.item.label}
      unit={place.item.unit}
      roster={entry.roster.visible.value}
      values={counts}
      onChange={(id, step) => {
        // Takes the newest counts and not those of the last draw, so quick taps before a redraw
        // all add up. The floor at 0 holds even if a step of -1 arrives at zero.
        const now = shown.peek() ?? {}
        shown.value = { ...now, [id]: Math.max(0, countOf(now, id) + step) }
      }}
      onHandoff={handBack}
      onCancel={stop}
      onClose={close}
    />
  )
}

function typedCount(text: string): number {
  // Gives a whole number from 0 up: "12.7" becomes 12, while empty text, "-3" and text that is no
  // number become 0.
  const value = Number(text)
  return Number.isFinite(value) && value > 0 ? Math.floor(value) : 0
}

function CountOverlay({
  title,
  unit,
  roster,
  values,
  onChange,
  onHandoff,
  onCancel,
  onClose,
}: CountOverlayProps) {
  // Uses the same test as the hand-back, so the number on the button agrees with the toast. At 0
  // the button is disabled, as there would be nothing to fill.
  const counted = Object.values(values).filter((count) => count > 0).length
  const wayOut = (
    <button type="button" class="m-back" aria-label="关闭快速计数" onClick={onClose}>
      <Icon name="close" />
    </button>
  )
  const foot = (
    <div class="m-row">
      <Button look="ghost" onPress={onCancel}>
        取消
      </Button>
      <Button disabled={counted === 0} onPress={onHandoff}>{`回填到记录（${counted} 人）`}</Button>
    </div>
  )
  return (
    <ToolScreen
      title="快速计数"
      subtitle={`${title} · 单位：${unit}`}
      wayOut={wayOut}
      foot={foot}
      onClose={onClose}
    >
      <p class="m-muted">点“+1”累计次数，可连续点；完成后回填到记录页。</p>
      {roster.length === 0 && <EmptyState icon="groups" title="当前名单没有队员，请先选择队伍。" />}
      <ul class="m-lanes">
        {roster.map((athlete) => (
          <li key={athlete.id} class="entry-count">
            <span class="m-grow">
              <b>{athlete.name}</b>
              <small>{classLabel(athlete)}</small>
            </span>
            <button
              type="button"
              class="m-btn small ghost"
              aria-label={`${athlete.name}减一`}
              disabled={countOf(values, athlete.id) === 0}
              onClick={() => onChange(athlete.id, -1)}
            >
              <Icon name="remove" />
            </button>
            <span class="m-num">{countOf(values, athlete.id)}</span>
            <button
              type="button"
              class="m-btn"
              aria-label={`${athlete.name}加一`}
              onClick={() => onChange(athlete.id, 1)}
            >
              +1
            </button>
          </li>
        ))}
      </ul>
    </ToolScreen>
  )
}
