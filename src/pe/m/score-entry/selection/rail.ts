import { mayMove } from '../../../../kit/env/reduced-motion.ts'
import { bringIn, markMore } from '../../../../kit/ui/controls/rail.ts'

/** What belongs to the project rail that holds this element; nothing outside of one. */
export function railAt(element: Element | null | undefined) {
  const block = element?.closest<HTMLElement>('.se-projects')
  const rail = block?.querySelector<HTMLElement>('.se-rail')
  const toggle = block?.querySelector<HTMLElement>('.se-expand')
  return block && rail && toggle ? { block, rail, toggle } : undefined
}

type Rail = NonNullable<ReturnType<typeof railAt>>

export const isExpanded = ({ block }: Rail) => block.classList.contains('se-open')

/** Offers the whole list only where chips are cut off, and shows the chosen chip. */
export function fitRail(parts: Rail, smooth = false): void {
  const { block, rail, toggle } = parts
  sayStepsAside(block)
  if (block.hidden || isExpanded(parts) || !block.clientWidth) return
  const chips = [...rail.querySelectorAll<HTMLElement>('.se-chip:not([hidden])')]
  const width =
    (chips.at(-1)?.getBoundingClientRect().right ?? 0) - (chips[0]?.getBoundingClientRect().left ?? 0)
  toggle.hidden = width <= block.clientWidth + 1
  const chosen = chips.find((chip) => chip.classList.contains('on'))
  if (!toggle.hidden && chosen) bringIn(rail, chosen, smooth && mayMove() ? 'smooth' : 'auto')
  markMore(rail)
}

export function expandRail(parts: Rail, expanded: boolean): void {
  const { block, rail, toggle } = parts
  block.classList.toggle('se-open', expanded)
  toggle.setAttribute('aria-expanded', String(expanded))
  toggle.textContent = expanded ? '收起项目' : '全部项目'
  if (expanded) {
    rail.removeAttribute('data-more-left')
    rail.removeAttribute('data-more-right')
  } else {
    rail.scrollTop = 0
    fitRail(parts, true)
  }
}

/** Once a project is chosen, its chip says where the teacher is; the steps are then only read out. */
export function sayStepsAside(block: HTMLElement): void {
  const chosen = !block.hidden && !!block.querySelector('.se-chip.on:not([hidden])')
  block.closest('.se-bar')?.querySelector('.se-steps')?.classList.toggle('m-unseen', chosen)
}
