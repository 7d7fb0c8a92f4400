/*
 * Lays out the analysis page: header and tabs, the sources, the view of the chosen business, the
 * history, and the detailed report above it all. The parts follow the signals of the session, so a
 * tab only sets `business`. The history needs a known teacher, and something to list or report,
 * findings on show, or a visit that asked for it.
 */
import { useLayoutEffect } from 'preact/hooks'
import { Question } from '../../../../kit/ui/layers/question.tsx'
import { PageHeader, StatePill } from '../../../../kit/ui/layout/page-header.tsx'
import { ANALYSIS_KINDS } from '../../score-page/analysis-route.ts'
import { DetailedReport } from './reports/detailed-report.tsx'
import { HISTORY_ID, HistoryList } from './reports/history-list.tsx'
import type { Session } from './session.ts'
import { BUSINESSES } from './shown.ts'
import { SourceStrip } from './sources/strip.tsx'
import { BusinessView } from './views/business.tsx'
import './page.css'

export function AnalysisPage({ session, back }: { session: Session; back: { href: string; label: string } }) {
  const { history, teacher, wantsHistory } = session
  const shown = session.shown.value
  // An outcome or an unreadable report counts too, so that its message has a place even when the
  // list is empty.
  const hasHistory = history.reports.value.length > 0 || history.outcome.value || history.unreadable.value
  useLayoutEffect(() => {
    // Does nothing when the list is not on the page, as with a teacher who is not known.
    if (wantsHistory) document.getElementById(HISTORY_ID)?.scrollIntoView()
  }, [wantsHistory])

  return (
    <>
      <div class="an-top">
        <PageHeader title="成绩分析" back={back}>
          {shown?.source.demo && <StatePill tone="warn">演示数据</StatePill>}
        </PageHeader>
        <Tabs session={session} />
      </div>
      <main class="m-main">
        <SourceStrip session={session} />
        {shown && <BusinessView key={shown.business} session={session} shown={shown} />}
        {teacher.value === 'known' && (shown?.findings || hasHistory || wantsHistory) && (
          <HistoryList history={history} />
        )}
      </main>
      <DetailedReport session={session} />
      <Question />
    </>
  )
}

const Tabs = ({ session: { business } }: { session: Session }) => (
  <div class="an-tabs" role="tablist" aria-label="业务">
    {ANALYSIS_KINDS.map((kind) => (
      <button
        key={kind}
        type="button"
        role="tab"
        aria-selected={kind === business.value}
        onClick={() => {
          business.value = kind
          // The scroll position belongs to the window and would otherwise carry over from the last
          // business.
          scrollTo(0, 0)
        }}
      >
        {BUSINESSES[kind].name}
      </button>
    ))}
  </div>
)
