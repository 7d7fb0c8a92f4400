import { escapeText } from '../../../kit/text/escape-text.ts'
import type { ReportSnapshot } from '../snapshot.ts'
import { buildHtml } from './html.ts'

export interface ReserveOptions {
  /** A window's name; a report that names it again replaces the one there. */
  target?: string
  loadingText?: string
}

export interface OpenOptions extends ReserveOptions {
  preOpened?: Window | null
}

/** Opens the window while the tap still counts, for a report that takes a while. Null when it was refused. */
export function reserve({ target, loadingText }: ReserveOptions = {}): Window | null {
  if (typeof window === 'undefined') throw new Error('browser-required')
  const name = target && target !== '_blank' ? target : freshName()
  const opened = window.open('', name, 'peReportHtml=1')
  if (opened && loadingText) {
    write(
      opened,
      `<!doctype html><html lang="zh-CN"><meta charset="utf-8"><title>正在生成报告</title><body style="padding:3rem;font-family:system-ui,sans-serif">${escapeText(loadingText)}</body></html>`,
    )
  }
  return opened
}

/** Shows the report in a window of its own. Null when none could be had. */
export function open(snapshot: ReportSnapshot, options: OpenOptions = {}): Window | null {
  const opened = options.preOpened ?? reserve(options)
  if (!opened) return null
  try {
    write(opened, buildHtml(snapshot))
    return opened
  } catch (failure) {
    try {
      opened.close()
    } catch {
      // The caller needs the first failure.
    }
    throw failure
  }
}

function write({ document }: Window, html: string): void {
  document.open()
  document.write(html)
  document.close()
}

const freshName = () => `pe-report-html-${Date.now().toString(36)}-${Math.random().toString(36).slice(2)}`
