/*
 * Draws a summary button above one of two bodies: the student list, or the score field with its
 * save button. The list is open while nobody has the turn, or after a tap opened it over the
 * present turn. A successful pick closes it, and the field is then brought into view.
 */
import './entry.css'
import { useLayoutEffect, useState } from 'preact/hooks'
import { Button } from '../../../../../kit/ui/controls/button.tsx'
import { Icon } from '../../../../../kit/ui/icon.tsx'
import { summaryText } from '../../../score-entry/list/summary.ts'
import type { ItemProps } from '../item-test.ts'
import { linesSummary } from '../overview/student-rows.ts'
import { revealEntry, ScoreField } from './score-field.tsx'
import { StudentList } from './student-list.tsx'

/** One student after the other: whose turn it is, and either the class or the keys. */
export function SingleEntry({ item }: ItemProps) {
  const { entry, sheet } = item
  const pupil = entry.selected.value
  const isRetest = entry.isRetest.value
  // The list closes by itself when the turn goes to somebody else.
  const [openedOver, setOpenedOver] = useState<string>()
  // A key k7 gives "k7 false" for an ordinary turn and "k7 true" for a retest, so going over to a
  // retest of the same student closes the list as well.
  const turn = `${pupil?.key} ${isRetest}`
  const isOpen = !pupil || openedOver === turn
  const close = () => setOpenedOver(undefined)
  // The comparison above already closes the list when the turn changes. Clearing the state keeps
  // it from opening again when an earlier turn comes back.
  useLayoutEffect(close, [turn])
  // The field is in the document only while the list is closed, so it can be looked up and focused
  // once that has been drawn.
  useLayoutEffect(() => (isOpen ? undefined : revealEntry()), [isOpen])

  const nobody = sheet.eligible.length > 0 ? `选择学生（${sheet.eligible.length} 人）` : '本项目没有适用学生'
  return (
    <>
      <div class="m-entry" id="single-students">
        <button
          type="button"
          class="m-who"
          id="single-summary"
          aria-expanded={isOpen}
          onClick={() => setOpenedOver(isOpen ? undefined : turn)}
        >
          <b>{pupil ? `${isRetest ? '正在补测：' : '当前学生：'}${pupil.label}` : nobody}</b>
          {pupil && (
            <span>
              {isOpen ? '收起' : '换人'}
              <Icon name="expand_more" />
            </span>
          )}
          {sheet.eligible.length > 0 && <Counts item={item} />}
        </button>
        {!isOpen && <ScoreField item={item} />}
      </div>
      {isOpen ? (
        <StudentList item={item} onPicked={close} />
      ) : (
        <Button id="lapbtn" onPress={() => void entry.save()}>
          保存并下一位（自动发电脑）
        </Button>
      )}
    </>
  )
}

const Counts = ({ item }: ItemProps) => <small>{summaryText(linesSummary(item.lines.value))}</small>
