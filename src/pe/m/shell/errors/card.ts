import { errorPlace } from './banner.ts'
import { onUncaughtError } from './uncaught.ts'

const LONGEST = 200
const HOME = 'index.html'

interface PageGlobals {
  __peErrs?: string[]
  __peShowErr?: (message: unknown) => void
  PE_M_NAV?: { back(fallback?: string): void }
}

/**
 * Covers the top of the home page with what can still be done when a script fails. Needs nothing of the page:
 * neither its styles nor its modules.
 */
export function installErrorCard(page: Document, view: Window): (message: unknown) => void {
  const globals = view as PageGlobals
  const errors: string[] = []
  let card: ErrorCard | undefined

  const show = (message: unknown) => {
    try {
      revealPage(page)
      errors.push(String(message).slice(0, LONGEST))
      card ??= addErrorCard(page, {
        title: '页面暂时无法正常显示',
        text: '请返回上页或重新打开本页。未确认的登记请到连接页查看。',
        link: { label: '查看待发送的记录', href: 'connection.html' },
        back: () => {
          // On the home page a step back may lead to another tab, which the card must not cover.
          card?.element.remove()
          card = undefined
          if (globals.PE_M_NAV) globals.PE_M_NAV.back(HOME)
          else view.location.replace(HOME)
        },
        again: () => view.location.reload(),
      })
      card.details.textContent = errors.join('\n')
    } catch {
      // A card that fails must not call for another one.
    }
  }

  globals.__peErrs = errors
  globals.__peShowErr = show
  onUncaughtError(view, (error) => show(`${error.message || 'error'} ${errorPlace(error)}`))
  view.addEventListener('unhandledrejection', ({ reason }) => {
    show(`Promise: ${(reason as { message?: unknown } | undefined)?.message ?? reason}`)
  })
  return show
}

/** Keeps the page out of sight until it is known whose it is. */
export function concealPage(page: Document): void {
  page.documentElement.style.visibility = 'hidden'
}

export function revealPage(page: Document): void {
  page.documentElement.style.visibility = ''
}

export interface ErrorCard {
  element: HTMLElement
  /** The place for what went wrong. */
  details: HTMLElement
}

interface CardContent {
  title: string
  text: string
  link?: { label: string; href: string }
  back(): void
  again(): void
}

/** Lays the card over the top of the page. */
export function addErrorCard(page: Document, { title, text, link, back, again }: CardContent): ErrorCard {
  const make = <Name extends keyof HTMLElementTagNameMap>(name: Name, text: string, look = '') => {
    const element = page.createElement(name)
    element.textContent = text
    element.style.cssText = look
    return element
  }
  const button = (text: string, act: () => void) => {
    const element = make('button', text, oval)
    element.type = 'button'
    element.addEventListener('click', act)
    return element
  }
  const row = make('div', '', 'display:flex;flex-wrap:wrap;gap:8px;margin:12px 0 4px')
  if (link) row.append(Object.assign(make('a', link.label, oval), { href: link.href }))
  row.append(button('返回上页', back), button('重试', again))
  const fold = make('details', '')
  const details = make(
    'pre',
    '',
    'margin:0;white-space:pre-wrap;word-break:break-all;font:13px/1.5 monospace',
  )
  fold.append(make('summary', '诊断详情', 'display:list-item;min-height:44px;line-height:44px'), details)

  const element = make('div', '', look)
  element.id = 'pe-error-card'
  element.setAttribute('role', 'alert')
  element.append(make('b', title), make('p', text, 'margin:4px 0 0'), row, fold)
  ;(page.body ?? page.documentElement).append(element)
  return { element, details }
}

const look = `
  position: fixed; top: calc(10px + env(safe-area-inset-top, 0px)); left: 12px; right: 12px; z-index: 2147483646;
  max-height: 80vh; overflow: auto; box-sizing: border-box; max-width: 616px; margin: 0 auto; padding: 16px;
  border-radius: 16px; background: #ffe7e4; color: #0b1a33; font: 17px/1.45 system-ui, sans-serif;
  box-shadow: 0 10px 28px rgba(11, 26, 51, .3);`
const oval = `
  display: inline-flex; align-items: center; min-height: 44px; box-sizing: border-box; padding: 4px 16px;
  border: 2px solid #980e19; border-radius: 999px; background: none; color: #980e19;
  font: 600 15px/1.2 system-ui, sans-serif; text-decoration: none;`
