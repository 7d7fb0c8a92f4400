/** What a preview lists. One error is enough to keep a standard from being saved. */
export interface Messages {
  errors: string[]
  warnings: string[]
}

/** Takes what is wrong with one row, and puts the row's label in front. */
export interface RowReport {
  error(text: string): void
  warning(text: string): void
}

export function reportOn(label: string, { errors, warnings }: Messages): RowReport {
  return {
    error: (text) => errors.push(label + text),
    warning: (text) => warnings.push(label + text),
  }
}
