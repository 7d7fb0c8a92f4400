/*
 * Draws the board on a canvas and passes pointer events to the editor as touch, drag and lift. One
 * layout effect measures the canvas, another redraws it after each render. Positions are handed on
 * in percent of the board, so the editor needs no knowledge of its size.
 */
import { useLayoutEffect, useRef, useState } from 'preact/hooks'
import { clamp } from '../../../../kit/numbers.ts'
import { useTraining } from '../../../use-training.ts'
import { drawBoard } from './drawing.ts'
import type { Point } from './play.ts'
import type { Board } from './session.ts'

export function Surface({ board: { editor, sport } }: { board: Board }) {
  const { overlays } = useTraining()
  const canvas = useRef<HTMLCanvasElement>(null)
  const [{ w, h }, setSize] = useState({ w: 0, h: 0 })
  // Reading the signals during render makes a change in any of them render and so redraw the
  // board.
  const picture = {
    sport: sport.value,
    play: editor.play.value,
    selectedId: editor.selectedId.value,
    stroke: editor.stroke.value,
  }

  useLayoutEffect(() => {
    const element = canvas.current
    if (!element?.getContext('2d')) return overlays.toast('画布未就绪，请重新打开')
    // The observer also reports once after it starts, which supplies the first size; until then w
    // is 0 and nothing is drawn.
    const observer = new ResizeObserver(() => setSize({ w: element.clientWidth, h: element.clientHeight }))
    observer.observe(element)
    return () => observer.disconnect()
  }, [overlays])
  // Runs without a dependency list, because setting a canvas's width or height wipes it.
  useLayoutEffect(() => {
    const pen = canvas.current?.getContext('2d')
    if (!pen || w === 0) return
    // Lets drawing use CSS pixels. At w = 375 and a ratio of 2.625 the canvas is 984 wide, so the
    // scale is 984 / 375 = 2.624. Setting the transform, not multiplying it, keeps repeated runs
    // from adding up.
    pen.setTransform(pen.canvas.width / w, 0, 0, pen.canvas.height / h, 0, 0)
    drawBoard({ pen, w, h }, picture)
  })

  return (
    <canvas
      class={`tactics-board ${picture.sport}`}
      aria-label={`战术板：${picture.play.players.length} 名球员，${picture.play.arrows.length} 条战术线`}
      width={Math.round(w * devicePixelRatio)}
      height={Math.round(h * devicePixelRatio)}
      ref={canvas}
      // Otherwise the browser takes a quick stroke for a fling, and the next tap for its end.
      onTouchStart={(event) => event.preventDefault()}
      onPointerDown={(event) => {
        if (!event.isPrimary) return
        // Keeps the moves and the release coming here when the finger leaves the canvas.
        event.currentTarget.setPointerCapture(event.pointerId)
        editor.touch(pointOf(event, event.currentTarget))
      }}
      onPointerMove={(event) => event.isPrimary && editor.drag(pointOf(event, event.currentTarget))}
      onPointerUp={(event) => event.isPrimary && editor.lift()}
      onPointerCancel={(event) => event.isPrimary && editor.lift()}
    />
  )
}

function pointOf({ clientX, clientY }: PointerEvent, board: Element): Point {
  const { left, top, width, height } = board.getBoundingClientRect()
  // A captured pointer can be outside the board; its position is then held at the edge.
  const percent = (share: number) => 100 * clamp(share, 0, 1)
  return { x: percent((clientX - left) / width), y: percent((clientY - top) / height) }
}
