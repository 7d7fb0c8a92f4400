/*
 * Offers to pass the times of a finished round on to the in-class test, once the teacher has said
 * how many metres were run. The distance is held as text in the card, and the lap record stores it
 * with the round and leaves the handoff. Only when that has succeeded is the test page opened. A
 * smaller button repeats the step for a round that was handed over before.
 */
import { useState } from 'preact/hooks'
import { Button } from '../../../../kit/ui/controls/button.tsx'
import { Chip } from '../../../../kit/ui/controls/chip.tsx'
import { Card } from '../../../../kit/ui/layout/card.tsx'
import { Notice } from '../../../../kit/ui/status/notice.tsx'
import type { TimerLapRound } from '../../timing/run-roster/lap-rounds.ts'
import type { LapRecord } from './lap-record.ts'

interface HandOverProps {
  laps: LapRecord
  openTest: (source: string) => void
}

const usual = ['50', '100', '200', '400']

/** Once the runners are in, their times can become results. */
export function HandOver({ laps, openTest }: HandOverProps) {
  const { current, running, unsaved } = laps.shown.value
  // Nothing is offered while more laps may come, or while the laps stand in memory only.
  if (!current?.laps.length || running || unsaved) return null
  // The key gives each round a fresh card; without it the distance chosen for one round would stay
  // for the next.
  return <Distance key={current.id} round={current} laps={laps} openTest={openTest} />
}

function Distance({ round, laps, openTest }: HandOverProps & { round: TimerLapRound }) {
  // A project of 60米跑 gives back 60. That is not among the usual distances, so the card opens with
  // the free input showing 60, while 100 would mark its chip.
  const before = round.project?.replace('米跑', '') ?? ''
  const [metres, setMetres] = useState(before)
  const [isOther, setOther] = useState(before !== '' && !usual.includes(before))
  const [failed, setFailed] = useState(false)
  // Choosing the free input passes an empty distance, which keeps the button disabled until one to
  // five digits are typed.
  const choose = (next: string, other: boolean) => {
    setMetres(next)
    setOther(other)
  }
  const go = () => {
    // False means that the round could not be stored or the handoff not left; the card then stays
    // and asks for another try.
    const done = laps.handOver(round, metres)
    setFailed(!done)
    if (done) openTest(round.source)
  }
  return (
    <Card
      title="把这次计时存为成绩"
      note={round.handed ? `已交给随堂测试（${round.project}），可以再交一次。` : '这是多少米？'}
    >
      <div class="timer-distances">
        {usual.map((distance) => (
          <Chip
            key={distance}
            chosen={!isOther && metres === distance}
            onPress={() => choose(distance, false)}
          >
            {distance}米
          </Chip>
        ))}
        <Chip chosen={isOther} onPress={() => choose('', true)}>
          其他
        </Chip>
      </div>
      {isOther && (
        <input
          class="m-input"
          aria-label="米数"
          placeholder="输入米数，例如 60"
          inputMode="numeric"
          autocomplete="off"
          defaultValue={metres}
          onInput={(event) => setMetres(event.currentTarget.value.trim())}
        />
      )}
      {failed && <Notice tone="bad">没能交给随堂测试，请重试</Notice>}
      <Button disabled={!/^\d{1,5}$/.test(metres)} onPress={go}>
        按冲线顺序点学生（{round.laps.length} 人）
      </Button>
    </Card>
  )
}

/** For a round that never arrived, or was dropped there. */
export function HandOverAgain({ round, laps, openTest }: HandOverProps & { round: TimerLapRound }) {
  // The record sets the project together with the handed mark, so the distance can be read back
  // from it without asking again.
  const { handed, project = '' } = round
  if (!handed) return null
  const go = () => laps.handOver(round, project.replace('米跑', '')) && openTest(round.source)
  return (
    <Button look="small ghost" onPress={go}>
      再交一次（{project}）
    </Button>
  )
}
