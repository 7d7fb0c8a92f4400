/** From the highest line down. */
export const LINE_KEYS = ['excellent', 'good', 'pass'] as const

export type LineKey = (typeof LINE_KEYS)[number]

export const LINE_NAMES = { excellent: '优秀', good: '良好', pass: '及格' } as const

export interface LevelLine {
  value: number
  /** Reached at or above the value, or only above it. */
  op: 'gte' | 'gt'
}

export type LevelLines = Readonly<Partial<Record<LineKey, LevelLine>>>

/** The lines that are set, from the highest down. */
export function setLines(lines: LevelLines | null | undefined): (LevelLine & { key: LineKey })[] {
  return LINE_KEYS.flatMap((key) => {
    const line = lines?.[key]
    return line ? [{ key, value: line.value, op: line.op }] : []
  })
}

export function reaches(total: number, { value, op }: LevelLine): boolean {
  return op === 'gt' ? total > value : total >= value
}

/** Whether each line is harder to reach than the next. Of two at one value, "above" is the harder. */
export function areInOrder(lines: LevelLines): boolean {
  return setLines(lines).every((line, place, all) => {
    const next = all[place + 1]
    return (
      !next || line.value > next.value || (line.value === next.value && line.op === 'gt' && next.op === 'gte')
    )
  })
}

/** Whether full marks would reach every line. */
export function areReachable(lines: LevelLines, maxTotal: number): boolean {
  return setLines(lines).every((line) => reaches(maxTotal, line))
}
