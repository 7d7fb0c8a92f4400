import { useEffect, useRef } from 'preact/hooks'
import type { ScoreReadbackHandle, ScoreReadbackOptions } from '../score-entry/readback/mirror.ts'
import { PE_SCORE_READBACK } from '../score-entry/readback/score-readback.tsx'
import type { ComputerRows } from './computer-rows.ts'

interface Props extends Pick<ScoreReadbackOptions, 'hub' | 'records' | 'eligible' | 'summary' | 'onFilter'> {
  computer: ComputerRows
  /** Names what the computer is known to have booked: soon after it changes, the computer is read again. */
  booked?: string | undefined
}

/** The next student is drawn first. */
const REPAINT_MS = 300
/** Receipts come in runs. */
const REREAD_MS = 2500

/**
 * The panel of the computer's scores, which also fills `computer`. It turns to another project with the page, and
 * follows the signals that `records` reads. Put it below everything that is tapped: its height changes.
 */
export function ComputerScores(props: Props) {
  const { hub, computer, records } = props
  const host = useRef<HTMLDivElement>(null)
  const panel = useRef<ScoreReadbackHandle>(undefined)
  const latest = useRef(props)
  latest.current = props

  const scope = computer.scope.value
  useEffect(() => panel.current?.update(), [scope])
  useEffect(() => {
    if (!host.current) return undefined
    const { summary, eligible, records: own, onFilter } = latest.current
    panel.current = PE_SCORE_READBACK.mount(host.current, {
      hub,
      context: () => computer.context.peek(),
      onRows: computer.take,
      records: own && ((query) => latest.current.records?.(query) ?? []),
      eligible: eligible && ((student, query) => latest.current.eligible?.(student, query) ?? true),
      summary: summary && ((listed, query) => (latest.current.summary ?? summary)(listed, query)),
      onFilter: onFilter && ((...chosen) => latest.current.onFilter?.(...chosen)),
    })
    return panel.current.destroy
  }, [hub, computer])

  const own = JSON.stringify(records?.(computer.context.peek()))
  useEffect(() => {
    const timer = setTimeout(() => panel.current?.repaint(), REPAINT_MS)
    return () => clearTimeout(timer)
  }, [own])
  const { booked } = props
  useEffect(() => {
    if (!booked) return undefined
    const timer = setTimeout(() => void panel.current?.refresh(), REREAD_MS)
    return () => clearTimeout(timer)
  }, [booked])
  return <div id="score-readback-root" ref={host} />
}
