/*
 * Offers the given classes as buttons and shows a plain line of text instead where students of a
 * shared name belong to no class yet. A press goes through home.findClass; only a class found
 * there is selected and then reported through onPicked. Otherwise the selection stays as it was,
 * and a warning stands below the list until a later press succeeds.
 */
import { useState } from 'preact/hooks'
import { Notice } from '../../../../../kit/ui/status/notice.tsx'
import { classLabel } from '../../../score-entry/class-scope/score-classes.ts'
import type { HomeClassEntry, HomeContext } from '../context.ts'
import { isUnassigned } from './classes.ts'

export interface ClassChoiceProps {
  home: HomeContext
  classes: readonly HomeClassEntry[]
  /** The teacher has chosen one of them. */
  onPicked?: (() => void) | undefined
}

/** Classes to choose from; the one at hand is filled. */
export function ClassChoice({ home, classes, onPicked }: ClassChoiceProps) {
  const { config, selected } = home
  const [doubtful, setDoubtful] = useState(false)
  const pick = ({ name, id }: HomeClassEntry) => {
    // An entry can be listed and still not be found: one without an id, for instance, is refused
    // under the computer's configuration because its class list cannot confirm it.
    const entry = home.findClass(name, id)
    setDoubtful(!entry)
    if (!entry) return
    home.selectClass(entry)
    onPicked?.()
  }
  if (classes.length === 0) {
    return (
      <p class="m-muted">
        {config.__local ? '手机里还没有班级，可在“我的”管理班级名单' : '电脑端还没有可用班级'}
      </p>
    )
  }
  return (
    <>
      <div class="m-lanes home-classes" data-no-swipe="">
        {classes.map((entry) =>
          isUnassigned(config, entry, home.classes) ? (
            <p key={`|${entry.name}`}>
              {entry.name}：另有 {entry.students.length} 名学生还没分好班，请在电脑“学生名册”确认班级。
            </p>
          ) : (
            <button
              key={`${entry.id}|${entry.name}`}
              type="button"
              aria-pressed={entry === selected.value}
              onClick={() => pick(entry)}
            >
              {classLabel(entry, home.classes)}（{entry.students.length}）
            </button>
          ),
        )}
      </div>
      {doubtful && (
        <Notice tone="warn">
          该同名班级有学生尚未核对班级归属，无法按班名直接选择。请点带编号的班级；在电脑端学生名册勾选未归属学生
          → 归入班级 → 手机刷新。
        </Notice>
      )}
    </>
  )
}
