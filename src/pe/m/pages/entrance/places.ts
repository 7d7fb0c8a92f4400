const byId = (id: string) => document.getElementById(id)

/** Brings the student, the keys and the save button into view at once: the next tap must land on what is seen. */
export function showEntry(): void {
  byId('exam-manual')?.scrollIntoView({ block: 'start' })
  byId('add')?.scrollIntoView({ block: 'nearest' })
}

export function goToEntry(): void {
  showEntry()
  byId('change-student')?.focus({ preventScroll: true })
}

export function goToProjects(): void {
  scrollTo(0, 0)
  document.querySelector<HTMLElement>('#se-proj .on')?.focus({ preventScroll: true })
}

export function goToRecords(): void {
  byId('correction-panel')?.setAttribute('open', '')
  byId('correction-panel')?.scrollIntoView({ block: 'start' })
}

/** Leads to the button that withdraws the record. False when the list does not show it. */
export function goToRecord(recordId: string): boolean {
  const row = byId('rows')?.querySelector(`[data-record-id="${CSS.escape(recordId)}"]`)
  if (!row) return false
  byId('correction-panel')?.setAttribute('open', '')
  row.querySelector<HTMLElement>('[data-del]')?.focus({ preventScroll: true })
  row.scrollIntoView({ block: 'center', behavior: 'smooth' })
  return true
}

export function goToComputer(): void {
  const panel = byId('score-readback-root')
  panel?.querySelector('[data-score-list]')?.setAttribute('open', '')
  panel?.scrollIntoView({ block: 'start' })
}
