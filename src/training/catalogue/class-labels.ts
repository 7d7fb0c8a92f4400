interface InClass {
  className?: string | null | undefined
}

/** The value of a filter that lets everybody through. */
export const ALL = 'all'

export const classLabel = ({ className }: InClass): string => className || '未分班'

/** Each class once, those without one as a class of their own, sorted by character code. */
export const classLabelsOf = (athletes: readonly InClass[]): string[] =>
  [...new Set(athletes.map(classLabel))].sort()
