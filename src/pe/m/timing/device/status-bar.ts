/*
 * Turns the state of a timing into a string of markup, with the label escaped on its way in.
 */
import type { StopwatchState } from '../stopwatch/record.ts'

/** One line of markup about the open timing, for views without the stopwatch. */
export function statusBar(timing: StopwatchState | null): string {
  if (!timing) return ''
  // Comes before the label is read, so a timing of another scope shows neither its label nor a
  // time.
  if (timing.foreignScope) return '<div class="m-sw-bar">旧账号或旧版计时待核对，请切回原账号</div>'
  const label = timing.label ? `（${asMarkup(timing.label)}）` : ''
  // The span `data-sw-t` is left empty here for the running time.
  return `<div class="m-sw-bar" id="sw-back" role="status"><i class="m-sw-dot" aria-hidden="true"></i>${
    timing.running ? '秒表进行中' : '秒表已暂停'
  }${label} <span data-sw-t></span>${timing.needsReview ? ' <span>待核对</span>' : ''} <span>回秒表页处理 ›</span></div>`
}

function asMarkup(text: string): string {
  return text.replace(/[&<>"']/g, (sign) => `&#${sign.charCodeAt(0)};`)
}
