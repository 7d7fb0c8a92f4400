/*
 * Draws one student as a tile and passes taps, keys and long presses on to the session, whose
 * signals bring the new state back. The tile is a div in the role of a button because it holds a
 * real one, Undo, which must keep its events from reaching the tile.
 */
import { useComputed } from '@preact/signals'
import { useLayoutEffect, useRef } from 'preact/hooks'
import { Avatar } from '../../../../../kit/ui/avatar.tsx'
import type { MHub } from '../../../hub/mhub-api.ts'
import type { RollCallSession } from '../session.ts'
import type { Attendance, Pupil } from './marks.ts'

const LOOKS: Readonly<Record<Attendance, string>> = {
  到齐: 'm-stu',
  缺勤: 'm-stu bad',
  迟到: 'm-stu warn',
  请假: 'm-stu warn',
  见习: 'm-stu warn',
}

interface CellProps {
  pupil: Pupil
  session: RollCallSession
  press: MHub['press']
}

/** A student: a tap marks, a long press offers the rest. */
export function StudentCell({ pupil, session, press }: CellProps) {
  const { key, name, number } = pupil
  const cell = useRef<HTMLDivElement>(null)
  // Only the cell whose student changes is drawn again.
  const state = useComputed((): Attendance => session.marks.value.get(key)?.state ?? '到齐').value
  const lit = useComputed(() => session.lit.value === key).value
  const present = state === '到齐'
  // The element exists only after the first draw, hence an effect. A new pupil object would hand
  // the cell to press again.
  useLayoutEffect(() => {
    if (cell.current) press(cell.current, () => void session.hold(pupil))
  }, [press, session, pupil])

  const next = present ? '点击标记缺勤' : '点击打开登记，也可点格内“恢复为到齐”'
  return (
    // biome-ignore lint/a11y/useSemanticElements: it holds a button of its own
    <div
      class={lit ? `${LOOKS[state]} done` : LOOKS[state]}
      role="button"
      tabIndex={0}
      aria-label={`${name}，当前${state}，${next}，长按打开扩展状态菜单`}
      ref={cell}
      onClick={() => session.tap(pupil)}
      onKeyDown={(event) => {
        // A div does not turn Enter and Space into clicks as a button does. Preventing the default
        // also keeps Space from scrolling the page.
        if (event.key !== 'Enter' && event.key !== ' ') return
        event.preventDefault()
        session.tap(pupil)
      }}
    >
      <Avatar name={name || '?'} />
      <b>{name}</b>
      <small>
        {number && <span class="m-num">{number}</span>} {state}
      </small>
      {present ? (
        <i aria-hidden="true">›</i>
      ) : (
        <Undo name={name} onPress={() => session.makePresent(pupil)} />
      )}
    </div>
  )
}

/**
 * Without this, Enter on Undo would bubble to the cell, whose key handler would cancel the
 * button's own click and tap the student instead.
 */
const stop = (event: Event) => event.stopPropagation()

/** Whatever happens on it is none of the cell's business. */
const Undo = ({ name, onPress }: { name: string; onPress: () => void }) => (
  <button
    type="button"
    class="m-attendance-undo"
    aria-label={`将${name}恢复为到齐`}
    onTouchStart={stop}
    onPointerDown={stop}
    onContextMenu={stop}
    onKeyDown={stop}
    onClick={(event) => {
      // The cell's tap would otherwise follow makePresent, find the student 到齐 and mark 缺勤 at
      // once.
      event.stopPropagation()
      onPress()
    }}
  >
    恢复为到齐
  </button>
)
