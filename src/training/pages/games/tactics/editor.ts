/*
 * Keeps the state of a tactics board in signals and changes it through touches and buttons. A
 * gesture runs `touch`, `drag`, `lift`: the first decides by the tool what is held, the second
 * moves it, and the last commits an arrow and lets go. The play is replaced by a new value at each
 * change instead of being altered in place, which is how the signal's readers learn of it.
 */
import { type ReadonlySignal, type Signal, signal } from '@preact/signals'
import type { Clock } from '../../../../kit/env/env.ts'
import type { Overlays } from '../../../runtime/overlays/overlays.ts'
import {
  type BoardSport,
  EMPTY_PLAY,
  erasedAt,
  type Play,
  type Point,
  PRESET_FORMATIONS,
  playerAt,
  type TacticArrow,
  type TacticPlayer,
  withArrow,
  withPlayer,
  withPlayerAt,
} from './play.ts'

/** The play on the board, and what fingers and buttons do to it. */
export interface Editor {
  play: ReadonlySignal<Play>
  tool: Signal<'move' | 'arrow' | 'erase'>
  dashed: Signal<boolean>
  selectedId: ReadonlySignal<string | undefined>
  /**
   * The arrow being drawn, which is not part of the play until the finger lifts.
   */
  stroke: ReadonlySignal<TacticArrow | undefined>
  replace(play: Play): void
  touch(point: Point): void
  drag(point: Point): void
  lift(): void
  addPlayer(side: TacticPlayer['side']): void
  removeSelected(): void
  clearArrows(): void
  setFormation(sport: BoardSport): Promise<void>
}

/**
 * The toast in `addPlayer` spells this number out, so both have to change together.
 */
const MOST_PLAYERS = 30

export function createEditor(
  clock: Pick<Clock, 'now'>,
  overlays: Pick<Overlays, 'toast' | 'confirm'>,
): Editor {
  const play = signal(EMPTY_PLAY)
  const tool: Editor['tool'] = signal('move')
  const dashed = signal(false)
  const selectedId = signal<string>()
  const stroke = signal<TacticArrow>()
  // A plain variable, because it only links the steps of one gesture and is not exposed to
  // readers.
  let draggedId: string | undefined
  // Counts up so that two players added within the same millisecond still get different ids.
  let added = 0

  // The selection, the stroke and the held player refer to the old play, so they are dropped along
  // with it.
  function replace(next: Play): void {
    play.value = next
    selectedId.value = undefined
    stroke.value = undefined
    draggedId = undefined
  }

  return {
    play,
    tool,
    dashed,
    selectedId,
    stroke,
    replace,
    touch(point) {
      const { x, y } = point
      if (tool.value === 'erase') play.value = erasedAt(play.value, point)
      else if (tool.value === 'arrow') stroke.value = { x1: x, y1: y, x2: x, y2: y, dashed: dashed.value }
      else {
        // A touch on an empty spot finds no player and so clears the selection.
        draggedId = playerAt(play.value, point)?.id
        selectedId.value = draggedId
      }
    },
    drag(point) {
      // What was picked up decides here, not the tool. Erasing picks up nothing, so it works on
      // the touch alone and not along the drag.
      if (draggedId) play.value = withPlayerAt(play.value, draggedId, point)
      if (stroke.value) stroke.value = { ...stroke.value, x2: point.x, y2: point.y }
    },
    lift() {
      // The selection is left alone, so a player who was moved can be removed next.
      if (stroke.value) play.value = withArrow(play.value, stroke.value)
      stroke.value = undefined
      draggedId = undefined
    },
    addPlayer(side) {
      if (play.value.players.length >= MOST_PLAYERS) overlays.toast('最多 30 名球员')
      else play.value = withPlayer(play.value, `${side}-${clock.now()}-${++added}`, side)
    },
    removeSelected() {
      // The filter runs before `replace` clears the selection, so it still sees the id. Arrows are
      // kept.
      if (!selectedId.value) overlays.toast('先在移动模式下点选球员')
      else replace({ ...play.value, players: play.value.players.filter(({ id }) => id !== selectedId.value) })
    },
    clearArrows() {
      play.value = { ...play.value, arrows: [] }
    },
    async setFormation(sport) {
      const { name, players } = PRESET_FORMATIONS[sport]
      const content = `将布一个${name}，当前画布内容会被替换。继续？`
      // Nothing changes unless the coach agrees; then the preset's players replace all others and
      // every arrow goes.
      if (await overlays.confirm({ title: '预设阵型', content, confirmText: '布阵' }))
        replace({ players, arrows: [] })
    },
  }
}
