/*
 * Tells the stopwatch's remote controls whether an element can be used now, and whether an open
 * layer or a text field has a better claim to the input. Everything is read afresh from the
 * document at each call.
 */
import { isShown } from '../../../../kit/ui/is-shown.ts'
import type { ScreenState } from '../stopwatch/remote.ts'

const LAYERS = '.m-sheet-ov, dialog[open], [aria-modal="true"]'
/**
 * An input without a type counts as a text field, since only the three listed types are excepted.
 */
const TYPING =
  'input:not([type="range"], [type="checkbox"], [type="radio"]), textarea, select, [contenteditable]:not([contenteditable="false"])'

export const screenState: ScreenState = {
  inUse: (element) =>
    element.isConnected && isShown(element) && !element.closest('[hidden], [inert], [aria-hidden="true"]'),
  busy: () => [...document.querySelectorAll(LAYERS)].some(isShown) || isTyping(document.activeElement),
}

export function isTyping(target: EventTarget | null): boolean {
  // A target such as the document has no `matches`; the optional call then gives undefined, which
  // counts as not typing.
  return (target as Partial<Element> | null)?.matches?.(TYPING) === true
}
