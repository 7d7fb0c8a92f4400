/*
 * Shows the unsent rows of one item in a dialog where students and values can be corrected before
 * all are submitted. Typed text lives only in the dialog until the correction button of its row
 * hands it to `assigning.amend`; submitting is refused while any field differs from its row. The
 * rows come from the sheet's signal, so corrections, undone rows and a successful submission
 * redraw the list.
 */
import './review.css'
import { useEffect, useRef, useState } from 'preact/hooks'
import { Button } from '../../../../../kit/ui/controls/button.tsx'
import { Sheet } from '../../../../../kit/ui/layers/sheet.tsx'
import { Keypad } from '../../../../../kit/ui/scores/keypad.tsx'
import { Notice } from '../../../../../kit/ui/status/notice.tsx'
import { typeKey } from '../../../score-entry/input/keypad.tsx'
import { signKeys } from '../../../score-entry/input/mount.ts'
import type { ItemProps } from '../item-test.ts'
import { keysFor } from '../single/values.ts'
import { ownersText, valueText } from '../work/rows.ts'
import type { FitnessLap } from '../work/work.ts'

/** The results that have not been sent, to look over, correct and submit. It closes when none is left. */
export function ReviewDialog({ item, error }: ItemProps & { error: string | undefined }) {
  const { desk, sheet, commits } = item
  const { project, batch } = sheet
  const rows = sheet.rows.value
  // Keyed by the row itself and not by its place, so undoing one row does not move typed text to
  // its neighbour.
  const [typed, setTyped] = useState<ReadonlyMap<FitnessLap, string>>(new Map())
  const [tapped, tap] = useState<number>()
  const editable = rows.filter(({ source }) => source === 'manual')
  // The keypad types into the tapped row if that is a manual one, or else into the first manual
  // row. Before any tap the index is -1, which finds no row. Without manual rows there is no
  // target, and the keypad is not drawn.
  const target = editable.find((row) => row === rows[tapped ?? -1]) ?? editable[0]
  const textOf = (row: FitnessLap, texts = typed) => texts.get(row) ?? valueText(row, project)
  // The new text is built from the map passed to the updater, not from `typed`, so two quick keys
  // before a redraw both count.
  const edit = (row: FitnessLap, change: (text: string) => string) =>
    setTyped((texts) => new Map(texts).set(row, change(textOf(row, texts))))
  const close = () => {
    desk.dialog.value = undefined
  }
  // Without a dependency list this runs after each draw, so the dialog closes however the last row
  // went: sent or undone. It waits for the effect because closing writes a signal, which should
  // not happen while drawing.
  useEffect(() => (rows.length === 0 ? close() : undefined))
  const refusal = useRef<HTMLDivElement>(null)
  // The refusal appears below the list and the keypad, where it may be out of sight, so it is
  // scrolled into view when it changes.
  useEffect(() => {
    if (error) refusal.current?.scrollIntoView({ block: 'nearest' })
  }, [error])
  /** What is sent must be what the fields show. */
  const submit = () => {
    // The texts are compared, not the numbers, so another spelling of the same value also counts
    // as changed. If the second row differs, the index is 1 and the message names row 2; -1 means
    // that all fields match and the submission goes out.
    const changed = rows.findIndex((row) => textOf(row) !== valueText(row, project))
    if (changed < 0) void commits.submit(true)
    else desk.refuse(`第 ${changed + 1} 条改过的成绩还没保存，请先点「更正成绩」`)
  }

  return (
    <Sheet title="查看本项目成绩" cancel="返回修改" onClose={close}>
      <div class="m-block" id="reviewbox">
        <p class="m-muted">如需修改学生或成绩，可在这里更正；手机草稿会保留到提交成功。</p>
        {!batch.isNew && <Notice tone="warn">请核对学生和成绩。与电脑记录有冲突的成绩会留待核对。</Notice>}
        <ol class="m-lanes fitness-review" id="review-list">
          {rows.map((row, at) => (
            <Entry
              key={at}
              item={item}
              row={row}
              place={at + 1}
              text={textOf(row)}
              isTarget={row === target}
              onFocus={() => tap(at)}
              onText={(text) => edit(row, () => text)}
            />
          ))}
        </ol>
        {target && (
          <div class="m-entry">
            <Keypad
              id="review-keypad"
              label="成绩数字键盘"
              extra={signKeys(keysFor(project))}
              onKey={(key) => edit(target, (text) => typeKey(text, key))}
            />
          </div>
        )}
        {error && (
          <div ref={refusal}>
            <Notice tone="bad">{error}</Notice>
          </div>
        )}
        <Button id="review-submit" disabled={rows.some(({ assigned }) => !assigned)} onPress={submit}>
          {batch.isNew ? '确认提交' : '确认提交到既有考试'}
        </Button>
      </div>
    </Sheet>
  )
}

interface EntryProps extends ItemProps {
  row: FitnessLap
  place: number
  /**
   * What has been typed, or the row's stored value while nothing has.
   */
  text: string
  /** The keys type into its field. */
  isTarget: boolean
  onFocus(): void
  onText(text: string): void
}

/**
 * Holds no state of its own: text goes up through `onText`, and the buttons act on the row through
 * `assigning`. Only a manual result has a field; others can change their student or be undone. The
 * field's `inputMode` of none keeps the system keyboard away, as the dialog brings its own keypad.
 */
function Entry({ item: { sheet, assigning }, row, place, text, isTarget, onFocus, onText }: EntryProps) {
  return (
    <li>
      <b>
        第 {place} 条 · {ownersText(row, sheet.pupil)}
      </b>
      <span>
        {row.text}
        {row.needsReview && ' · 待电脑核对'}
      </span>
      {row.source === 'manual' && (
        <>
          <input
            class={isTarget ? 'm-input on' : 'm-input'}
            aria-label={`第${place}条成绩`}
            inputMode="none"
            autocomplete="off"
            value={text}
            onFocus={onFocus}
            onInput={(event) => onText(event.currentTarget.value)}
          />
          <Button look="small" onPress={() => assigning.amend(row, text)}>
            更正成绩
          </Button>
        </>
      )}
      <Button look="small ghost" onPress={() => assigning.open(row)}>
        更正学生
      </Button>
      <Button look="small ghost" onPress={() => assigning.undo(row)}>
        撤销重录
      </Button>
    </li>
  )
}
