/*
 * Draws the reports that a `History` holds and lets each be read in place, exported or deleted.
 * Rendering reads the signals `reports`, `unreadable` and `outcome`, while the buttons only call
 * methods of the history; what these change comes back through the signals. The result of an
 * action is shown by `Said`, on the card of its report or at the head of the list.
 */
import { useState } from 'preact/hooks'
import { Button, TextButton } from '../../../../../kit/ui/controls/button.tsx'
import { ask } from '../../../../../kit/ui/layers/question.tsx'
import { SectionHead } from '../../../../../kit/ui/layout/section-head.tsx'
import { Badge } from '../../../../../kit/ui/status/badge.tsx'
import { Notice } from '../../../../../kit/ui/status/notice.tsx'
import { buildText, isDemo, type SavedAnalysisReport, scopeTexts } from '../saved/report.ts'
import type { History, Outcome } from './history.ts'

/**
 * An element id, which must be unique in the document, so the list can stand only once on a page.
 */
export const HISTORY_ID = 'report-history'

/** How the last saving, export or deletion ended, where it was about this. */
export function Said({ history, about }: { history: History; about: Outcome['about'] }) {
  // `about` is compared by identity. Each listing parses the reports anew, so after a refresh a
  // notice about the earlier object no longer shows on the card. Deletions are about `undefined`,
  // which matches the notice at the head of the list.
  const outcome = history.outcome.value
  return outcome && outcome.about === about ? <Notice tone={outcome.tone}>{outcome.text}</Notice> : null
}

export function HistoryList({ history }: { history: History }) {
  const reports = history.reports.value
  // Empty when the last listing worked. After a failure `reports` is empty too, so the count and
  // the hint that nothing was saved both depend on this; otherwise a failed reading would look
  // like an empty archive.
  const unreadable = history.unreadable.value
  return (
    <section class="m-block an-section" id={HISTORY_ID}>
      <SectionHead title="历史报告">
        {!unreadable && <span class="m-muted">本机 {reports.length} 份</span>}
        <TextButton onPress={history.list}>刷新</TextButton>
      </SectionHead>
      <Said history={history} about={undefined} />
      {unreadable && <Notice tone="bad">{unreadable}</Notice>}
      {!unreadable && reports.length === 0 && (
        <p class="m-muted">还没有保存过报告。保存的报告只有你自己能看到。</p>
      )}
      {reports.map((report) => (
        <SavedReport key={report.id} report={report} history={history} />
      ))}
    </section>
  )
}

/**
 * The export buttons do not look at `busy`: the history itself drops a press while another action
 * runs.
 */
function SavedReport({ report, history }: { report: SavedAnalysisReport; history: History }) {
  // Belongs to this card alone. Cards are keyed by report id, so an open text stays open when a
  // refresh brings new objects.
  const [reading, setReading] = useState(false)
  const remove = async () => {
    if (await ask(`删除报告「${report.title}」？删除后不能恢复，成绩不受影响。`)) await history.remove(report)
  }
  // `at` is stored in UTC and turned into the phone's time zone here: 23:30 UTC on 14 October
  // reads as 07:30 on the 15th at UTC+8.
  const savedAt = new Date(report.at).toLocaleString('zh-CN', { dateStyle: 'medium', timeStyle: 'short' })
  return (
    <article class="m-card">
      <div class="m-row">
        <h3 class="m-grow">{report.title || '成绩分析'}</h3>
        {isDemo(report) && <Badge tone="warn">演示</Badge>}
      </div>
      <p class="m-muted">{[savedAt, ...scopeTexts(report)].join(' · ')}</p>
      <div class="an-report-actions">
        <Button look="small ghost" onPress={() => setReading(!reading)}>
          {reading ? '收起全文' : '查看全文'}
        </Button>
        <Button look="small ghost" onPress={() => history.export(report, 'text')}>
          导出文字
        </Button>
        <Button look="small ghost" onPress={() => history.export(report, 'picture')}>
          导出图片
        </Button>
        <Button look="small ghost" bad onPress={remove}>
          删除
        </Button>
      </div>
      <Said history={history} about={report} />
      {reading && <p class="an-report-text">{buildText(report)}</p>}
    </article>
  )
}
