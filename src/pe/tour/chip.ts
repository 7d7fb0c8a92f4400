import { make, makeButton } from '../../kit/make-element.ts'

const ID = 'pe-tour-chip'
const PAGE_HEAD = '.topbar, .hero, .page-head, .page-header, header'

/** Puts a small button into the page's head that brings the tour back. A page has one at most. */
export function placeChip(replay: () => void): void {
  if (document.getElementById(ID)) return
  const chip = makeButton('pt-chip', '使用引导', replay)
  chip.id = ID
  chip.title = '重新查看本页使用步骤'
  const head = [...document.querySelectorAll(PAGE_HEAD)].find((one) => one.getClientRects().length > 0)
  if (head) head.append(chip)
  else document.body.prepend(make('div', 'pt-entry-row', chip))
}

/** A running tour needs no way back to itself. */
export function showChip(shown: boolean): void {
  const chip = document.getElementById(ID)
  if (chip) chip.hidden = !shown
}
