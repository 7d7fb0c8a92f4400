/*
 * Draws one record as a list item: its state, scope and time on top, then the next step and the
 * ways to act, with the evidence in a fold below. All data comes in through the props, and each
 * action goes back out through a callback, so the card itself keeps no state. The helpers at the
 * end turn the row into text and put fixed words where something is missing.
 */
import type { ComponentChildren } from 'preact'
import { useLayoutEffect, useRef } from 'preact/hooks'
import { Button, TextButton } from '../../../../../kit/ui/controls/button.tsx'
import { Icon } from '../../../../../kit/ui/icon.tsx'
import { type RecordState, StatusWord } from '../../../../../kit/ui/scores/score-row.tsx'
import { Badge } from '../../../../../kit/ui/status/badge.tsx'
import { hasContext, type RecordIndexRow } from './rows.ts'
import { kindWords, linkLabel, nextStep, projectLabel, STATE_LABELS, typeLabel } from './words.ts'

export interface RecordCardProps {
  row: RecordIndexRow
  /** Of all records those that correct, cancel or void another one. */
  changes: readonly RecordIndexRow[]
  /** Whether the record that this one changes is in the list. */
  hasOriginal: boolean
  /** The address of the record's page, if it can be told. */
  href: string
  /** The teacher has just come back from it. */
  visited: boolean
  /** It was asked for by its number. */
  focused: boolean
  /**
   * Disables the retry button while other work runs; the link to the record's page stays usable.
   */
  busy: boolean
  /**
   * Replaces the link's own navigation, so whoever passes it has to do the leaving.
   */
  onFollow: () => void
  onRetry: () => void
  onShow: (qid: string) => void
}

/**
 * `RecordState` is the vocabulary of the status word, where `needs` is drawn as `failed`; the
 * label beside it still comes from `STATE_LABELS`.
 */
const SIGNS: Readonly<Record<RecordIndexRow['state'], RecordState>> = {
  local: 'local',
  queued: 'queued',
  received: 'received',
  committed: 'committed',
  needs: 'failed',
}

/** Where one record is, what it was about and what to do for it. */
export function RecordCard({ row, href, visited, busy, onFollow, onRetry, ...proof }: RecordCardProps) {
  const { state, status, retryMode } = row
  return (
    <li data-visited={visited}>
      {visited && <Badge>刚查看</Badge>}
      <div class="m-row">
        <h3 class="m-grow">{typeLabel(row.type) ?? '现场登记'}</h3>
        <StatusWord state={SIGNS[state]}>{STATE_LABELS[state]}</StatusWord>
      </div>
      <p>{scopeText(row)}</p>
      <p class="m-muted">{timeText(row.at)}</p>
      {state === 'needs' && status && <p class="record-reason">{status}</p>}
      {state !== 'committed' && <p>{nextStep(row)}</p>}
      {(href || retryMode === 'classscore') && (
        <div class="m-row">
          {href && (
            <a
              class="m-btn small ghost"
              href={href}
              onClick={(event) => {
                // The browser must not follow the link by itself, or the page would be gone before
                // `onFollow` had done its part.
                event.preventDefault()
                onFollow()
              }}
            >
              {linkLabel(href)}
            </a>
          )}
          {retryMode === 'classscore' && (
            <Button look="small" disabled={busy} onPress={onRetry}>
              同号重试
            </Button>
          )}
        </div>
      )}
      {href && <p class="m-muted">请核对原日期与项目，处理后点返回查看清单。</p>}
      <Proof row={row} {...proof} />
    </li>
  )
}

/**
 * What `RecordCard` hands on unread through its rest props, plus the row.
 */
type ProofProps = Pick<RecordCardProps, 'row' | 'changes' | 'hasOriginal' | 'focused' | 'onShow'>

function Proof({ row, changes, hasOriginal, focused, onShow }: ProofProps) {
  const fold = useRef<HTMLDetailsElement>(null)
  // A layout effect runs before the browser paints, so the fold is never seen closed first. It
  // depends on `focused` alone: a redraw with the same value does not reopen a fold that the
  // teacher has closed.
  useLayoutEffect(() => {
    // Only ever opened from here: what the teacher has folded out stays so.
    if (focused && fold.current) fold.current.open = true
  }, [focused])
  const { qid, type, businessDate, batchId, originalQid, navigationNote } = row
  // Number and type must both match: a change of type `classscore` that names `q-1` is not listed
  // under a `rollcall` numbered `q-1`. A record without a number gets no related ones.
  const own = qid ? changes.filter((one) => one.originalQid === qid && one.type === type) : []
  return (
    <details class="record-proof" ref={fold}>
      <summary class="m-link">
        原记录与回执依据
        <Icon name="expand_more" />
      </summary>
      <dl>
        <Line term="记录号：">{qid || '旧记录未保留编号'}</Line>
        {businessDate && <Line term="业务日期：">{businessDate}</Line>}
        {batchId && hasContext(row) && <Line term="原批次号：">{batchId}</Line>}
        {originalQid && (
          <Line term="原记录号：">
            {originalQid}
            {hasOriginal ? (
              <TextButton onPress={() => onShow(originalQid)}>查看原记录</TextButton>
            ) : (
              '（当前手机无可核对回执）'
            )}
          </Line>
        )}
        {own.length > 0 && (
          <Line term="关联操作：">
            {own.map((change) => (
              <TextButton key={change.qid} onPress={() => onShow(change.qid)}>
                {`查看 ${change.qid}`}
              </TextButton>
            ))}
          </Line>
        )}
      </dl>
      {row.state === 'committed' && <p>{nextStep(row)}</p>}
      {navigationNote && <p>{navigationNote}</p>}
    </details>
  )
}

const Line = ({ term, children }: { term: string; children: ComponentChildren }) => (
  <div>
    <dt>{term}</dt>
    <dd>{children}</dd>
  </div>
)

/**
 * Joins the parts with a middle dot and drops the empty ones, so a missing project or a count of 0
 * leaves no stray separator. The row's own `projectLabel` goes before the list of `projects`.
 */
function scopeText(row: RecordIndexRow): string {
  const projects = row.projectLabel || (row.projects ?? []).map(projectLabel).join('、')
  return [kindWords(row.type), whose(row), projects, row.studentCount ? `${row.studentCount} 名学生` : '']
    .filter(Boolean)
    .join(' · ')
}

/**
 * The other computer is tested first, so a class name on such a record is not shown as if it
 * belonged here.
 */
function whose(row: RecordIndexRow): string {
  if (row.target === 'other') return '原配对电脑的记录'
  return hasContext(row) ? row.className || '原班级信息未保留' : '原记录归属暂不能核对'
}

/**
 * An unreadable date has NaN as its time, and `format` would throw a RangeError on it; the check
 * puts words in its place.
 */
function timeText(at: string): string {
  const time = new Date(at)
  return Number.isNaN(time.getTime()) ? '时间未记录' : WHEN.format(time)
}

/**
 * Built once and shared by the cards. No time zone is given, so times appear in that of the
 * device.
 */
const WHEN = new Intl.DateTimeFormat('zh-CN', {
  year: 'numeric',
  month: 'numeric',
  day: 'numeric',
  hour: '2-digit',
  minute: '2-digit',
  second: '2-digit',
})
