import { errorPlace } from '../../shell/errors/banner.ts'
import { addErrorCard, type ErrorCard } from '../../shell/errors/card.ts'
import { onUncaughtError } from '../../shell/errors/uncaught.ts'

const lines: string[] = []
let panel: ErrorCard | undefined

/** Stands in the page before its modules, so that a module which cannot even be read is told of too. */
export function showFinalPageError(detail: string): void {
  lines.push(detail)
  panel ??= addErrorCard(document, {
    title: '期末成绩页暂时无法正常显示',
    text: '请返回上页或重试。已保存在手机里的考试可重新打开核对。',
    back: () => history.back(),
    again: () => location.reload(),
  })
  panel.details.textContent = lines.join('\n')
}

onUncaughtError(window, (error) => showFinalPageError(`${error.message || '页面错误'} ${errorPlace(error)}`))
addEventListener('unhandledrejection', ({ reason }) => {
  showFinalPageError(`Promise: ${(reason as Partial<Error> | undefined)?.message || reason || '未知错误'}`)
})
