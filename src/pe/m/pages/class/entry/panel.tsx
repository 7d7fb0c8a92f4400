import { useComputed } from '@preact/signals'
import { useLayoutEffect } from 'preact/hooks'
import { Icon } from '../../../../../kit/ui/icon.tsx'
import { ScoreKeypad } from '../../../score-entry/input/keypad.tsx'
import { summaryText } from '../../../score-entry/list/summary.ts'
import type { ClassTestSession } from '../session.ts'
import { type Pupil, pupilLabel } from '../test/class-test.ts'
import { GivenUp, Refused } from './refused.tsx'
import { keysFor, resultHint, resultPreview, scoreText, shortFault, typeResult } from './results.ts'

interface Props {
  session: ClassTestSession
}

/** Stands in place of the student while a heat is on: nothing below it may move when its first runner comes in. */
export function CurrentHeat({ session }: Props) {
  const { laps, bound } = session.heat
  return (
    <p class="m-who">
      <b>本组计时 {laps.value.length} 条</b>
      <small>已对上 {bound.value} 人，在下面按冲线顺序点学生</small>
    </p>
  )
}

/** Whose turn it is, or the time that waits for its runner, and the way to another student. */
export function CurrentStudent({ session }: Props) {
  const pupil = session.entry.selected.value
  const open = session.listOpen.value
  const { pupils } = session
  const entered = session.standings.value.size
  const remaining = pupils.filter(({ uid }) => !session.standings.value.has(uid)).length
  const counts = summaryText({ entered, remaining })
  const measured = useComputed(() => session.test.value.unassigned).value
  const [wanted, how] = measured
    ? [`已计时 ${measured} ${session.item.value.preset.unit}`, '点学生记给他']
    : [`选择学生 · 共 ${pupils.length} 人`, '点学生开始登记']
  return (
    <button
      type="button"
      class="m-who"
      data-after-run={measured ? '' : undefined}
      aria-expanded={open}
      aria-label={pupil ? `当前学生 ${pupilLabel(pupil)}，换人` : `选择学生${measured && `，${wanted}`}`}
      onClick={() => {
        session.listOpen.value = !open
      }}
    >
      <b>{pupil ? nameAndNumber(pupil) : wanted}</b>
      <span>
        {pupil ? (open ? '收起' : '换人') : how}
        <Icon name="expand_more" />
      </span>
      <small>{counts}</small>
    </button>
  )
}

/** The field and the keys for the student whose turn it is; `named` where the stopwatch stands between them and the name. */
export function ResultEntry({ session, named }: Props & { named?: boolean }) {
  const { entry, item } = session
  const { preset } = item.value
  const pupil = entry.selected.value
  const standing = () => session.standings.value.get(entry.selected.value?.uid ?? '')
  const refused = useComputed(() => standing()?.refused).value
  const shown = useComputed(() => standing()?.shown).value
  const givenUp = useComputed(() => standing()?.givenUp).value
  useLayoutEffect(revealKeypad, [])
  if (refused) return <Refused session={session} operation={refused} />
  const placeholder =
    shown === undefined
      ? resultHint(preset)
      : `原 ${scoreText(shown, preset.unit)} ${preset.unit}，输入新成绩`
  return (
    <>
      {named && pupil && <b class="class-named">{nameAndNumber(pupil)}</b>}
      <ScoreKeypad
        id="manual"
        keypadId="class-keypad"
        label="随堂测试成绩"
        value={entry.text.value}
        spec={{ ...keysFor(preset), placeholder }}
        disabled={session.blocked.value !== ''}
        parse={(text) => resultPreview(text, preset) || shortFault(text, preset)}
        type={typeResult}
        onInput={entry.type}
      />
      {givenUp && <GivenUp operation={givenUp} unit={preset.unit} />}
    </>
  )
}

/** Brings the keys above the foot where they are covered; nothing moves where they can be seen. */
export function revealKeypad(): void {
  document.getElementById('class-keypad')?.scrollIntoView({ block: 'nearest' })
}

const nameAndNumber = ({ name, number }: Pupil) => (number ? `${name}（${number}）` : name)
