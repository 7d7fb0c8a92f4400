/*
 * Asks for the grade when the class has none on record, or says that the roster contradicts
 * itself. In the first case the select is left to the browser and read only when the button is
 * pressed; a usable choice then goes to onPick. In a conflict neither select nor button is drawn,
 * so no grade can leave this card.
 */
import { useRef } from 'preact/hooks'
import { Button } from '../../../../../kit/ui/controls/button.tsx'
import { Card } from '../../../../../kit/ui/layout/card.tsx'
import { ClassBar, ScoreFrame, type ScorePlace } from '../../../score-page/frame.tsx'
import { TimingLeftHere } from '../../../score-page/run/left-here.tsx'
import { GRADE_NAMES } from '../opening/grades.ts'

interface Props {
  place: ScorePlace
  /** The roster names several grades: only the computer can mend that. */
  conflict: boolean
  onPick(grade: number): void
}

/** In place of the page while it is not known by which grade's standard the class is tested. */
export function GradeCard({ place, conflict, onPick }: Props) {
  const picker = useRef<HTMLSelectElement>(null)
  const pick = () => {
    // Option values are the index in GRADE_NAMES plus one, so the first name gives 1. An absent
    // select gives NaN, which is turned away like zero: onPick is then not called.
    const grade = Number(picker.current?.value)
    if (grade) onPick(grade)
  }
  return (
    <ScoreFrame place={place}>
      <ClassBar place={place} step="project" />
      {conflict && <TimingLeftHere />}
      <Card title="先核对当前班级年级">
        <p>
          {place.roster?.className}
          {conflict
            ? ' 的班级与学生年级不一致。请先在名册中核对，避免按错标准测试。'
            : ' 的年级尚未记录。选定本次测试年级后，才显示适用项目。'}
        </p>
        {!conflict && (
          <>
            <select id="grade-picker" class="m-input" aria-label="本次体测年级" ref={picker}>
              <option value="">选择年级</option>
              {GRADE_NAMES.map((name, at) => (
                <option key={name} value={at + 1}>
                  {name}
                </option>
              ))}
            </select>
            <Button id="grade-confirm" onPress={pick}>
              查看适用项目
            </Button>
          </>
        )}
      </Card>
    </ScoreFrame>
  )
}
