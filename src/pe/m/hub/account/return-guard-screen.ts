/*
 * Hides the page behind a full-screen modal dialog while the teacher is being confirmed, and
 * afterwards puts the page back as it was. Covering makes the body invisible and inert and
 * remembers its earlier attributes and scroll position; uncovering restores them and discards the
 * dialog. Both may be called repeatedly, since the guard covers on every mask. The screen also
 * reports whether the focus sits in the page's embedded report.
 */
import type { GuardScreen } from './return-guard.ts'

const BLOCKED = 'pe-account-return-blocked'
const OWN_REPORT = 'm-detailed-report'

/** For code that runs without a document. */
export const noGuardScreen: GuardScreen = {
  cover: () => undefined,
  uncover: () => undefined,
  hasOwnReport: () => false,
  focusInOwnReport: () => false,
}

/** The cover stands under the document root, outside the body that it hides. */
export function guardScreen(page: Document): GuardScreen {
  let dialog: HTMLDialogElement | undefined
  let scrolled = 0
  // Holds the body's own attributes from before the cover, and is undefined while the body is not
  // masked.
  let masked: { body: HTMLElement; ariaHidden: string | null; inert: boolean } | undefined

  return {
    cover(again) {
      addStyle(page)
      page.documentElement.classList.add(BLOCKED)
      // Saved on the first cover only: a second one would record the cover's own aria-hidden and
      // inert as the original state, and uncovering would leave the page unusable. A cover that
      // comes before the body exists skips this, and a later call catches up.
      if (!masked && page.body) {
        const { body } = page
        masked = { body, ariaHidden: body.getAttribute('aria-hidden'), inert: body.hasAttribute('inert') }
        body.setAttribute('aria-hidden', 'true')
        body.setAttribute('inert', '')
      }
      if (!dialog) {
        // Read before showModal moves the focus, which may itself scroll the page.
        scrolled = scrollY
        dialog = buildDialog(page, again)
      }
      // The dialog is reused while the cover lasts, so its button keeps the callback of the first
      // call.
      if (!dialog.open) dialog.showModal()
    },
    uncover() {
      page.documentElement.classList.remove(BLOCKED)
      if (masked) {
        const { body, ariaHidden, inert } = masked
        // An absent attribute is removed again, not set to an empty value.
        if (ariaHidden === null) body.removeAttribute('aria-hidden')
        else body.setAttribute('aria-hidden', ariaHidden)
        body.toggleAttribute('inert', inert)
        masked = undefined
      }
      if (!dialog) return
      dialog.close()
      dialog.remove()
      dialog = undefined
      // WebKit goes to the top of a page that it brings back when the cover takes the focus from a field.
      scrollTo(0, scrolled)
    },
    hasOwnReport: () => page.getElementById(OWN_REPORT) !== null,
    // While the focus is inside a frame, the outer document names the iframe element as its active
    // element, so checking that element's parent is enough.
    focusInOwnReport: () =>
      page.hasFocus() &&
      page.activeElement instanceof HTMLIFrameElement &&
      page.activeElement.parentElement?.id === OWN_REPORT,
  }
}

function buildDialog(page: Document, again: () => void): HTMLDialogElement {
  const dialog = page.createElement('dialog')
  dialog.id = 'pe-account-resume-guard'
  dialog.setAttribute('role', 'status')
  const panel = page.createElement('div')
  const title = page.createElement('h2')
  title.textContent = '请核对当前教师账号和学校'
  const note = page.createElement('p')
  note.textContent = '手机资料已暂时遮蔽。核对成功后才能继续使用本页。'
  const button = page.createElement('button')
  button.id = 'pe-account-resume-retry'
  button.type = 'button'
  button.textContent = '重新核对'
  button.addEventListener('click', again)
  panel.append(title, note, button)
  dialog.append(panel)
  // Escape fires cancel on a modal dialog and would close it, uncovering the page without a check.
  dialog.addEventListener('cancel', (event) => event.preventDefault())
  // Appended to the root element because inside the body the dialog would become transparent and
  // inert along with it.
  page.documentElement.append(dialog)
  return dialog
}

/** Stands on its own: the cover must hold on a page whose styles never loaded. */
function addStyle(page: Document): void {
  const id = 'pe-account-resume-style'
  // The style stays in the head after uncovering, so later covers find it and add no second copy.
  if (page.getElementById(id)) return
  const style = page.createElement('style')
  style.id = id
  style.textContent = `
.${BLOCKED} body { opacity: 0 !important; pointer-events: none !important }
#pe-account-resume-guard { position: fixed; top: 0; right: 0; bottom: 0; left: 0; width: 100%; height: 100%;
  max-width: none; max-height: none; margin: 0; border: 0; padding: 24px; box-sizing: border-box;
  background: var(--ground, #fff); color: var(--ink, #0b1a33) }
#pe-account-resume-guard[open] { display: flex; align-items: center; justify-content: center }
#pe-account-resume-guard::backdrop { background: var(--ground, #fff) }
#pe-account-resume-guard > div { max-width: 380px; font: 1rem/1.5 system-ui, sans-serif }
#pe-account-resume-guard h2 { margin: 0 0 8px; font-size: 1.25rem }
#pe-account-resume-guard p { margin: 0 0 20px }
#pe-account-resume-retry { min-height: 48px; width: 100%; border: 0; border-radius: 999px; padding: 0 24px;
  background: var(--track, #0b3cb8); color: var(--on-track, #fff); font: inherit; font-weight: 700;
  text-align: center }`
  page.head.append(style)
}
