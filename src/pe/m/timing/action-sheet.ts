export interface SheetAction {
  k: string
  label: string
  hint?: string
  /** Takes something away for good. */
  tone?: 'bad'
}

/** The hub's action sheet. */
export interface SheetSource {
  /** Answers with the chosen `k`, or with nothing. */
  sheet(title: string, actions: readonly SheetAction[]): Promise<string | null | undefined>
}
