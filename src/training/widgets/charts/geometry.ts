import { clamp, sumOf } from '../../../kit/numbers.ts'

/** Each bar's length in percent of its row: never so short that it cannot be seen. */
export function barLengths(items: readonly { value: number; percent?: number | undefined }[]): number[] {
  const scale = Math.max(1, ...items.map(({ value }) => Math.abs(value)))
  return items.map(({ value, percent }) =>
    clamp(percent ?? Math.round((Math.abs(value) / scale) * 100), 2, 100),
  )
}

export interface Stack {
  total: number
  /** In percent of the chart. */
  height: number
  /** From the bottom up, in percent of the column. */
  parts: { segment: number; share: number }[]
  /** Of many columns only some have room for their label. */
  labelled: boolean
}

export function stacks(columns: readonly (readonly number[])[]): Stack[] {
  const scale = Math.max(1, ...columns.map(sumOf))
  const labelEvery = Math.ceil(columns.length / 10)
  return columns.map((values, index) => {
    const total = sumOf(values)
    return {
      total,
      height: Math.max(3, (total / scale) * 100),
      parts: values.flatMap((value, segment) =>
        value > 0 && total > 0 ? [{ segment, share: (value / total) * 100 }] : [],
      ),
      labelled: index % labelEvery === 0,
    }
  })
}

/** Heights in percent that show the differences rather than the values; the newest column is the strongest. */
export function trend(points: readonly number[]): { value: number; height: number; opacity: number }[] {
  const lowest = Math.min(...points)
  const span = Math.max(...points) - lowest
  return points.map((value, index) => ({
    value,
    height: span === 0 ? 70 : 45 + ((value - lowest) / span) * 55,
    opacity: 0.25 + (index / Math.max(1, points.length - 1)) * 0.75,
  }))
}

/** A ring in a box of 100 by 100, as one dash around its circle. */
export function ring(percent: number, stroke: number): { radius: number; dash: string; offset: string } {
  const radius = (100 - stroke) / 2
  const circumference = 2 * Math.PI * radius
  const missing = 1 - clamp(percent || 0, 0, 100) / 100
  return { radius, dash: circumference.toFixed(2), offset: (circumference * missing).toFixed(2) }
}
