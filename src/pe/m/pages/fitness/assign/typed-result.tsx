/*
 * Shows the score field for a result whose student follows later, and passes the button taps to
 * `assigning`. In timed projects it sits behind a toggle and has a second button that only holds
 * the result.
 */
import { useLayoutEffect, useState } from 'preact/hooks'
import { Button } from '../../../../../kit/ui/controls/button.tsx'
import type { ItemProps } from '../item-test.ts'
import { revealEntry, ScoreField } from '../single/score-field.tsx'

/** The keys for a result whose student is chosen afterwards. Under a stopwatch they are folded away. */
export function TypedResult({ item }: ItemProps) {
  const { sheet, entry, assigning } = item
  const { timing } = sheet.project
  // Text already typed opens the field, so an unfinished entry is not hidden. `peek` avoids a
  // rerender on each key.
  const [isOpen, setOpen] = useState(!timing || entry.text.peek() !== '')
  // Runs on each opening, once the field is in the document.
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
    </>
  )
}
