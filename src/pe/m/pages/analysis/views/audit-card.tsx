import { useLayoutEffect, useMemo, useRef } from 'preact/hooks'
import {
  foldedGroupsHtml,
  groupAnchor,
  groupBodyHtml,
} from '../../../../analysis/rules/evidence/audit-card.ts'
import type { AnalysisKind } from '../../../score-page/analysis-route.ts'
import type { Findings, Person } from '../findings.ts'
import { laidOutWhenSeen } from './off-screen.ts'

interface AuditCardProps {
  business: AnalysisKind
  findings: Findings
  onOpen(person: Person): void
}

/** The students behind each count. A group is listed when it is first unfolded: a school has hundreds of rows. */
export function AuditCard({ business, findings, onOpen }: AuditCardProps) {
  const card = useRef<HTMLDivElement>(null)
  const groups = useMemo(() => auditGroupsOf(findings), [findings])
  // Not by the markup: other students may give the very same counts.
  useLayoutEffect(() => {
    if (card.current) card.current.innerHTML = foldedGroupsHtml(business, groups)
  }, [business, groups])

  const hear = ({ target }: MouseEvent) => {
    if (!(target instanceof Element)) return
    const part = target.closest('details')
    const group = groups.find(({ key }) => groupAnchor(business, key) === part?.id)
    if (group && part?.childElementCount === 1)
      part.insertAdjacentHTML('beforeend', groupBodyHtml(business, group))
    const record = target.closest('[data-analysis-record]')?.getAttribute('data-analysis-record')
    const person = findings.people[Number(record?.split(':')[1])]
    if (person) onOpen(person)
  }
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions lint/a11y/useKeyWithClickEvents: it only hears its buttons
    <div class="an-audit" ref={card} style={laidOutWhenSeen(7 + 3 * groups.length)} onClick={hear} />
  )
}

function auditGroupsOf({ groups, people }: Findings) {
  const rowAt = (index: number) => ({
    index,
    name: people[index]?.name,
    selectable: people[index]?.identified === true,
  })
  return groups.map((group) => ({ ...group, rows: group.rows.map(rowAt) }))
}

/** Unfolds one group of the card and brings it into view. */
export function showGroup(business: AnalysisKind, key: string): void {
  const group = document.getElementById(groupAnchor(business, key))
  if (!(group instanceof HTMLDetailsElement)) return
  const summary = group.querySelector('summary')
  if (!group.open) summary?.click()
  summary?.focus({ preventScroll: true })
  group.scrollIntoView({ block: 'start' })
}
