import { useComputed } from '@preact/signals'
import { useLayoutEffect, useState } from 'preact/hooks'
import { Button } from '../../../../../kit/ui/button.tsx'
import type { ItemProps } from '../item-test.ts'
import { revealEntry, ScoreField } from '../single/score-field.tsx'
import { withUnit } from '../work/rows.ts'

/** The keys for a result whose student is chosen afterwards. Under a stopwatch they are folded away. */
export function TypedResult({ item }: ItemProps) {
  const { sheet, entry, assigning } = item
  const { timing } = sheet.project
  const [isOpen, setOpen] = useState(!timing || entry.text.peek() !== '')
  const held = useComputed(() => sheet.work.value.manualRaw).value
  useLayoutEffect(() => (isOpen ? revealEntry() : undefined), [isOpen])
  return (
    <>
      {timing && (
        <button
          type="button"
          id="manualtoggle"
          class="m-btn ghost small"
          aria-expanded={isOpen}
          onClick={() => setOpen(!isOpen)}
        >
          手动录入
        </button>
      )}
      {isOpen && (
        <>
          <div class="m-entry">
            <ScoreField item={item} />
          </div>
          <div class="m-row fitness-actions">
            {timing && (
              <Button id="useman" look="ghost" onPress={assigning.holdTyped}>
                使用成绩
              </Button>
            )}
            <Button id="lapbtn" onPress={assigning.recordTyped}>
              选学生并记下成绩
            </Button>
          </div>
        </>
      )}
      {held !== null && (
        <div class="m-strip warn" id="score" role="status">
          <span>
            待处理 <b>{withUnit(held, sheet.project)}</b> · 这次成绩还没归属给学生
          </span>
          <button type="button" class="m-link" aria-label="撤销这次成绩" onClick={assigning.dropTyped}>
            撤销
          </button>
        </div>
      )}
    </>
  )
}
