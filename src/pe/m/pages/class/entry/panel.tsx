import { useComputed } from '@preact/signals'
import { useLayoutEffect } from 'preact/hooks'
import { Icon } from '../../../../../kit/ui/icon.tsx'
import { ScoreKeypad } from '../../../score-entry/input/keypad.tsx'
import { summaryText } from '../../../score-entry/list/summary.ts'
import { GivenUp, Refused } from '../late.ts'
import type { ClassTestSession } from '../session.ts'
import { pupilLabel } from '../test/class-test.ts'
import { keysFor, resultHint, resultPreview, typeResult } from './results.ts'
import { revealKeypad } from './reveal-keypad.ts'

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

/** Whose turn it is, and the way to another student. */
export function CurrentStudent({ session }: Props) {
  const pupil = session.entry.selected.value
  const open = session.listOpen.value
  const { pupils } = session
  const entered = session.standings.value.size
  const remaining = pupils.filter(({ uid }) => !session.standings.value.has(uid)).length
  const counts = summaryText({ entered, remaining })
  return (
    <button
      type="button"
      class="m-who"
      aria-expanded={open}
      aria-label={pupil ? `当前学生 ${pupilLabel(pupil)}，换人` : '选择学生'}
      onClick={() => {
        session.listOpen.value = !open
      }}
    >
      <b>
        {pupil
          ? `${pupil.name}${pupil.number && `（${pupil.number}）`}`
          : `选择学生 · 共 ${pupils.length} 人`}
      </b>
      <span>
        {pupil && (open ? '收起' : '换人')}
        <Icon name="expand_more" />
      </span>
      <small>{counts}</small>
    </button>
  )
}

/** The field and the keys for the student whose turn it is; `named` where the name itself may be out of sight. */
export function ResultEntry({ session, named }: Props & { named?: boolean }) {
  const { entry, item } = session
  const { preset } = item.value
  const { uid = '', name = '' } = entry.selected.value ?? {}
  const refused = useComputed(() => session.standings.value.get(uid)?.refused).value
  const shown = useComputed(() => session.standings.value.get(uid)?.shown).value
  const givenUp = useComputed(() => session.standings.value.get(uid)?.givenUp).value
  useLayoutEffect(revealKeypad, [])
  if (refused) return <Refused session={session} operation={refused} />
  const hint = shown === undefined ? resultHint(preset) : `原 ${shown} ${preset.unit}，输入新成绩`
  const placeholder = named ? `${name} · ${hint}` : hint
  return (
    <>
      <ScoreKeypad
        id="manual"
        keypadId="class-keypad"
        label="随堂测试成绩"
        value={entry.text.value}
        spec={{ ...keysFor(preset), placeholder }}
        disabled={session.blocked.value !== ''}
        parse={(text) => {
          const result = resultPreview(text, preset)
          return named && result ? `${name} · ${result}` : result
        }}
        type={typeResult}
        onInput={entry.type}
      />
      {givenUp && <GivenUp operation={givenUp} unit={preset.unit} />}
    </>
  )
}
