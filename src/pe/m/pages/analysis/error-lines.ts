import { onUncaughtError } from '../../shell/errors/uncaught.ts'

/** Adds one line to the end of the page. Runs before the page's module, so that its failure to start shows too. */
export function showAnalysisError(text: string): void {
  const line = Object.assign(document.createElement('p'), { className: 'an-error-line', textContent: text })
  line.setAttribute('role', 'alert')
  document.body.append(line)
}

Object.assign(globalThis, { __peErrs: [] })

onUncaughtError(window, ({ message, filename, lineno }) => {
  showAnalysisError(`脚本出错：${message || 'error'} @${filename?.split('/').pop() ?? ''}:${lineno || '?'}`)
})
addEventListener('unhandledrejection', ({ reason }) => {
  showAnalysisError(`操作未完成：${reason?.message || String(reason)}`)
})
