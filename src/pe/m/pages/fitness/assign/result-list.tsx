/*
 * Lists the results of the draft with their owners, an undo button for each, and after them the
 * old results that have to be repeated. The same list serves two places: with `onRearranged` it
 * belongs to a run, marks the next row without a student and reports changes back; without it, a
 * tap opens the assigning dialog and the actions follow below. Rows come from the sheet's signals,
 * and changes go through `assigning`, `finishOrder` and `round`.
 */
import './result-list.css'
import type { ComponentChildren } from 'preact'
import { useLayoutEffect, useRef } from 'preact/hooks'
import { Button } from '../../../../../kit/ui/controls/button.tsx'
import type { ItemProps } from '../item-test.ts'
import { clearingLabel } from '../timed/round.ts'
import { ownersText, valueText } from '../work/rows.ts'
import type { FitnessLap } from '../work/work.ts'
import { LongPressHint } from './long-press-hint.tsx'

interface Props extends ItemProps {
  /** Given above the run roster, which has to forget its last taps when the rows are changed from here. */
  onRearranged?: (() => void) | undefined
}

/** The results that are still in the draft. */
export function ResultList({ item, onRearranged }: Props) {
  const { desk, sheet, round } = item
  const { timing } = sheet.project
  const rows = sheet.rows.value
  const { toRepeat } = sheet.work.value
  const inRun = onRearranged !== undefined
  // The first row without a student, counted from 0: if rows 1 and 2 have owners and row 3 has
  // none, this is 2. It is -1 outside a run and also when each row has its owner, and then no row
  // is marked.
  const next = inRun ? rows.findIndex(({ assigned }) => !assigned) : -1
  const isWaiting = timing && rows.some(({ assigned }) => !assigned)
  const clearable = timing ? round.clearable() : []
  const list = useRef<HTMLOListElement>(null)
  // Runs before painting, and only when the next row changes, so scrolling by hand is left alone
  // in between. The index fits `children` because the rows are rendered ahead of those to repeat;
  // -1 finds no element. Taking off one row height keeps the previous result in view: an offset of
  // 80 and a height of 40 scroll to 40.
  useLayoutEffect(() => {
    const row = list.current?.children[next]
    if (row instanceof HTMLElement) list.current?.scrollTo(0, row.offsetTop - row.offsetHeight)
  }, [next])

  // This return has to stay below the hooks, which must run in the same order on each render. In
  // timing mode an empty list is still drawn, because NoRows has something to say there.
  if (!desk.timingMode.value && rows.length + toRepeat.length === 0) return <LongPressHint item={item} />
  // The roster is told only when the clearing reports success; after a refusal its last taps still
  // hold.
  const clear = async () => {
    if (await round.clear()) onRearranged?.()
  }
  return (
    <section class="m-block">
      <div class="m-head">
        <h2 id="score-title">
          {inRun ? '本轮成绩' : isWaiting ? '还没选学生的成绩' : '成绩清单'}{' '}
          <small id="lapcnt">{rows.length > 0 && `${rows.length} 条`}</small>
        </h2>
        {clearable.length > 0 && (
          <button type="button" class="m-link" id="clear-timed-round" onClick={() => void clear()}>
            {clearingLabel(clearable)}（{clearable.length}）
          </button>
        )}
      </div>
      <ol class={inRun ? 'm-lanes fitness-laps in-run' : 'm-lanes fitness-laps'} id="laps" ref={list}>
        {rows.map((row, at) => (
          <Row
            key={at}
            item={item}
            row={row}
            place={at + 1}
            isNext={at === next}
            onRearranged={onRearranged}
          />
        ))}
        {rows.length === 0 && desk.timingMode.value && <NoRows item={item} />}
        {toRepeat.map((row, at) => (
          <RowToRepeat key={`repeat ${at}`} item={item} row={row} />
        ))}
      </ol>
      {!inRun && <ResultActions item={item} />}
    </section>
  )
}

/** The typed time that was taken and is no row yet, or else what will stand here. */
function NoRows({ item: { desk, sheet, entry, assigning } }: ItemProps) {
  const { project } = sheet
  const held = entry.held.value
  // A held time is shown with its undo button when no timing is running. During a run the general
  // text stands here even if something is held; a paused timing does not hide it.
  if (!held || desk.timing.value?.running) {
    return (
      <li class="m-muted">
        {project.timing ? '计次后在这里逐条显示' : '填写成绩并选择学生后，在这里核对记录'}
      </li>
    )
  }
  return (
    <li class="warn">
      <span class="m-grow fitness-held">
        <b>待处理 {held}</b>
        <small>这次成绩还没归属给学生</small>
      </span>
      <button type="button" aria-label="撤销这次成绩" onClick={assigning.dropTyped}>
        撤销
      </button>
    </li>
  )
}

/** What follows the results. Under a run it stands after the class, which it must not move. */
export function ResultActions({ item }: ItemProps) {
  // Only the dialog signal is set; whatever draws the dialogs reacts to it.
  const review = () => {
    item.desk.dialog.value = { kind: 'review' }
  }
  return (
    <>
      {item.sheet.rows.value.length > 0 && (
        <Button id="review-open" look="small ghost" onPress={review}>
          查看或修改成绩
        </Button>
      )}
      <LongPressHint item={item} />
    </>
  )
}

/**
 * Offered as long as at least one row has no student, and gone once the last one is assigned.
 */
export function RankWalkButton({ item: { sheet, assigning } }: ItemProps) {
  return sheet.rows.value.some(({ assigned }) => !assigned) ? (
    <Button id="rankbtn" look="small ghost" onPress={assigning.startWalk}>
      按名次归属
    </Button>
  ) : null
}

/**
 * `place` counts from 1, as it is shown and read out, whereas the index compared for `isNext`
 * counts from 0.
 */
interface RowProps extends Props {
  row: FitnessLap
  place: number
  isNext: boolean
}

function Row({ item, row, place, isNext, onRearranged }: RowProps) {
  const { sheet, assigning, finishOrder } = item
  const waiting = isNext ? '← 下一个' : onRearranged ? '等待点学生' : '选学生'
  // In a run a tap asks for the row's own actions instead of opening the assigning dialog, and the
  // roster is told only if something came of them. The undo button keeps the same rule: no
  // callback when `undo` returns false.
  const open = async () => {
    if (!onRearranged) assigning.open(row)
    else if (await finishOrder.rowActions(row)) onRearranged()
  }
  // The next row also has no owner, so its mark has to be tested before the warning. An assigned
  // row gets neither class.
  return (
    <li class={isNext ? 'm-now' : row.assigned ? undefined : 'warn'}>
      <button type="button" class="m-row m-grow" onClick={() => void open()}>
        <Result item={item} row={row} what={row.lane ? `第 ${row.lane} 道` : `第 ${place} 条`}>
          {row.assigned ? ownersText(row, sheet.pupil) : waiting}
          {row.needsReview && ' · 待核对'}
        </Result>
        {onRearranged ? '⋯' : '›'}
      </button>
      <button
        type="button"
        aria-label={`撤销第${place}条`}
        onClick={() => assigning.undo(row) && onRearranged?.()}
      >
        撤销
      </button>
    </li>
  )
}

/** Of an earlier heat: nobody can be given it any more, and it goes by itself when its runner's new time is sent. */
function RowToRepeat({ item, row }: Pick<RowProps, 'item' | 'row'>) {
  const { sheet, assigning } = item
  // Also used in the label of the undo button, since these rows have no place number to tell them
  // apart.
  const owners = ownersText(row, sheet.pupil)
  return (
    <li>
      <span class="m-row m-grow">
        <Result item={item} row={row} what="需重测">
          {owners}
        </Result>
      </span>
      <button type="button" aria-label={`撤销${owners}的旧成绩`} onClick={() => assigning.undo(row)}>
        撤销
      </button>
    </li>
  )
}

interface ResultProps extends Pick<RowProps, 'item' | 'row'> {
  what: string
  /** Whose it is. */
  children: ComponentChildren
}

/**
 * The unit is added only for projects without `clock`; for the others the value text stands alone.
 */
const Result = ({ item: { sheet }, row, what, children }: ResultProps) => (
  <>
    <small>{what}</small>
    <span class="m-num">
      {valueText(row, sheet.project)} {!sheet.project.clock && <small>{sheet.project.unit}</small>}
    </span>
    <span class="m-grow">{children}</span>
  </>
)
