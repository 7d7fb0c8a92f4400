/*
 * Lists the laps of the current round, with the older rounds of the day folded away below.
 * Everything shown comes from the one signal of the lap record, so a new lap or a removal redraws
 * the list. Removals do not happen at once: they put a question into state, and its sheet runs the
 * stored action when the teacher agrees.
 */
import { useState } from 'preact/hooks'
import { Button, TextButton } from '../../../../kit/ui/controls/button.tsx'
import { Icon } from '../../../../kit/ui/icon.tsx'
import { Sheet, type SheetAction } from '../../../../kit/ui/layers/sheet.tsx'
import { SectionHead } from '../../../../kit/ui/layout/section-head.tsx'
import { Notice } from '../../../../kit/ui/status/notice.tsx'
import { clockText, lapText } from '../../timing/clock-text.ts'
import { lapRows, type TimerLapRound } from '../../timing/run-roster/lap-rounds.ts'
import { HandOverAgain } from './hand-over.tsx'
import type { LapRecord } from './lap-record.ts'
import { classOf } from './timer-address.ts'

interface LapListProps {
  laps: LapRecord
  openTest: (source: string) => void
}

/**
 * A removal waiting for its answer. The list holds at most one, shared by the current round and
 * the earlier ones, so a single sheet serves both.
 */
interface Question {
  title: string
  action: SheetAction
  yes: () => void
}

/**
 * How many rows stand before the list is unfolded; with exactly this many there is no button to
 * unfold.
 */
const SHOWN = 8

/** The laps of this run, the newest first, and what is left of today's others. */
export function LapList({ laps, openTest }: LapListProps) {
  const { current, earlier, elsewhere } = laps.shown.value
  const [all, setAll] = useState(false)
  const [question, setQuestion] = useState<Question>()
  // Without a current round this is an empty list, and the placeholder line is shown.
  const rows = lapRows(current?.laps ?? [])
  const clear = (round: TimerLapRound) =>
    setQuestion({
      title: `确认清空本轮 ${round.laps.length} 条计次？`,
      action: { key: 'clear', label: '清空计次', bad: true },
      // A new round may have begun while the question was open, so the id is compared again at the
      // moment of the answer. The round passed on is the one the question was asked about: if it
      // had 5 laps and a sixth came in meanwhile, the 5 named in the title go and the sixth stays.
      yes: () => laps.shown.value.current?.id === round.id && laps.clear(round),
    })
  return (
    <section class="m-block">
      <SectionHead title="计次记录">
        {current && rows.length > 0 && <TextButton onPress={() => clear(current)}>清空计次</TextButton>}
      </SectionHead>
      <ol class="m-lanes timer-laps">
        {rows.length === 0 && <li class="m-muted">本轮暂无计次</li>}
        {rows.slice(0, all ? undefined : SHOWN).map(({ place, split, total }) => (
          <li key={place}>
            <span class="m-grow">#{place} 计次</span>
            <span class="m-num">+{splitText(split)}</span>
            <span class="m-muted">累计</span>
            <span class="m-num">{clockText(total)}</span>
          </li>
        ))}
      </ol>
      {rows.length > SHOWN && (
        <TextButton onPress={() => setAll(!all)}>
          {all ? `只看最近 ${SHOWN} 条` : `展开全部 ${rows.length} 条`}
        </TextButton>
      )}
      {elsewhere && (
        <Notice tone="warn">
          旧轮 {elsewhere.laps.length} 条计次属于{classLabel(elsewhere.source)}，请回原班级核对
        </Notice>
      )}
      {earlier.length > 0 && <Earlier rounds={earlier} laps={laps} openTest={openTest} ask={setQuestion} />}
      {question && (
        <Sheet
          title={question.title}
          actions={[question.action]}
          onPick={() => {
            // The question is taken away before the action runs, so the sheet closes whether or
            // not the removal succeeds.
            setQuestion(undefined)
            question.yes()
          }}
          onClose={() => setQuestion(undefined)}
        />
      )}
    </section>
  )
}

interface EarlierProps extends LapListProps {
  rounds: readonly TimerLapRound[]
  ask: (question: Question) => void
}

function Earlier({ rounds, laps, openTest, ask }: EarlierProps) {
  // Counts laps, not rounds: two rounds with 3 and 5 laps are announced as 8.
  const count = rounds.reduce((sum, round) => sum + round.laps.length, 0)
  // Asks through the sheet of the parent. What goes is worked out by the record on the answer,
  // which spares the current round and those of other owners.
  const remove = () =>
    ask({
      title: `删除 ${count} 条更早的计次？`,
      action: { key: 'remove', label: '删除', hint: '只删这些旧记录，本轮不受影响。', bad: true },
      yes: laps.removeEarlier,
    })
  return (
    <details class="m-fold">
      <summary>
        今天更早的 {count} 条计次（不属于本轮，不会带入）
        <Icon name="expand_more" />
      </summary>
      <div class="timer-earlier">
        {rounds.map((round) => (
          <section key={round.id} class="m-block">
            <div class="m-row">
              <b class="m-grow">旧轮 {round.laps.length} 条</b>
              <HandOverAgain round={round} laps={laps} openTest={openTest} />
            </div>
            <ol>
              {round.laps.map(({ ms, at }) => (
                <li key={at}>
                  累计 <span class="m-num">{lapText(ms)}</span>
                </li>
              ))}
            </ol>
          </section>
        ))}
        <Button look="small ghost" bad onPress={remove}>
          删除这些旧记录
        </Button>
      </div>
    </details>
  )
}

/**
 * The class name is read out of the source text; a source without one gets a general label.
 */
function classLabel(source: string): string {
  const { c } = classOf(source)
  return c ? `「${c}」` : '其他班级'
}

/** Under a minute, seconds say enough. */
function splitText(ms: number): string {
  // The cut drops the first three characters, so it relies on clockText putting two digits of
  // minutes and a separator in front. From 60 000 ms on the minutes are needed and stay.
  return ms < 60_000 ? clockText(ms).slice(3) : clockText(ms)
}
