import { PE_M_ANALYSIS_EVIDENCE } from '../../../../analysis/rules/evidence/pe-m-analysis-evidence.ts'
import type { AnalysisKind } from '../../../score-page/analysis-route.ts'
import type { Findings, Person } from '../findings.ts'

interface AuditCardProps {
  business: AnalysisKind
  findings: Findings
  onOpen(person: Person): void
}

/** The students behind each count. */
export function AuditCard({ business, findings: { groups, people }, onOpen }: AuditCardProps) {
  const rowAt = (index: number) => ({
    index,
    name: people[index]?.name ?? '',
    selectable: people[index]?.identified === true,
  })
  const markup = PE_M_ANALYSIS_EVIDENCE.groupsHtml(
    business,
    groups.map((group) => ({ ...group, rows: group.rows.map(rowAt) })),
  )
  const openTapped = ({ target }: MouseEvent) => {
    const button = target instanceof Element ? target.closest('[data-analysis-record]') : null
    const person = people[Number(button?.getAttribute('data-analysis-record')?.split(':')[1])]
    if (person) onOpen(person)
  }
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions lint/a11y/useKeyWithClickEvents: it only hears its buttons
    <div class="an-audit" onClick={openTapped} dangerouslySetInnerHTML={{ __html: markup }} />
  )
}

/** Unfolds one group of the card and brings it into view. */
export function showGroup(business: AnalysisKind, key: string): void {
  const group = document.getElementById(`${business}-audit-${key}`)
  if (!(group instanceof HTMLDetailsElement)) return
  group.open = true
  group.querySelector('summary')?.focus({ preventScroll: true })
  group.scrollIntoView({ block: 'start' })
}
