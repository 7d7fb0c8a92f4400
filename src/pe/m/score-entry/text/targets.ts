import { isShown } from '../../../../kit/ui/is-shown.ts'

type Label = string | (() => string)
type OpenDialog = () => Element | undefined | Promise<Element | undefined>

/** A button of the page that opens smart entry, as somebody else may use it. */
export interface SmartEntryTarget {
  label: string
  /**
   * Opens the dialog with this text in its box and tells whether it did. `guard` is asked again after each
   * wait; once it says no, nothing stays open.
   */
  review(raw: string, guard: () => boolean): Promise<boolean>
}

export interface SmartEntryTargets {
  /** Offers a button of the page; nothing happens without one. */
  bind(button: HTMLElement | null | undefined, label: Label, openDialog: OpenDialog): void
  /** The buttons that can be pressed at this moment, in the order of the page. */
  available(): SmartEntryTarget[]
}

/** The dialog that lies over the page now. */
export interface OpenSmartEntry {
  element: Element
  text(): string
  write(text: string): void
  close(): void
}

export function createTargets(dialogNow: () => OpenSmartEntry | undefined): SmartEntryTargets {
  const bound = new Map<HTMLElement, { label: Label; openDialog: OpenDialog }>()

  function targetOf(button: HTMLElement): SmartEntryTarget | undefined {
    const binding = bound.get(button)
    const label = binding && labelOf(binding.label)
    if (!label || !isUsable(button)) return undefined
    const same = () => bound.get(button) === binding && isUsable(button) && labelOf(binding.label) === label
    return {
      label,
      async review(raw, guard) {
        if (!guard() || !same() || dialogNow()) return false
        const element = await binding.openDialog()
        const dialog = dialogNow()
        if (!element || dialog?.element !== element) return false
        if (!guard() || !same()) {
          dialog.close()
          return false
        }
        const text = dialog.text()
        if (text.trim() !== raw) dialog.write(text ? `${text}\n${raw}` : raw)
        return true
      },
    }
  }

  return {
    bind(button, label, openDialog) {
      if (!button) return
      button.dataset['smartEntry'] = ''
      bound.set(button, { label, openDialog })
    },
    available() {
      for (const button of bound.keys()) if (!button.isConnected) bound.delete(button)
      return [...bound.keys()].sort(inPageOrder).flatMap((button) => targetOf(button) ?? [])
    },
  }
}

const labelOf = (label: Label) => (typeof label === 'function' ? label() : label)

function isUsable(button: HTMLElement): boolean {
  return button.isConnected && !button.matches(':disabled') && isShown(button)
}

function inPageOrder(a: Node, b: Node): number {
  return a.compareDocumentPosition(b) & Node.DOCUMENT_POSITION_FOLLOWING ? -1 : 1
}
