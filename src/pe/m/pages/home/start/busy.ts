import { hasOpenLayer } from '../../../../../kit/ui/open-layers.ts'
import type { HomeContext } from '../context.ts'

/** Whether the teacher is in the middle of something that a new drawing of the page would take away. */
export function isBusy({ panel, classListOpen }: Pick<HomeContext, 'panel' | 'classListOpen'>): boolean {
  if (hasOpenLayer() || (panel.peek() === 'register' && classListOpen.peek())) return true
  if (document.activeElement?.matches('input, textarea, select, [contenteditable]')) return true
  const searches = document.querySelectorAll<HTMLInputElement>('.m-search input')
  return [...searches].some((field) => field.value.trim() !== '' && field.getClientRects().length > 0)
}
