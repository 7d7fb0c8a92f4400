export type Action = 'expand' | 'collapse' | 'print' | 'save-pdf' | 'save'

export type ReportPage = ReturnType<typeof reportPage>

/** The parts of the report in a document, or in a copy of it. */
export function reportPage(root: HTMLElement) {
  function find<Part extends HTMLElement>(selector: string, within: Element = root): Part {
    const part = within.querySelector<Part>(selector)
    if (!part) throw new Error(`The report has no ${selector}`)
    return part
  }

  // Found by place, not by id: two sections may have been given the same.
  function fold(section: Element, open: boolean): void {
    find('.section-body', section).hidden = !open
    find('.section-head', section).setAttribute('aria-expanded', String(open))
    find('.section-head small', section).textContent = open ? '收起' : '展开'
  }

  const notes = find<HTMLTextAreaElement>('.notes textarea')
  return {
    notes,
    button: (action: Action) => find<HTMLButtonElement>(`[data-action="${action}"]`),
    say(text: string) {
      find('.save-state').textContent = text
    },
    fold,
    setAll(open: boolean) {
      for (const section of root.querySelectorAll('.report-section')) fold(section, open)
    },
    syncPrintNotes() {
      find('.notes #teacherNotesPrint').textContent = notes.value
    },
  }
}

/** The page as it stands, holding these notes and ready to be used again. */
export function savedCopy(notes: string): string {
  const root = document.documentElement.cloneNode(true) as HTMLElement
  const copy = reportPage(root)
  // The parser drops a line break right after `<textarea>`.
  copy.notes.textContent = notes.startsWith('\n') ? `\n${notes}` : notes
  copy.notes.setAttribute('data-pe-saved', '1')
  copy.say('')
  for (const button of root.querySelectorAll('button')) button.disabled = false
  return `<!doctype html>\n${root.outerHTML}`
}
