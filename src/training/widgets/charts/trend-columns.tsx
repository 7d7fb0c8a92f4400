/*
 * Draws the last `maxPoints` values as columns, with the figure above and the label below. `trend`
 * scales the heights between the lowest and highest value shown, so older points that are cut off
 * have no influence on them.
 */
import { useLayoutEffect, useRef } from 'preact/hooks'
import { trend } from './geometry.ts'
import './charts.css'

export interface TrendColumnsProps {
  /** The oldest first. */
  points: readonly number[]
  labels?: readonly string[] | undefined
  color?: string
  emptyText?: string
  formatValue?: (value: number) => string
  maxPoints?: number
}

export function TrendColumns({
  points,
  labels = [],
  color = 'var(--track)',
  emptyText = '暂无测试记录',
  formatValue = String,
  maxPoints = 12,
}: TrendColumnsProps) {
  const columns = useRef<HTMLOListElement>(null)
  // Where not all columns fit, the newest are the ones to be seen.
  useLayoutEffect(() => {
    // Runs before the browser paints, so no jump is seen. It depends on the count alone: new
    // values in the same number leave the reader's scroll position as it is.
    if (columns.current) columns.current.scrollLeft = columns.current.scrollWidth
  }, [points.length])
  if (points.length === 0) return <p class="chart-empty">{emptyText}</p>
  // Cut from the end like the points and then paired by index, so both lists need the same length.
  const shownLabels = labels.slice(-maxPoints)
  return (
    <ol class="chart-columns trend" ref={columns}>
      {trend(points.slice(-maxPoints)).map(({ value, height, opacity }, index) => (
        <li key={index}>
          <span class="chart-room">
            <b class="m-num">{formatValue(value)}</b>
            <span class="chart-column" style={{ blockSize: `${height}%`, opacity, background: color }} />
          </span>
          <small>{shownLabels[index]}</small>
        </li>
      ))}
    </ol>
  )
}
