import type { ComponentChildren } from 'preact'
import { useMemo } from 'preact/hooks'
import { publish } from '../../../../kit/publish.ts'
import { Icon } from '../../../../kit/ui/icon.tsx'
import '../../../../kit/ui/scores/keypad.css'
import { markup } from '../../../../kit/ui/markup.ts'
import { type RecordState, ScoreRow } from '../../../../kit/ui/scores/score-row.tsx'
import { statusLabels, statusOf } from './status.ts'
import { type ScoreListSummary, summaryText } from './summary.ts'

/** One student's result, as a page lists it. */
export interface ScoreListRecord {
  studentUid?: string | undefined
  name?: string | undefined
  /** As entered. */
  raw?: string | undefined
  unit?: string | undefined
  state?: RecordState | undefined
  /** In place of the words of the state. */
  statusText?: string | undefined
  /** What can be done with it; the page listens for the presses. */
  actions?: readonly ScoreListAction[] | undefined
}

export interface ScoreListAction {
  act: string
  /** Of the record or its message. */
  recordId?: string | undefined
  label?: string | undefined
}

export interface ScoreListProps {
  /** In the order in which they are shown. */
  records?: readonly ScoreListRecord[] | undefined
  summary?: ScoreListSummary | undefined
  title?: string | undefined
  /** Stands before the results. */
  children?: ComponentChildren
  onToggle?: ((open: boolean) => void) | undefined
}

/**
 * The results of one project, folded away under their counts. A page may draw itself anew with every key that is
 * pressed: as long as the records are the same, their rows are left alone.
 */
export function ScoreList({ records, ...frame }: ScoreListProps) {
  const rows = useMemo(() => <Rows records={records} />, [records])
  return <Frame {...frame} rows={rows} />
}

const Frame = ({
  summary,
  title = '本项目成绩',
  children,
  onToggle,
  rows,
}: Omit<ScoreListProps, 'records'> & { rows: ComponentChildren }) => (
  <details data-score-list="1" onToggle={onToggle && ((event) => onToggle(event.currentTarget.open))}>
    <summary class="m-who">
      <b>{title}</b>
      <span>
        <Icon name="expand_more" />
      </span>
      <small>{summaryText(summary)}</small>
    </summary>
    {children}
    {rows}
  </details>
)

const Rows = ({ records = [] }: Pick<ScoreListProps, 'records'>) => (
  <div class="m-lanes">
    {records.map((record, at) => (
      <Row key={record.studentUid ?? at} {...record} />
    ))}
    {records.length === 0 && <p class="m-muted">还没有登记成绩</p>}
  </div>
)

function Row({
  studentUid = '',
  name = '',
  raw = '',
  unit,
  state = 'unknown',
  statusText,
  actions,
}: ScoreListRecord) {
  const words = statusText || statusLabels[state === 'missing' ? 'unknown' : state] || statusLabels.unknown
  return (
    <ScoreRow uid={studentUid} name={name} result={raw} unit={unit} state={state} status={words}>
      {actions?.length
        ? actions.map(({ act, recordId = '', label }) => (
            <button
              key={`${act} ${recordId}`}
              type="button"
              class="m-btn ghost small"
              data-act={act}
              data-record-id={recordId}
              data-student-uid={studentUid}
            >
              {label || '操作'}
            </button>
          ))
        : undefined}
    </ScoreRow>
  )
}

/** The one vocabulary in which all score pages say where a score stands. */
export const PE_SCORE_LIST = publish('PE_SCORE_LIST', {
  statusOf,
  statusLabels,
  summaryText,
  listHtml: ({ records, ...frame }: ScoreListProps) =>
    markup(<Frame {...frame} rows={<Rows records={records} />} />),
  esc: (value: unknown) => markup(String(value ?? '')),
})
