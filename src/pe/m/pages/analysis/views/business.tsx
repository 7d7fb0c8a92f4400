/*
 * Shows the analysis of one business, or says why there is none. Unreadable records end it early
 * with a message; otherwise filters and caveats stay on top in both cases, so a pick that leaves
 * nothing can be undone. With findings, the search and the audit card both set the same opened
 * person, whose story then appears in a sheet. Without them, the buttons change the business or
 * the source on the session.
 */
import { useMemo, useState } from 'preact/hooks'
import { Button } from '../../../../../kit/ui/controls/button.tsx'
import { Sheet } from '../../../../../kit/ui/layers/sheet.tsx'
import { SectionHead } from '../../../../../kit/ui/layout/section-head.tsx'
import { BlockedState, EmptyState } from '../../../../../kit/ui/status/empty-state.tsx'
import { Notice } from '../../../../../kit/ui/status/notice.tsx'
import { ANALYSIS_KINDS } from '../../../score-page/analysis-route.ts'
import type { Findings, Person } from '../findings.ts'
import { DetailedReportOffer } from '../reports/detailed-report.tsx'
import { SaveReport } from '../reports/save-report.tsx'
import type { Session } from '../session.ts'
import { BUSINESSES, type Shown } from '../shown.ts'
import { holdsRecords } from '../sources/selection.ts'
import { AuditCard, showGroup } from './audit-card.tsx'
import { FilterRows } from './filter-rows.tsx'
import { PersonSearch } from './person-search.tsx'
import { KeyNumbers, Sections } from './story.tsx'

interface Props {
  session: Session
  shown: Shown
}

export function BusinessView({ session, shown }: Props) {
  const { business, state, filters, caveats, findings } = shown
  if (state === 'unreadable') {
    return (
      <BlockedState
        icon="error_outline"
        title={`「${BUSINESSES[business].name}」的记录无法读取`}
        message="这份资料里有格式不对的记录，所以没有统计。请在电脑端重新导出，或换一个来源；其他业务不受影响。"
      />
    )
  }
  return (
    <>
      <FilterRows filters={filters} onPick={session.pick} />
      {caveats.map((caveat) => (
        <Notice key={caveat} tone="warn">
          {caveat}
        </Notice>
      ))}
      {findings ? (
        <FindingsView session={session} shown={shown} findings={findings} />
      ) : (
        <NoRecords session={session} shown={shown} />
      )}
    </>
  )
}

function NoRecords({ session, shown }: Props) {
  const { business, selection } = shown
  // Tested on the whole feed and not on the filtered rows, so a button appears for each other
  // business that has any records in this source.
  const elsewhere = ANALYSIS_KINDS.filter((kind) => kind !== business && holdsRecords(selection.feed, kind))
  return (
    <>
      <EmptyState icon="query_stats" {...whyEmpty(shown)} />
      {elsewhere.map((kind) => (
        <Button
          key={kind}
          look="ghost"
          onPress={() => {
            session.business.value = kind
          }}
        >
          查看这份资料的「{BUSINESSES[kind].name}」
        </Button>
      ))}
      {!session.sources.choosing.value && (
        <Button
          onPress={() => {
            // The button is drawn only while the choice of sources is closed, so it goes away once
            // pressed.
            session.sources.choosing.value = true
          }}
        >
          选择其他来源
        </Button>
      )}
    </>
  )
}

/**
 * The order of the tests matters, as each later answer relies on the earlier ones having failed. A
 * source limited to another business is named first, then a filter that matches nothing, and only
 * then is the source itself called empty.
 */
function whyEmpty({ business, state, selection: { feed, covers } }: Shown): { title: string; hint?: string } {
  const { name } = BUSINESSES[business]
  if (covers && state === 'not covered') {
    return {
      title: `这份资料不包含「${name}」`,
      hint: `它只提供了「${BUSINESSES[covers].name}」，不代表电脑上没有其他成绩。请在电脑上改选业务后重新读取。`,
    }
  }
  // The feed does hold records of this business, yet there are no findings, so the filters must
  // have left them out.
  if (holdsRecords(feed, business)) return { title: '当前筛选下没有记录', hint: '换一个条件再看看。' }
  // Only the phone's own queue goes on to the last answer, because there an empty list may just
  // mean that everything has been sent.
  if (feed.source.kind !== 'queue') return { title: `这份资料里没有「${name}」的记录` }
  return {
    title: `手机上没有待传的「${name}」记录`,
    hint: '已传到电脑的成绩不留在手机上，请读取电脑资料或导入数据包。',
  }
}

function FindingsView({ session, shown, findings }: Props & { findings: Findings }) {
  // The opened person outlives a change of filter in this state. The sheet is therefore drawn only
  // while that very object is among the current people: once new findings bring new objects, it
  // disappears, even if the same student is still listed.
  const [person, setPerson] = useState<Person>()
  return (
    <>
      <section class="m-block">
        <SectionHead title={findings.title} />
        <KeyNumbers numbers={findings.keyNumbers} onGroup={(key) => showGroup(shown.business, key)} />
      </section>
      <PersonSearch people={findings.people} onOpen={setPerson} />
      <Sections sections={findings.sections} />
      <AuditCard business={shown.business} findings={findings} onOpen={setPerson} />
      <section class="m-block an-section">
        <SectionHead title="保存与导出" />
        <SaveReport session={session} shown={shown} story={findings}>
          保存这份报告
        </SaveReport>
        {findings.detailed && <DetailedReportOffer session={session} shown={shown} />}
      </section>
      {person && findings.people.includes(person) && (
        <PersonSheet session={session} shown={shown} person={person} onClose={() => setPerson(undefined)} />
      )}
    </>
  )
}

/**
 * Saving from here passes the person's story, where the button on the page passes the findings as
 * a whole.
 */
function PersonSheet({ session, shown, person, onClose }: Props & { person: Person; onClose(): void }) {
  // The story is built when the sheet opens and kept until another person is shown, so other
  // redraws do not repeat the work. `story` is called without its person, so it must not rely on
  // `this`.
  const story = useMemo(person.story, [person])
  return (
    <Sheet title={story.title} cancel="关闭" onClose={onClose}>
      <div class="m-block an-person">
        {shown.source.demo && <Notice tone="warn">演示数据 · 虚构的学生</Notice>}
        <KeyNumbers numbers={story.keyNumbers} />
        <Sections sections={story.sections} />
        <SaveReport session={session} shown={shown} story={story}>
          保存个人报告
        </SaveReport>
      </div>
    </Sheet>
  )
}
