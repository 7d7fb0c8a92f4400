/*
 * Draws a list of labelled figures, each with a horizontal bar under it. The lengths come from
 * `barLengths` in one go, because a bar without its own `percent` is measured against the largest
 * absolute value of the whole list.
 */
import { barLengths } from './geometry.ts'
import './charts.css'

export interface HBar {
  label: string
  value: number
  hint?: string | undefined
  /** The bar's length, where it should not be measured against the largest value. */
  percent?: number | undefined
  color?: string | undefined
}

export interface HBarsProps {
  items: readonly HBar[]
  unit?: string
  color?: string
  emptyText?: string
}

export function HBars({ items, unit = '', color = 'var(--track)', emptyText = '暂无数据' }: HBarsProps) {
  if (items.length === 0) return <p class="chart-empty">{emptyText}</p>
  // Lengths match the items by index. Values 50 and 200 give 25 and 100 percent; a 0 still gets 2.
  const lengths = barLengths(items)
  return (
    <ul class="chart-bars">
      {items.map((item, index) => (
        <li key={index} style={{ '--tone': item.color ?? color }}>
          <p>
            <span>{item.label}</span>
            {item.hint && <span class="m-muted">{item.hint}</span>}
          </p>
          <b>
            <span class="m-num">{item.value}</span>
            {unit}
          </b>
          <div>
            <i style={{ inlineSize: `${lengths[index]}%` }} />
          </div>
        </li>
      ))}
    </ul>
  )
}
