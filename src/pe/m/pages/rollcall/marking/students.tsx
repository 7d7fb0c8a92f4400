/*
 * Draws the class for a roll call, with a heading above the cells, and offers a folded guide.
 * Cells read marks, light and lock from the session's signals and send presses back to its
 * methods, so a mark shows only after the session has taken it. While the session is locked, the
 * heading says so, the students' buttons are disabled, and neither the reset nor the way back to
 * present is offered.
 */
import { useComputed } from '@preact/signals'
import { useLayoutEffect, useRef } from 'preact/hooks'
import { Avatar } from '../../../../../kit/ui/avatar.tsx'
import { TextButton } from '../../../../../kit/ui/controls/button.tsx'
import { Icon } from '../../../../../kit/ui/icon.tsx'
import { keepStill } from '../../../../../kit/ui/layout/keep-still.ts'
import { SectionHead } from '../../../../../kit/ui/layout/section-head.tsx'
import type { MHub } from '../../../hub/mhub-api.ts'
import type { RollCallSession } from '../session.ts'
import { type Attendance, type Pupil, stateOf } from './marks.ts'

/**
 * Keyed by Attendance, so a state added there does not type-check until it has a look here.
 */
const LOOKS: Readonly<Record<Attendance, string>> = {
  到齐: 'm-stu',
  缺勤: 'm-stu bad',
  迟到: 'm-stu warn',
  请假: 'm-stu warn',
  见习: 'm-stu warn',
}

interface Props {
  session: RollCallSession
  press: MHub['press']
}

/** The class, a cell for each student. */
export function Students({ session, press }: Props) {
  const list = useRef<HTMLDivElement>(null)
  // Notices may come above the list while somebody is being marked.
  useLayoutEffect(() => (list.current ? keepStill(list.current).stop : undefined), [])
  return (
    <section class="m-block">
      <Heading session={session} />
      <div class="m-stus" ref={list}>
        {session.pupils.map((pupil) => (
          <Cell key={pupil.key} pupil={pupil} session={session} press={press} />
        ))}
      </div>
    </section>
  )
}

function Heading({ session }: Pick<Props, 'session'>) {
  // A lock does not mean that the roll call is confirmed: only that phase gets the final title,
  // any other lock the one for the time being.
  if (session.locked.value) {
    return (
      <div class="m-head rollcall-locked">
        <Icon name="lock" />
        <h2>{session.phase.value === 'confirmed' ? '点名结果 · 不能再改' : '暂不能修改'}</h2>
      </div>
    )
  }
  // The reset in marking.ts does nothing when nobody is marked. Otherwise it offers to bring the
  // old marks back, and whoever was marked in between keeps the newer mark.
  return (
    <SectionHead title="点人缺勤 · 长按设见习">
      <TextButton onPress={session.reset}>重置全员到齐</TextButton>
    </SectionHead>
  )
}

/** A student: a tap marks, a long press offers the rest. The way back to present is a button beside it. */
function Cell({ pupil, session, press }: Props & { pupil: Pupil }) {
  const { key, name, number } = pupil
  const button = useRef<HTMLButtonElement>(null)
  // Only the cell whose student changes is drawn again.
  const state = useComputed(() => stateOf(session.marks.value, pupil)).value
  // Goes out after LIT_MS or when another student is lit. The class below also asks for present,
  // so a student marked absent within those 900 ms looks absent at once.
  const lit = useComputed(() => session.lit.value === key).value
  // Read directly, unlike the two above, because a change of the lock concerns every cell.
  const locked = session.locked.value
  // The listener may stay while the roll call is locked, as hold itself returns early then.
  useLayoutEffect(() => {
    if (button.current) press(button.current, () => void session.hold(pupil))
  }, [press, session, pupil])

  const present = state === '到齐'
  // Has to agree with tap in marking.ts, or the label announces the wrong action: 到齐 and 迟到 become
  // 缺勤, while 缺勤, 请假 and 见习 open the panel.
  const tap = present || state === '迟到' ? '点击标记缺勤' : '点击打开登记，也可点格内“恢复为到齐”'
  return (
    <div class="rollcall-cell">
      <button
        type="button"
        class={lit && present ? 'm-stu done' : LOOKS[state]}
        aria-label={`${name}，当前${state}${locked ? '' : `，${tap}，长按打开扩展状态菜单`}`}
        disabled={locked}
        ref={button}
        onClick={() => session.tap(pupil)}
      >
        <Avatar name={name || '?'} />
        <b>{name}</b>
        <small>
          {number && <span class="m-num">{number}</span>} {state}
        </small>
      </button>
      {!present && !locked && (
        <button
          type="button"
          class="m-attendance-undo"
          aria-label={`将${name}恢复为到齐`}
          onClick={() => session.makePresent(pupil)}
        >
          恢复为到齐
        </button>
      )}
    </div>
  )
}

/** How a roll call is taken, for whoever opens it. */
export const Guide = () => (
  <details class="m-fold">
    <summary>
      点名操作说明
      <Icon name="expand_more" />
    </summary>
    <p>
      点学生标缺勤，缺勤格内可直接恢复为到齐，再点学生打开请假登记；长按可改迟到、见习或请假。语音／手输报名字可确认到齐：点输入框，使用手机键盘语音键即可；说「姓名+见习」直接见习登记。每次提交都会保留一条点名记录，可在电脑查看。
    </p>
  </details>
)
