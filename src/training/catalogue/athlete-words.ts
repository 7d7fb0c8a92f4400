interface InClass {
  className?: string | null | undefined
}

export const MARK_LABELS = { on_time: '准时', late: '迟到', absent: '缺勤', leave: '请假' } as const

export const classLabel = ({ className }: InClass): string => className || '未分班'

/** Each class once, those without one as a class of their own, sorted by character code. */
export const classLabelsOf = (athletes: readonly InClass[]): string[] =>
  [...new Set(athletes.map(classLabel))].sort()
