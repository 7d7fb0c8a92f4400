interface InClass {
  className?: string | null | undefined
}

/** The value of a filter that lets everybody through. */
export const ALL = 'all'

export const classOf = ({ className }: InClass): string => className || '未分班'

export const classesOf = (athletes: readonly InClass[]): string[] =>
  [...new Set(athletes.map(classOf))].sort()
